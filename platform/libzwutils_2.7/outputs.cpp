#include "outputs.h"

#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <exception>
#include <filesystem>
#include <fstream>
#include <random>
#include <set>
#include <stdexcept>

#include "gzip.h"
#include "inputnames.h"
#include "text/text.h"
#include "zwutils.h"

namespace fs = std::filesystem;

namespace {

bool runFailed = false;

[[noreturn]] void refuse(const std::string& output, const std::string& reason) {
    throw std::runtime_error("output " + output + " " + reason);
}

/// Ends the names of all drafts of this process, and of no other's, on whatever machine.
const std::string& draftMark() {
    static const std::string mark =
        ".draft-" + std::to_string(getpid()) + "-" + std::to_string(std::random_device{}());
    return mark;
}

/// The drafts that exist. Never destroyed: outputs may be objects that end with the program.
std::set<std::string>& drafts = *new std::set<std::string>;

void deleteDrafts() {
    for (const std::string& path : drafts) ::unlink(path.c_str());
}

void deleteDraftsAndEnd(int signal) {
    deleteDrafts();
    std::raise(signal);  // which has its usual effect again
}

/// Exceptions that nobody catches end a program without its exit functions, and so do a user's
/// Ctrl-C, the end of a pipe, and a batch system.
void deleteDraftsAtTheEnd() {
    static std::terminate_handler earlier = nullptr;
    std::atexit(deleteDrafts);
    earlier = std::set_terminate([] {
        deleteDrafts();
        earlier();
    });
    for (const int signal : {SIGHUP, SIGINT, SIGPIPE, SIGTERM, SIGXCPU}) {
        struct sigaction action {
        }, old{};
        action.sa_handler = deleteDraftsAndEnd;
        action.sa_flags = SA_RESETHAND;
        sigaction(signal, &action, &old);
        if (old.sa_handler != SIG_DFL) sigaction(signal, &old, nullptr);
    }
}

/// Changes the list of drafts while no signal can ask for it.
template <typename Change>
void changeDrafts(Change change) {
    sigset_t all, earlier;
    sigfillset(&all);
    sigprocmask(SIG_BLOCK, &all, &earlier);
    change();
    sigprocmask(SIG_SETMASK, &earlier, nullptr);
}

void addDraft(const std::string& path) {
    [[maybe_unused]] static const bool prepared = (deleteDraftsAtTheEnd(), true);
    changeDrafts([&] { drafts.insert(path); });
}

void removeDraft(const std::string& path) {
    changeDrafts([&] { drafts.erase(path); });
}

/// The place that a name leads to, links followed; no file need be there.
std::string targetOf(const std::string& name) {
    fs::path path = name;
    std::error_code error;
    for (int links = 0; fs::is_symlink(path, error); ++links) {
        if (links == 40) refuse(name, "is a link that leads nowhere");
        path = path.parent_path() / fs::read_symlink(path, error);
    }
    return fs::weakly_canonical(fs::absolute(path, error).parent_path(), error) / path.filename();
}

std::string plainName(const std::string& name) { return name.substr(name.starts_with('!')); }

bool isSameFile(const std::string& one, const std::string& other) {
    std::error_code ignored;
    return targetOf(one) == targetOf(other) || fs::equivalent(one, other, ignored);
}

/// True for a file that this process has open, by whatever name and library.
bool isOpen(const std::string& path) {
    std::error_code ignored;
    if (!fs::is_regular_file(path, ignored)) return false;
    for (const fs::directory_entry& open : fs::directory_iterator("/proc/self/fd", ignored))
        if (fs::equivalent(open.path(), path, ignored)) return true;
    return false;
}

void renameFile(const std::string& from, const std::string& to) {
    if (std::rename(from.c_str(), to.c_str()) != 0)
        refuse(withFinalNames(to), std::string("can't be written: ") + std::strerror(errno));
}

bool isThere(const std::string& path) {
    std::error_code ignored;
    return fs::exists(path, ignored);
}

std::vector<std::string> filesOf(const std::string& input) {
    // The list itself, or a single name with blanks in it.
    std::vector<std::string> files{input.substr(input.starts_with('@'))};
    files[0].resize(std::min(files[0].find('['), files[0].size()));
    try {
        for (const std::string& name : expandFileList(input)) files.push_back(inputPath(name));
    } catch (const std::runtime_error&) {
        // Whoever reads the value will say what is wrong with it.
    }
    return files;
}

}  // namespace

bool namesFile(const std::string& value, const std::string& path) {
    return std::ranges::any_of(filesOf(value),
                               [&](const std::string& file) { return isSameFile(file, path); });
}

void protectFiles(const std::vector<std::string>& inputs, const std::vector<std::string>& outputs) {
    std::vector<std::string> earlier;
    for (const std::string& output : outputs) {
        if (output.empty() || text::isNone(output)) continue;
        const std::string path = plainName(output);
        for (const std::string& input : inputs)
            if (namesFile(input, path)) refuse(path, "is also an input");
        for (const std::string& other : earlier)
            if (isSameFile(path, other)) refuse(path, "is named for two outputs");
        if (isOpen(path)) refuse(path, "is a file that is still open");
        earlier.push_back(path);
    }
}

void setRunFailed(bool failed) { runFailed = failed; }

OutputDraft::OutputDraft(const std::string& name)
    : name_(plainName(name)), mayReplace_(name.starts_with('!') || zovtaq_clobpar != 0) {
    if (name_.empty()) throw std::runtime_error("an output file has no name");
    target_ = targetOf(name_);
    path_ = target_ + draftMark();
    if (drafts.contains(path_) || isOpen(target_)) refuse(name_, "is a file that is still open");
    if (isThere(name_) && !fs::is_regular_file(name_)) refuse(name_, "exists and is not a file");
    if (isThere(name_) && !mayReplace_) refuse(name_, "exists; set clobber to yes to replace it");
    addDraft(path_);
}

OutputDraft::~OutputDraft() {
    if (!drafts.contains(path_)) return;
    ::unlink(path_.c_str());
    removeDraft(path_);
}

void OutputDraft::finish() {
    if (runFailed || std::uncaught_exceptions() > 0) {
        ::unlink(path_.c_str());
    } else {
        if (target_.ends_with(".gz")) pack();
        // Another run may have been faster.
        if (!mayReplace_ && isThere(target_)) refuse(name_, "was made by another run meanwhile");
        renameFile(path_, target_);
    }
    removeDraft(path_);
}

void OutputDraft::pack() {
    const OutputDraft packed("!" + target_ + "-packed");
    gzip::pack(path_, packed.path());
    renameFile(packed.path(), path_);
}

void checkOutput(const std::string& name) {
    const OutputDraft draft(name);
    if (!std::ofstream(draft.path()))
        refuse(draft.name(), std::string("can't be written: ") + std::strerror(errno));
}

int closeWritten(fitsfile* file, int* status) {
    const std::string path = file->Fptr->filename;
    const auto size = static_cast<std::uintmax_t>(file->Fptr->logfilesize);
    fits_close_file(file, status);
    std::error_code ignored;
    if (*status == 0 && fs::file_size(path, ignored) < size) {
        *status = WRITE_ERROR;
        errno = ENOSPC;  // which later calls have changed
    }
    return *status;
}

std::string currentPath(const std::string& name) {
    const std::string draft = targetOf(name) + draftMark();
    return drafts.contains(draft) ? draft : name;
}

std::string withFinalNames(std::string text) {
    const std::string& mark = draftMark();
    for (size_t at = 0; (at = text.find(mark, at)) != text.npos;) text.erase(at, mark.size());
    return text;
}
