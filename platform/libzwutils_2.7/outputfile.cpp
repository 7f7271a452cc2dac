#include <filesystem>

#include "zwutils.h"

int zovtaq_clobpar = 0;

int zovtaq_clobberfile(char* name) {
    namespace fs = std::filesystem;
    const bool forced = name[0] == '!';
    const fs::path path = forced ? name + 1 : name;
    std::error_code error;
    const fs::file_type type = fs::symlink_status(path, error).type();
    if (type == fs::file_type::not_found) return 0;
    // Removing would also work on an empty folder or, for root, on a device such as /dev/null.
    const bool replaceable = fs::is_regular_file(path, error) || type == fs::file_type::symlink;
    if (!replaceable || !(forced || zovtaq_clobpar)) return 1;
    return fs::remove(path, error) ? 0 : 1;
}
