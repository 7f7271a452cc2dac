/// Where a program's messages go unless the user names a file.
#pragma once

#include <filesystem>
#include <string>

namespace defaultlog {

/// NAME.log in the current folder, where NAME is the program's. A link of that name is removed: the
/// user may not know of it, and the file that it leads to would be changed. Throws where it can't.
inline std::string pathFor(const std::string& program) {
    const std::string path = program + ".log";
    std::error_code ignored;
    if (std::filesystem::is_symlink(path, ignored)) std::filesystem::remove(path);
    return path;
}

}  // namespace defaultlog
