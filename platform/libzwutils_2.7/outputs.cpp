#include "outputs.h"

#include <fcntl.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstring>
#include <exception>
#include <filesystem>
#include <fstream>

#include "cfitsiostate/cfitsiostate.h"
#include "drafts.h"
#include "gzip.h"
#include "runinputs.h"
#include "zwutils.h"

using zwutils::OldFile;
using zwutils::OutputDraft;

namespace fs = std::filesystem;

namespace {

bool isRunning = false, hasFailed = false;

std::string plainName(const std::string& name) { return name.substr(name.starts_with('!')); }

/// True for a file that this process has mapped into its memory, by whatever name.
bool isMapped(const std::string& path) {
    std::error_code ignored;
    std::ifstream maps("/proc/self/maps");
    for (std::string line; std::getline(maps, line);) {
        const std::size_t name = line.find('/');
        if (name != line.npos && fs::equivalent(line.substr(name), path, ignored)) return true;
    }
    return false;
}

bool isReadOnly(const fs::path& descriptor) {
    return (fcntl(std::stoi(descriptor.filename()), F_GETFL) & O_ACCMODE) == O_RDONLY;
}

/// True for a file that this process has open, by whatever name and library. One that it reads
/// through its memory doesn't count: Python's arrays of a file's data keep the old file as it was
/// when another takes its name, and a script can hardly know how long they live.
bool isOpen(const std::string& path) {
    std::error_code ignored;
    if (!fs::is_regular_file(path, ignored)) return false;
    for (const fs::directory_entry& open : fs::directory_iterator("/proc/self/fd", ignored))
        if (fs::equivalent(open.path(), path, ignored) &&
            !(isReadOnly(open.path()) && isMapped(path)))
            return true;
    return false;
}

void pack(const std::string& path, const std::string& output) {
    const OutputDraft packed(output + "-packed", true, OldFile::isInput);
    gzip::pack(path, packed.path());
    zwutils::renameFile(packed.path(), path, output);
}

}  // namespace

void zwutils::startRun() {
    drafts::removeFinished();
    forgetInputs();
    isRunning = true;
    hasFailed = false;
}

void zwutils::endRun() {
    isRunning = false;
    hasFailed ? drafts::removeFinished() : drafts::takeNames();
}

void zwutils::setRunFailed(bool failed) { hasFailed = failed; }

bool zwutils::isClobberSet() { return zovtaq_clobpar != 0; }

OutputDraft::OutputDraft(const std::string& name, bool mayReplace, OldFile old)
    : name_(plainName(name)) {
    requireOutputName(name_);
    const std::string target = targetOf(name_);
    mayReplace |= name.starts_with('!');
    path_ = drafts::pathFor(target);
    if (drafts::all().contains(path_)) refuseOutput(name_, "is named for two outputs");
    if (isRunning && old != OldFile::isInput) requireNoInput(name_);
    if (isOpen(target)) refuseOutput(name_, "is a file that is still open");
    if (isThere(name_) && !fs::is_regular_file(name_))
        refuseOutput(name_, "exists and is not a file");
    if (isThere(name_) && !mayReplace)
        refuseOutput(name_, "exists; set clobber to yes to replace it");
    // A made-up name's link that leads nowhere is nothing to keep.
    std::error_code ignored;
    mayReplace |= fs::is_symlink(target, ignored);
    drafts::add(path_, {name_, target, mayReplace, old,
                        old == OldFile::isReplaced ? nullptr : drafts::lock(target, name_)});
}

OutputDraft::~OutputDraft() {
    if (!isFinished_) drafts::remove(path_);
}

void OutputDraft::finish() {
    const bool isWanted = !hasFailed && std::uncaught_exceptions() == 0;
    const std::string& target = drafts::all().at(path_).target;
    if (isWanted && target.ends_with(".gz")) pack(path_, target);
    isFinished_ = true;
    if (!isWanted) return drafts::remove(path_);
    // What a library wrote into another output's draft is only a part of that.
    if (drafts::all().contains(target)) {
        renameFile(path_, target, name_);
        return drafts::remove(path_);
    }
    drafts::finish(path_);
    if (!isRunning) drafts::takeNames();
}

void zwutils::checkOutput(const std::string& name, bool mayReplace) {
    const OutputDraft draft(name, mayReplace);
    if (!std::ofstream(draft.path()))
        refuseOutput(draft.name(), std::string("can't be written: ") + std::strerror(errno));
}

int zwutils::closeWritten(fitsfile* file, int* status) {
    const std::string path = cfitsiostate::fileName(file);
    const auto size = static_cast<std::uintmax_t>(cfitsiostate::finalFileSize(file));
    fits_close_file(file, status);
    std::error_code ignored;
    if (*status == 0 && fs::file_size(path, ignored) < size) {
        *status = WRITE_ERROR;
        errno = ENOSPC;  // which later calls have changed
    }
    return *status;
}

std::string zwutils::currentPath(const std::string& name) {
    const auto draft = drafts::all().find(drafts::pathFor(targetOf(name)));
    return draft != drafts::all().end() && draft->second.isFinished ? draft->first : name;
}

std::string zwutils::withFinalNames(std::string text) {
    // As drafts::mark makes them, also in another program: with two numbers.
    const std::string mark = ".draft-";
    const auto endOfNumber = [&](std::size_t at) {
        return std::min(text.find_first_not_of("0123456789", at), text.size());
    };
    for (size_t at = 0; (at = text.find(mark, at)) != text.npos;) {
        const size_t first = at + mark.size(), dash = endOfNumber(first);
        const size_t end = endOfNumber(dash + 1);
        const bool isDraft = dash > first && text[dash] == '-' && end > dash + 1;
        if (isDraft)
            text.erase(at, end - at);
        else
            at = first;
    }
    return text;
}
