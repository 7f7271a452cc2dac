#include "drafts.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <filesystem>
#include <functional>
#include <random>
#include <set>
#include <stdexcept>
#include <utility>
#include <vector>

namespace fs = std::filesystem;

using zwutils::isThere;
using zwutils::refuseOutput;
using zwutils::renameFile;

namespace drafts {
namespace {

/// Never destroyed: outputs may be objects that end with the program.
std::map<std::string, Draft>& registry = *new std::map<std::string, Draft>;
std::set<std::string>& namesMadeUp = *new std::set<std::string>;

/// With its files. It takes no memory, since a signal may come while the program does.
void deleteFolder(const char* path) {
    const int folder = ::open(path, O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0) return;
    alignas(dirent64) char entries[4096];
    for (ssize_t size; (size = ::getdents64(folder, entries, sizeof entries)) > 0;)
        for (ssize_t at = 0; at < size;) {
            const auto* entry = reinterpret_cast<const dirent64*>(entries + at);
            ::unlinkat(folder, entry->d_name, 0);  // which spares "." and ".."
            at += entry->d_reclen;
        }
    ::close(folder);
    ::rmdir(path);
}

/// Some writers get a folder for the files whose names they make up.
void deleteDraft(const std::string& path) {
    if (::unlink(path.c_str()) != 0 && errno == EISDIR) deleteFolder(path.c_str());
}

void deleteAll() {
    for (const auto& [path, draft] : registry) deleteDraft(path);
}

void deleteAllAndEnd(int signal) {
    deleteAll();
    std::raise(signal);  // which has its usual effect again
}

/// Exceptions that nobody catches end a program without its exit functions, and so do a library's
/// abort, a user's Ctrl-C, the end of a pipe, and a batch system.
void deleteAllAtTheEnd() {
    static std::terminate_handler earlier = nullptr;
    std::atexit(deleteAll);
    earlier = std::set_terminate([] {
        deleteAll();
        earlier();
    });
    for (const int signal : {SIGABRT, SIGHUP, SIGINT, SIGPIPE, SIGTERM, SIGXCPU, SIGXFSZ}) {
        struct sigaction action{}, old{};
        action.sa_handler = deleteAllAndEnd;
        action.sa_flags = SA_RESETHAND;
        sigaction(signal, &action, &old);
        if (old.sa_handler != SIG_DFL) sigaction(signal, &old, nullptr);
    }
}

/// While it exists no signal can end the program between two steps that belong together.
class Undisturbed {
public:
    Undisturbed() {
        sigset_t all;
        sigfillset(&all);
        sigprocmask(SIG_BLOCK, &all, &earlier_);
    }
    ~Undisturbed() { sigprocmask(SIG_SETMASK, &earlier_, nullptr); }
    Undisturbed(const Undisturbed&) = delete;
    Undisturbed& operator=(const Undisturbed&) = delete;

private:
    sigset_t earlier_;
};

std::string oldFileBeside(const std::string& path) { return path + "-old"; }

/// An edited file stays its owner's, as far as the user may see to that.
void keepOwner(const std::string& path, const Draft& draft) {
    struct stat old{};
    if (!draft.edited || ::fstat(::fileno(draft.edited.get()), &old) != 0) return;
    // Others than root may only choose the group.
    if (::chown(path.c_str(), old.st_uid, old.st_gid) != 0 &&
        ::chown(path.c_str(), ::geteuid(), old.st_gid) != 0)
        return;
    ::chmod(path.c_str(), old.st_mode);
}

/// False where the name is another file's, also when that came at the same moment.
bool takeFreeName(const std::string& from, const std::string& to, const std::string& output) {
    if (::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0)
        return true;
    // Some file systems know only links, others not even these.
    if (errno != EEXIST && ::link(from.c_str(), to.c_str()) == 0) {
        ::unlink(from.c_str());
        return true;
    }
    if (errno == EEXIST || isThere(to)) return false;
    renameFile(from, to, output);
    return true;
}

/// Returns what gives the name back, to the old file where the file system could keep it.
std::function<void()> takeName(const std::string& path, const Draft& draft) {
    const std::string target = draft.target, old = oldFileBeside(path);
    keepOwner(path, draft);
    const bool isNew = !isThere(target), isKept = ::link(target.c_str(), old.c_str()) == 0;
    if (draft.mayReplace)
        renameFile(path, target, draft.name);
    else if (!takeFreeName(path, target, draft.name))
        refuseOutput(draft.name, "was made by another run meanwhile");
    return [=] {
        if (isKept) std::rename(old.c_str(), target.c_str());
        if (isNew) ::unlink(target.c_str());
    };
}

void takeAllNames() {
    std::vector<std::function<void()>> undo;
    try {
        for (const auto& [path, draft] : registry)
            if (draft.isFinished) undo.push_back(takeName(path, draft));
    } catch (const std::runtime_error&) {
        for (const auto& giveBack : undo) giveBack();
        throw;
    }
}

}  // namespace

Lock lock(const std::string& path, const std::string& output) {
    for (;;) {
        std::FILE* found = std::fopen(path.c_str(), "r+e");
        // Network file systems lock only what may be written, others any file.
        if (!found) found = std::fopen(path.c_str(), "re");
        const Lock file(found, [](std::FILE* open) {
            if (open) std::fclose(open);
        });
        if (!file && isThere(path))
            refuseOutput(output, std::string("can't be written: ") + std::strerror(errno));
        if (!file) return file;
        const int descriptor = ::fileno(file.get());
        while (::flock(descriptor, LOCK_EX) != 0 && errno == EINTR) continue;
        // The run that had it may have put its own file there.
        std::error_code ignored;
        if (fs::equivalent("/proc/self/fd/" + std::to_string(descriptor), path, ignored))
            return file;
    }
}

const std::map<std::string, Draft>& all() { return registry; }

std::string mark() {
    static const std::string random = std::to_string(std::random_device{}());
    return ".draft-" + std::to_string(getpid()) + "-" + random;
}

std::string pathFor(const std::string& target) { return target + mark(); }

void add(const std::string& path, Draft draft) {
    [[maybe_unused]] static const bool prepared = (deleteAllAtTheEnd(), true);
    const Undisturbed undisturbed;
    registry.emplace(path, std::move(draft));
}

void finish(const std::string& path) { registry.at(path).isFinished = true; }

void remove(const std::string& path) {
    const Undisturbed undisturbed;
    deleteDraft(path);
    registry.erase(path);
}

void removeFinished() {
    const Undisturbed undisturbed;
    std::erase_if(registry, [](const auto& entry) {
        const auto& [path, draft] = entry;
        if (!draft.isFinished) return false;
        ::unlink(path.c_str());
        ::unlink(oldFileBeside(path).c_str());
        return true;
    });
}

void takeNames() {
    const Undisturbed undisturbed;
    try {
        takeAllNames();
    } catch (const std::runtime_error&) {
        removeFinished();
        throw;
    }
    removeFinished();
}

}  // namespace drafts

