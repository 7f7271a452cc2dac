/*
 * Keeps a table of open text files by unit number and hands out free numbers. The functions look
 * up the unit's TextFile, which reads ahead in blocks but writes lines through at once. Reading
 * and writing share one place in the file: the first line written after opening, reading or moving
 * cuts off what follows. The pool of numbers is separate from the table, and take checks both.
 */
#include "textunits.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <map>
#include <set>
#include <utility>

#include "jyv.h"
#include "messages.h"

namespace jyv {
namespace {

/// Writes through at once: what a program has written is in the file even after a crash.
class TextFile {
public:
    TextFile(int descriptor, std::string fileName)
        : name(std::move(fileName)), descriptor_(descriptor) {}
    // The destructor closes the descriptor, so a copy would close it a second time.
    TextFile(const TextFile&) = delete;
    TextFile& operator=(const TextFile&) = delete;
    ~TextFile() { ::close(descriptor_); }

    std::optional<std::string> readLine() {
        std::size_t end = ahead_.find('\n', place_);
        while (end == ahead_.npos) {
            // readMore moves the unread part to the front, so its length is where the new bytes
            // begin, and the search goes on there instead of starting over.
            const std::size_t searched = ahead_.size() - place_;
            if (!readMore()) break;
            end = ahead_.find('\n', searched);
        }
        // A last line without an end is still a line; there is none when no text is left.
        if (end == ahead_.npos && place_ == ahead_.size()) return std::nullopt;
        std::string line = ahead_.substr(place_, end - place_);
        place_ = end == ahead_.npos ? ahead_.size() : end + 1;
        if (line.ends_with('\r')) line.pop_back();
        return line;
    }

    /// 0, or the system's error number.
    int writeLine(std::string_view text) {
        std::string line = std::string(text) + '\n';
        // The file is cut once, before the first line; the lines after it already stand at the
        // end.
        if (!isWriting_ && !cutHere()) line.insert(line.begin(), '\n');
        isWriting_ = true;
        // The system may take less than it was given, so writing goes on from the first byte that
        // isn't written yet.
        for (std::size_t done = 0; done < line.size();) {
            const ssize_t count = ::write(descriptor_, line.data() + done, line.size() - done);
            if (count < 0 && errno == EINTR) continue;
            if (count < 0) return errno;
            done += count;
        }
        return 0;
    }

    // What was read ahead belongs to the old place, so it is dropped, and the next written line
    // has to cut the file anew.
    void moveTo(off_t offset, int origin) {
        lseek(descriptor_, offset, origin);
        ahead_.clear();
        place_ = 0;
        isWriting_ = false;
    }

    const std::string name;

private:
    bool readMore() {
        ahead_.erase(0, std::exchange(place_, 0));
        const std::size_t old = ahead_.size(), block = 65536;
        ahead_.resize(old + block);
        ssize_t count = 0;
        do count = read(descriptor_, ahead_.data() + old, block);
        while (count < 0 && errno == EINTR);
        // A failed read counts like the end of the file: no bytes were added.
        ahead_.resize(old + (count > 0 ? count : 0));
        return count > 0;
    }

    /// False when the last line that is left has no end.
    bool cutHere() {
        // What was read ahead lies behind the reader's place. Terminals have no places.
        moveTo(-static_cast<off_t>(ahead_.size() - place_), SEEK_CUR);
        // With "one\r\ntwo\n" read ahead and its first line taken, 4 of 9 bytes are unread: the
        // place goes back to 5, the file is cut there, and byte 4 is checked for a line end.
        const off_t here = lseek(descriptor_, 0, SEEK_CUR);
        if (here >= 0 && ftruncate(descriptor_, here) != 0) errno = 0;
        char last = '\n';
        // pread doesn't move the place, so the next write starts right here.
        return here <= 0 || pread(descriptor_, &last, 1, here - 1) != 1 || last == '\n';
    }

