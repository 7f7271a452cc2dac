/*
 * Moves frames over descriptors: a length of four bytes, then the content. One system call may
 * transfer only a part, so the loops go on until nothing is missing, and before each piece they
 * check a deadline that the whole process shares. sized_read refuses a frame larger than the
 * buffer, while sized_read_skip keeps its beginning and drops the rest.
 */
#include "frames.h"

#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <chrono>
#include <cstdint>
#include <cstdio>

namespace {

using Clock = std::chrono::steady_clock;
Clock::time_point messageEnd = Clock::time_point::max();

/// A peer that has gone must not end this process by a signal, as it does for a plain write.
ssize_t writeSome(int fd, const char* data, int n) {
    const ssize_t sent = TEMP_FAILURE_RETRY(send(fd, data, n, MSG_NOSIGNAL));
    // send works on sockets only; for a pipe or a file the plain write takes over.
    return sent < 0 && errno == ENOTSOCK ? TEMP_FAILURE_RETRY(write(fd, data, n)) : sent;
}

bool writeLength(int fd, int n) {
    const std::uint32_t length = htonl(static_cast<std::uint32_t>(n));
    const ssize_t written = writeSome(fd, reinterpret_cast<const char*>(&length), sizeof length);
    if (written < 0) std::perror("write");
    // A length written only in part counts as a failure, for the peer couldn't tell where the
    // content starts.
    return written == sizeof length;
}

// With n of 0 it succeeds without touching the buffer, which may then be null.
bool readExactly(int fd, void* buffer, int n) {
    char* place = static_cast<char*>(buffer);
    for (int missing = n; missing > 0;) {
        if (!brekton::isInTime()) return false;
        const ssize_t got = TEMP_FAILURE_RETRY(read(fd, place, missing));
        if (got < 0) {
            // Printing may change errno, which perror needs below.
            const int error = errno;
            std::fprintf(stderr, "sized_read(,,%d) = read(,,%d) = %d\n", n, missing, -1);
            errno = error;
            if (error != ECONNRESET) std::perror("read");
        }
        // 0 is the end of the stream: content that breaks off halfway is a failure.
        if (got <= 0) return false;
        place += got;
        missing -= static_cast<int>(got);
    }
    return true;
}

/// False also for a negative length, which no peer of ours sends.
bool readLength(int fd, int& length) {
    std::uint32_t received = 0;
    if (!readExactly(fd, &received, sizeof received)) return false;
    length = static_cast<int>(ntohl(received));
    return length >= 0;
}

void discard(int fd, int n) {
    std::array<char, 1024> piece;
    // 2500 bytes go in pieces of 1024, 1024 and 452; left then falls below 0, which ends the loop.
    for (int left = n; left > 0; left -= static_cast<int>(piece.size()))
        if (!readExactly(fd, piece.data(), std::min(left, static_cast<int>(piece.size())))) return;
}

}  // namespace

void brekton::startMessage() { messageEnd = Clock::now() + std::chrono::seconds(5); }
bool brekton::isInTime() { return Clock::now() <= messageEnd; }

int sized_write(int fd, const void* data, int n) {
    // An empty frame consists of its length alone, and the loop below doesn't run.
    if (n < 0 || !writeLength(fd, n)) return -1;
    const char* place = static_cast<const char*>(data);
    for (int left = n; left > 0;) {
        if (!brekton::isInTime()) return -1;
        const ssize_t written = writeSome(fd, place, left);
        if (written < 0) {
            const int error = errno;
            std::fprintf(stderr, "sized_write(,,%d) = write(,,%d) = %d\n", n, left, -1);
            errno = error;
            std::perror("write");
            return -1;
        }
        place += written;
        left -= static_cast<int>(written);
    }
    return n;
}

int sized_read(int fd, void* buffer, int size) {
    int length = 0;
    if (!readLength(fd, length)) return -1;
    if (length > size) {
        std::fprintf(stderr,
                     "sized_read: buffer too small.  buffer size was %d  actual size was %d\n",
                     size, length);
        // The content stays unread, so the next read on this descriptor wouldn't start at a frame.
        return -1;
    }
    return readExactly(fd, buffer, length) ? length : -1;
}

int sized_read_skip(int fd, void* buffer, int size, int* length) {
    if (!readLength(fd, *length)) {
        *length = -1;
        return -1;
    }
    // A frame of 40 bytes with a size of 32 keeps 32 and discards 8, while length still tells 40.
    const int kept = std::min(*length, size);
    if (!readExactly(fd, buffer, kept)) {
        *length = -1;
        return -1;
    }
    // A failure here isn't returned, since the kept bytes are complete.
    discard(fd, *length - kept);
    return kept;
}
