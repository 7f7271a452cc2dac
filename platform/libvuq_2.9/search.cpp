/*
 * Finds a program's parameter file and keeps the user's copy in step with the system's. searchPath
 * makes two lists of folders from PFILES, and provideUserFile looks the name up in both, then
 * returns the user's file as it is or renews it with the values worth keeping. Writing, there and
 * in updateFile, goes through replaceFile, which renames a finished draft into place.
 */
#include "search.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>

#include "error.h"
#include "parameterfile.h"
#include "value.h"

namespace fs = std::filesystem;

namespace vuq {
namespace {

std::vector<std::string> splitFolders(const std::string& list) {
    std::vector<std::string> folders;
    std::istringstream stream(list);
    // Empty parts are dropped: "a::b:" gives a and b, and an empty list gives no folder.
    for (std::string folder; std::getline(stream, folder, ':');)
        if (!folder.empty()) folders.push_back(folder);
    return folders;
}

std::string variable(const char* name) {
    const char* value = std::getenv(name);
    // An unset variable looks the same to the callers as an empty one.
    return value ? value : "";
}

std::string homeFolder() { return variable("HOME") + "/pfiles"; }

std::string installedFolder() {
    std::error_code ignored;
    // The link leads to the running program: for /opt/x/bin/fold the two steps up give /opt/x, and
    // the result is /opt/x/pfiles.
    return (fs::read_symlink("/proc/self/exe", ignored).parent_path().parent_path() / "pfiles")
        .string();
}

/// The file in the first folder that has it, or an empty path.
std::string findIn(const std::vector<std::string>& folders, const std::string& file) {
    for (const std::string& folder : folders) {
        const fs::path path = fs::path(folder) / file;
        std::error_code ignored;
        // The order of the folders decides, and one that can't be examined counts as not having
        // the file.
        if (fs::exists(path, ignored)) return path.string();
    }
    return "";
}

[[noreturn]] void failToFind(const std::string& file, const SearchPath& folders) {
    std::string message = "can't find the parameter file " + file + " in the folders of PFILES:";
    for (const auto* part : {&folders.user, &folders.system})
        for (const std::string& folder : *part) message += " " + folder;
    throw Error(VUQ_NO_PARAMETER_FILE, message);
}

// Needs errno as the failed call left it, so nothing that may change it can come in between.
[[noreturn]] void failToWrite(const std::string& path) {
    throw Error(VUQ_CANNOT_WRITE,
                "can't write the parameter file " + path + ": " + std::strerror(errno));
}

/// Written beside the old file and renamed, because other runs may read it at any moment.
void replaceFile(const std::string& path, const std::string& text) {
    // The process number keeps the drafts of parallel runs apart. In the same folder, the rename
    // stays within one file system and swaps the file in one step.
    const std::string draft = path + "." + std::to_string(getpid());
    std::ofstream stream(draft, std::ios::binary | std::ios::trunc);
    stream << text;
    stream.close();
    // Tested after close, because buffered text may only be written then and a full disk shows up
    // there.
    if (stream && std::rename(draft.c_str(), path.c_str()) == 0) return;
    // remove may change errno, so the reason is carried across it.
    const int error = errno;
    std::remove(draft.c_str());
    errno = error;
    failToWrite(path);
}

bool isAllowed(const Parameter& parameter, const std::string& value) {
    try {
        checkedValue(parameter, value);
        return true;
    } catch (const Error&) {
        return false;
    }
}

// Copies values by name. A parameter that the new file lacks is dropped, and a value that the new
// type or limits refuse gives way to the new default: a period of 2 isn't taken where the minimum
// is now 3.
void takeValues(const ParameterFile& from, ParameterFile& to, bool onlyLearned) {
    for (const Parameter& old : from.parameters()) {
        Parameter* parameter = to.find(old.name);
        if (!parameter || !isAllowed(*parameter, old.value)) continue;
        // Both files must learn the parameter; if its new mode no longer does, the system's
        // default stands.
        if (!onlyLearned || (from.learns(old) && to.learns(*parameter)))
            parameter->value = old.value;
    }
}

/// Modes and limits may be the user's own.
bool haveSameParameters(const ParameterFile& one, const ParameterFile& other) {
    const auto isIn = [&](const Parameter& parameter) {
        const Parameter* same = other.find(parameter.name);
        return same && same->type == parameter.type;
    };
    // Without the count, a parameter that only the other file has would go unnoticed. The order
    // doesn't matter.
    return one.parameters().size() == other.parameters().size() &&
           std::ranges::all_of(one.parameters(), isIn);
}

}  // namespace

SearchPath searchPath() {
    const std::string setting = variable("PFILES");
    // Without a semicolon, min turns npos into the size: the whole setting is then the user's
    // part, and the system's part is empty.
    const size_t semicolon = std::min(setting.find(';'), setting.size());
    SearchPath folders{splitFolders(setting.substr(0, semicolon)),
                       splitFolders(setting.substr(std::min(semicolon + 1, setting.size())))};
    if (folders.user.empty()) folders.user.push_back(homeFolder());
    if (folders.system.empty()) folders.system.push_back(installedFolder());
    return folders;
}

std::string readFile(const std::string& path) {
    std::ifstream stream(path, std::ios::binary);
    std::ostringstream text;
    // Copying an empty buffer would set the stream's failure bit, so peek lets an empty file
    // through as an empty text.
    if (!stream || (stream.peek() != EOF && !(text << stream.rdbuf())))
        throw Error(VUQ_NO_PARAMETER_FILE,
                    "can't read the parameter file " + path + ": " + std::strerror(errno));
    return text.str();
}

std::string provideUserFile(const std::string& program, const SearchPath& folders) {
    const std::string name = program + ".par";
    const std::string listed = findIn(folders.system, name);
    // PFILES may name the folders of other software alone.
    const std::string system = listed.empty() ? findIn({installedFolder()}, name) : listed;
    std::string user = findIn(folders.user, name);
    // With no system's file there is nothing to compare with, so the user's own serves as it is.
    if (system.empty()) {
        if (user.empty()) failToFind(name, folders);
        return user;
    }
    ParameterFile file(readFile(system), system);
    const bool isNew = user.empty();
    if (isNew) {
        // A new file goes into the first of the user's folders, while an old one may have been
        // found in any of them.
        user = (fs::path(folders.user.front()) / name).string();
    } else {
        const ParameterFile old(readFile(user), user);
        // Without a system's file in PFILES, users have made theirs by hand.
        const bool isOlder =
            !listed.empty() && fs::last_write_time(user) < fs::last_write_time(system);
        // The usual case, in which nothing is written. A file of the same age as the system's
        // doesn't count as older.
        if (!isOlder && haveSameParameters(file, old)) return user;
        // What a user has set by hand since holds.
        takeValues(old, file, isOlder);
    }
    std::error_code ignored;  // the write tells
    fs::create_directories(folders.user.front(), ignored);
    try {
        replaceFile(user, file.text());
    } catch (const Error& error) {
        // Without an old file the run has nothing to go on with, so here the failure counts.
        if (isNew) throw;
        warnOf(error);  // the old one still serves
    }
    return user;
}

void warnOf(const Error& failure) { vuq_msg_warn(1, (failure.what() + std::string("\n")).c_str()); }

void updateFile(const std::string& path, const std::map<std::string, std::string>& values) {
    // Read afresh, so that only the given values replace what other runs have written since. Names
    // that the file lacks are passed over.
    ParameterFile file(readFile(path), path);
    for (const auto& [name, value] : values)
        if (Parameter* parameter = file.find(name)) parameter->value = value;
    replaceFile(path, file.text());
}

}  // namespace vuq