    const int descriptor_;
    std::string ahead_;
    std::size_t place_ = 0;
    bool isWriting_ = false;
};

std::map<int, TextFile>& files() {
    // Elements of a map stay where they are when others come and go, so a pointer from find holds
    // until its own unit is closed.
    static std::map<int, TextFile> all;
    return all;
}

TextFile* find(int unit) {
    const auto found = files().find(unit);
    return found == files().end() ? nullptr : &found->second;
}

/// Units of which an error was told; a listing may have thousands of lines.
std::set<int>& failedUnits() {
    static std::set<int> all;
    return all;
}

int openScratch() {
    char name[] = "/tmp/unitXXXXXX";
    const int descriptor = mkostemp(name, O_CLOEXEC);
    // Without a name, the file lasts as long as its descriptor is open.
    if (descriptor >= 0) unlink(name);
    return descriptor;
}

int openDescriptor(const std::string& name, Mode mode) {
    if (mode == Mode::scratch) return openScratch();
    const int creation = mode == Mode::old ? 0 : mode == Mode::fresh ? O_CREAT | O_EXCL : O_CREAT;
    const int descriptor = ::open(name.c_str(), O_RDWR | O_CLOEXEC | O_NOCTTY | creation, 0666);
    // A file that may not be written is tried once more for reading alone, but just in the mode
    // old.
    const bool mayRead = mode == Mode::old && (errno == EACCES || errno == EROFS);
    if (descriptor >= 0 || !mayRead) return descriptor;
    return ::open(name.c_str(), O_RDONLY | O_CLOEXEC | O_NOCTTY);
}

constexpr int firstUnit = 10, lastUnit = 49;
std::array<bool, lastUnit + 1> taken{};

}  // namespace

int open(int unit, const std::string& name, Mode mode) {
    if (unit < 0) return EBADF;
    // Closing comes first, so a failed opening leaves the unit without a file.
    close(unit);
    const int descriptor = openDescriptor(name, mode);
    if (descriptor < 0) return errno;
    TextFile& file = files().try_emplace(unit, descriptor, name).first->second;
    // The other modes start at the beginning, where a line written before any reading replaces the
    // whole contents.
    if (mode == Mode::append) file.moveTo(0, SEEK_END);
    return 0;
}

std::optional<std::string> readLine(int unit) {
    TextFile* file = find(unit);
    return file ? file->readLine() : std::nullopt;
}
void writeLine(int unit, std::string_view line) {
    TextFile* file = find(unit);
    const int failed = file ? file->writeLine(line) : EBADF;
    // insert tells whether the unit is new in the set; further losses stay silent until close
    // removes it.
    if (!failed || !failedUnits().insert(unit).second) return;
    error(file ? "can't write " + file->name + ": " + std::strerror(failed)
               : "lines are lost, since no file is open on unit " + std::to_string(unit));
}
bool isOpen(int unit) { return find(unit); }
std::string nameOf(int unit) {
    const TextFile* file = find(unit);
    return file ? file->name : "";
}
void close(int unit, bool deleteIt) {
    // The name is in the table entry, so it is needed before that goes.
    if (deleteIt && isOpen(unit)) unlink(nameOf(unit).c_str());
    files().erase(unit);
    failedUnits().erase(unit);
}
void rewind(int unit) {
    if (TextFile* file = find(unit)) file->moveTo(0, SEEK_SET);
}
void goToEnd(int unit) {
    if (TextFile* file = find(unit)) file->moveTo(0, SEEK_END);
}

int take() {
    for (int unit = lastUnit; unit >= firstUnit; --unit)
        if (!taken[unit] && !isOpen(unit)) {
            taken[unit] = true;
            return unit;
        }
    const std::string message = "BRUNZEL has no more available unit numbers.";
    const int level = 1;
    xaerror_(message.c_str(), &level, static_cast<int>(message.size()));
    return -1;
}
// Doesn't close the unit's file, and while that is open take passes over the number.
void giveBack(int unit) {
    if (unit >= firstUnit && unit <= lastUnit) taken[unit] = false;
}

}  // namespace jyv

// 0 asks for a number and is replaced by it, or by -1 when none is free. -1 frees the whole pool,
// and other values give back that number.
void lunlst_(int* unit) {
    if (*unit == 0)
        *unit = jyv::take();
    else if (*unit == -1)
        jyv::taken.fill(false);
    else
        jyv::giveBack(*unit);
}
void frelun_(const int* unit) {
    int number = *unit;
    // 0 would take one.
    if (number) lunlst_(&number);
}
