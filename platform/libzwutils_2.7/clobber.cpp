#include <filesystem>

#include "zwutils.h"

int zovtaq_clobpar = 0;

int zovtaq_clobberfile(const char* name) {
    namespace fs = std::filesystem;
    const bool forced = name[0] == '!';
    const fs::path path = forced ? name + 1 : name;
    std::error_code error;
    if (!fs::exists(fs::symlink_status(path, error))) return 0;
    // Removing would also work on an empty folder and, for root, on /dev/null or /dev/stdout.
    const fs::file_status target = fs::status(path, error);
    const bool replaceable = fs::is_regular_file(target) || !fs::exists(target);
    if (!replaceable || !(forced || zovtaq_clobpar)) return 1;
    return fs::remove(path, error) ? 0 : 1;
}