std::string zwutils::madeUpName(const std::string& name) {
    drafts::namesMadeUp.insert(name.substr(name.starts_with('!')));
    return name;
}

std::string zwutils::targetOf(const std::string& name) {
    fs::path path = name;
    std::error_code error;
    const auto isFollowed = [&] {
        return !drafts::namesMadeUp.contains(path) && fs::is_symlink(path, error);
    };
    for (int links = 0; isFollowed(); ++links) {
        if (links == 40) refuseOutput(name, "is a link that leads nowhere");
        path = path.parent_path() / fs::read_symlink(path, error);
    }
    return fs::weakly_canonical(fs::absolute(path, error).parent_path(), error) / path.filename();
}

bool zwutils::isSameFile(const std::string& one, const std::string& other) {
    std::error_code ignored;
    return targetOf(one) == targetOf(other) || fs::equivalent(one, other, ignored);
}

bool zwutils::isThere(const std::string& path) {
    std::error_code ignored;
    return fs::exists(path, ignored);
}

void zwutils::refuseOutput(const std::string& output, const std::string& reason) {
    throw std::runtime_error("output " + output + " " + reason);
}

void zwutils::renameFile(const std::string& from, const std::string& to,
                         const std::string& output) {
    if (std::rename(from.c_str(), to.c_str()) != 0)
        refuseOutput(output, std::string("can't be written: ") + std::strerror(errno));
}
