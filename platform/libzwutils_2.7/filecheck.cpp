/*
 * Tells whether the file behind a name allows the access asked for: "r" or "e" need it to exist,
 * "w" needs it to be writable. The result is 0 if so, 1 if not, and URL_PARSE_ERROR when finding
 * the path throws.
 */
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <stdexcept>
#include <string>

#include "fitscalls/fitscalls.h"
#include "inputnames.h"
#include "zwutils.h"

namespace {
bool isWritable(const std::string& path) {
    // A file that isn't there yet would be made in its folder, so that one's permission decides;
    // for a bare "out.fits" it is ".".
    if (access(path.c_str(), F_OK) == 0) return access(path.c_str(), W_OK) == 0;
    const std::string folder = std::filesystem::path(path).parent_path();
    return access(folder.empty() ? "." : folder.c_str(), W_OK) == 0;
}
}  // namespace

int ZWfile_check(char* name, char* access) {
    // Around the path the name may carry "!" or "@", an extension and filters.
    const std::string file = name + (*name == '!' || *name == '@');
    try {
        const std::string path = zwutils::inputPath(file);
        const bool isMissing = std::strpbrk(access, "re") && !fitscalls::exists(path) &&
                               !std::filesystem::exists(path);
        const bool isProtected = std::strchr(access, 'w') && !isWritable(path);
        return isMissing || isProtected ? 1 : 0;
    } catch (const std::runtime_error&) {
        return URL_PARSE_ERROR;
    }
}
