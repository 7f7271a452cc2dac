/// Who can send messages to the plot widget.
#pragma once

#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <string>

namespace widgetaccess {

/// Leaves this to the user alone, as a message can start any program. To be called before XPA's
/// first function; false, with a message on the error stream, where it can't.
inline bool restrictToUser() {
    // Sockets of the other kinds are open to all accounts.
    setenv("XPA_METHOD", "local", 1);
    if (std::getenv("XPA_TMPDIR")) return true;
    // XPA gives everybody all rights to the folder with its sockets, so the one above has to be
    // closed. It isn't in TMPDIR or HOME: a socket's path has room for 107 characters, and
    // terminals with different settings share a window.
    const std::string folder = P_tmpdir "/zuk-" + std::to_string(geteuid());
    mkdir(folder.c_str(), S_IRWXU);
    struct stat found{};
    if (lstat(folder.c_str(), &found) != 0 || !S_ISDIR(found.st_mode) ||
        found.st_uid != geteuid() || (found.st_mode & (S_IRWXG | S_IRWXO)) != 0) {
        std::fprintf(stderr, "ERROR: %s isn't a folder that only you can use: remove it\n",
                     folder.c_str());
        return false;
    }
    setenv("XPA_TMPDIR", (folder + "/xpa").c_str(), 1);
    return true;
}

}  // namespace widgetaccess
