#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <stdexcept>
#include <string>

#include "inputnames.h"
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
    const std::string file = name + (*name == '!' || *name == '@');
    int status = 0, found = 0;
    try {
        const std::string path = zwutils::inputPath(file);
        fits_file_exists(path.c_str(), &found, &status);  // also packed
        const bool isMissing =
            std::strpbrk(access, "re") && found == 0 && !std::filesystem::exists(path);
        const bool isProtected = std::strchr(access, 'w') && !isWritable(path);
        return isMissing || isProtected ? 1 : status;
    } catch (const std::runtime_error&) {
        return URL_PARSE_ERROR;
    }
}
