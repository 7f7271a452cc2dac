#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <string>

#include "zwutils.h"

namespace {
bool isWritable(const std::string& path) {
    if (access(path.c_str(), F_OK) == 0) return access(path.c_str(), W_OK) == 0;
    const std::string folder = std::filesystem::path(path).parent_path();
    return access(folder.empty() ? "." : folder.c_str(), W_OK) == 0;
}
}  // namespace

int ZWfile_check(char* name, char* access) {
    // Around the path the name may carry "!" or "@", an extension and filters.
    char root[FLEN_FILENAME];
    int status = 0, found = 0;
    if (fits_parse_rootname(name, root, &status)) return status;
    const std::string path = std::strchr("!@", root[0]) ? root + 1 : root;
    if (std::strpbrk(access, "re")) fits_file_exists(path.c_str(), &found, &status);
    const bool isMissing = std::strpbrk(access, "re") && found == 0;
    const bool isProtected = std::strchr(access, 'w') && !isWritable(path);
    return isMissing || isProtected ? 1 : status;
}
