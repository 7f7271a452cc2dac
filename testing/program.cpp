/*
 * Runs a program as a child process, with its standard streams tied to files in a scratch folder,
 * and returns its exit status and what it wrote. Since the output goes to files and not to pipes,
 * a child that writes much can't block while its parent waits. The files are read after the child
 * has ended and before the scratch folder goes.
 */
#include "program.h"

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstring>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "scratchfolder.h"

namespace {

// Makes the array that ends in a null pointer, as posix_spawn wants it. It points into the texts,
// which must outlive it unchanged.
std::vector<char*> pointers(std::vector<std::string>& texts) {
    std::vector<char*> result;
    for (std::string& text : texts) result.push_back(text.data());
    result.push_back(nullptr);
    return result;
}

// Emplacing leaves entries that are there already, so the changes win over this process's own
// environment.
std::vector<std::string> environmentWith(std::map<std::string, std::string> changes) {
    for (char** entry = environ; *entry; ++entry) {
        const std::string text = *entry;
        const size_t equals = text.find('=');
        changes.emplace(text.substr(0, equals), text.substr(equals + 1));
    }
    std::vector<std::string> result;
    for (const auto& [name, value] : changes) result.push_back(name + "=" + value);
    return result;
}

}  // namespace

ProgramResult runProgram(const std::string& name, const std::string& folder,
                         const std::vector<std::string>& arguments,
                         const std::map<std::string, std::string>& environment,
                         const std::string& input) {
    const std::string build = BUILD_FOLDER;
    // A name that is a whole path replaces all before it, so "/usr/bin/localedef" is run as it is.
    std::vector<std::string> words{std::filesystem::path(build) / "bin" / name};
    words.insert(words.end(), arguments.begin(), arguments.end());
    std::map<std::string, std::string> changes = environment;
    // Defaults only: an entry the caller gave under the same name stays.
    changes.emplace("PFILES", folder + ";" + build + "/pfiles");
    changes.emplace("ZOVTAQ", build);
    changes.emplace("ZOVTAQNOQUERY", "1");
    std::vector<std::string> settings = environmentWith(changes);

    const ScratchFolder streams;
    const std::string in = streams / "in", out = streams / "out", err = streams / "err";
    // The temporary stream is closed at the end of this line, so the input is complete before the
    // child starts.
    std::ofstream(in) << input;
    const int create = O_WRONLY | O_CREAT | O_TRUNC;
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_addchdir_np(&actions, folder.c_str());
    posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, in.c_str(), O_RDONLY, 0);
    posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, out.c_str(), create, 0600);
    posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, err.c_str(), create, 0600);
    pid_t child = 0;
    const int error = posix_spawn(&child, words[0].c_str(), &actions, nullptr,
                                  pointers(words).data(), pointers(settings).data());
    posix_spawn_file_actions_destroy(&actions);
    // posix_spawn returns its error number and doesn't report it through errno.
    if (error) throw std::runtime_error("can't start " + words[0] + ": " + std::strerror(error));

    int status = 0;
    while (waitpid(child, &status, 0) < 0 && errno == EINTR) continue;
    // An exit with 3 gives 3, an end by signal 11 gives -11.
    return {WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status), readText(out),
            readText(err)};
}

std::string leapSecondFile() { return BUILD_FOLDER "/refdata/leapsec.fits"; }

std::vector<std::string> withChanges(std::vector<std::string> arguments,
                                     const std::vector<std::string>& changes) {
    for (const std::string& change : changes) {
        // The name keeps its equals sign, so that "gain=2" replaces "gain=1" but not "gainfile=a".
        // Each change must have one.
        const std::string name = change.substr(0, change.find('=') + 1);
        std::erase_if(arguments, [&](const auto& old) { return old.starts_with(name); });
        arguments.push_back(change);
    }
    return arguments;
}
