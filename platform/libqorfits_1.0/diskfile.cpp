/*
 * Holds one POSIX descriptor and reads and writes at given offsets, so calls share no file
 * position. The constructor opens the file or throws, and failed system calls become exceptions
 * with the path and the system's words. After close the descriptor is -1, which keeps the
 * destructor from closing it again.
 */
#include "diskfile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <utility>
#include <vector>

#include "errors.h"

namespace qorfits {

namespace {

// The name is removed at once, but the system keeps the file's data until the descriptor is
// closed.
int openNameless(const std::string& path) {
    std::string name = path + "-XXXXXX";
    const int descriptor = ::mkostemp(name.data(), O_CLOEXEC);
    if (descriptor >= 0) ::unlink(name.c_str());
    return descriptor;
}

int openFile(const std::string& path, DiskFile::Mode mode) {
    switch (mode) {
        case DiskFile::Mode::read:
            return ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
        case DiskFile::Mode::update:
            return ::open(path.c_str(), O_RDWR | O_CLOEXEC);
        case DiskFile::Mode::create:
            // O_EXCL makes this fail if the path exists already, so no file is overwritten.
            return ::open(path.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        case DiskFile::Mode::namelessBeside:
            break;
    }
    return openNameless(path);
}

}  // namespace

DiskFile::DiskFile(std::string path, Mode mode)
    : path_(std::move(path)), descriptor_(openFile(path_, mode)) {
    if (descriptor_ < 0) failed("opening ");
}

DiskFile::~DiskFile() {
    if (descriptor_ >= 0) ::close(descriptor_);
}

// Takes the reason from errno, so nothing that may change it can come between the failed call and
// this one.
void DiskFile::failed(const std::string& task) const {
    fail(task + path_ + ": " + std::strerror(errno));
}

long long DiskFile::size() const {
    struct stat state;
    if (::fstat(descriptor_, &state) != 0) failed("looking at ");
    return state.st_size;
}

void DiskFile::read(long long offset, void* bytes, long long count) const {
    for (auto* target = static_cast<char*>(bytes); count > 0;) {
        // pread may bring fewer bytes than asked for, so the loop goes on behind those that came;
        // a signal only repeats the call.
        const ssize_t done = ::pread(descriptor_, target, count, offset);
        if (done < 0 && errno == EINTR) continue;
        if (done < 0) failed("reading ");
        // The end of the file is no system error and sets no errno, hence the message of its own.
        if (done == 0) fail(path_ + " ends too early");
        target += done;
        offset += done;
        count -= done;
    }
}

void DiskFile::write(long long offset, const void* bytes, long long count) {
    for (auto* source = static_cast<const char*>(bytes); count > 0;) {
        const ssize_t done = ::pwrite(descriptor_, source, count, offset);
        if (done < 0 && errno == EINTR) continue;
        if (done < 0) failed("writing ");
        source += done;
        offset += done;
        count -= done;
    }
}

void DiskFile::copyFrom(const DiskFile& source, long long from, long long to, long long count) {
    // copy_file_range would leave small pages in the cache, which make each later pass dearer.
    std::vector<char> buffer(std::min(count, 4LL << 20));
    // 10 MiB go in parts of 4, 4 and 2 MiB; a count of 0 copies nothing.
    for (long long part; count > 0; from += part, to += part, count -= part) {
        part = std::min<long long>(count, buffer.size());
        source.read(from, buffer.data(), part);
        write(to, buffer.data(), part);
    }
}

// Bytes gained by growing read as zeros; shrinking cuts off the end.
void DiskFile::resize(long long size) {
    if (::ftruncate(descriptor_, size) != 0) failed("resizing ");
}

void DiskFile::close() {
    // The descriptor is given up before the result is looked at, so a failed close isn't tried
    // again.
    if (::close(std::exchange(descriptor_, -1)) != 0) failed("closing ");
}

}  // namespace qorfits
