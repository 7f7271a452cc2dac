/*
 * Keeps a bank in a file mapped into memory, so that several processes work on the same keys.
 * Creating moves the private bank, if there is one, into a fresh file; opening checks a file
 * before it is used; closing lets go of the mapping, the descriptor and the file itself. The
 * functions share the state in bank(), where a mappedLength above zero means that the current
 * block lies in a file.
 */
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "bank.h"
#include "brekton.h"

using namespace brekton;

namespace {

constexpr int succeeded = 0, failed = -1;

bool reported(bool good, const char* call) {
    if (!good) std::perror(call);
    return good;
}

bool writeZeros(int file, std::size_t size) {
    // Real zeros make a full disk show up here as a failed write. In a file that was merely
    // lengthened, a later store into the mapping could end in SIGBUS instead.
    static constexpr std::array<char, 65536> zeros{};
    for (std::size_t left = size; left > 0;) {
        const std::size_t piece = std::min(left, zeros.size());
        // A short count is a failure too. For 100000 bytes the pieces are 65536 and 34464.
        if (write(file, zeros.data(), piece) != static_cast<ssize_t>(piece)) return false;
        left -= piece;
    }
    return true;
}

/// The open file as a block, or null.
Block* mapFile(int file, std::size_t length) {
    void* address = mmap(nullptr, length, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    return reported(address != MAP_FAILED, "mmap") ? static_cast<Block*>(address) : nullptr;
}

bool holdsBank(int file, std::size_t& length) {
    struct stat status{};
    if (!reported(fstat(file, &status) == 0, "fstat")) return false;
    length = static_cast<std::size_t>(status.st_size);
    // A shorter file is refused before it is mapped, since reading a Block from it would run past
    // its end.
    return length >= sizeof(Block);
}

// Has no destructor: whoever holds one must unmap and close it, or pass it on with use(). A null
// block means that nothing is held.
struct Mapping {
    Block* block = nullptr;
    std::size_t length = 0;
    int file = -1;
};

// Doesn't release what was current, so the callers first end the former mapping.
void use(const Mapping& mapping) {
    bank().block = mapping.block;
    bank().mappedLength = mapping.length;
    bank().file = mapping.file;
}

/// The bank in a file, without a block after a message.
Mapping openBank(const char* path) {
    Mapping mapping{.file = open(path, O_RDWR | O_CLOEXEC)};
    if (!reported(mapping.file >= 0, "open")) return {};
    const bool longEnough = holdsBank(mapping.file, mapping.length);
    if (longEnough) mapping.block = mapFile(mapping.file, mapping.length);
    if (mapping.block != nullptr && isSound(*mapping.block, mapping.length)) return mapping;
    // A failed mmap has already printed its own message, so this one is for files that are too
    // short or unsound.
    if (!longEnough || mapping.block != nullptr) say(0, stderr, "BNK: %s holds no bank\n", path);
    if (mapping.block != nullptr) munmap(mapping.block, mapping.length);
    close(mapping.file);
    return {};
}

/// Nothing but zeros: there is nothing to lose, as in a file that mkstemp has just made.
bool isBlank(const char* path) {
    std::ifstream file(path, std::ios::binary);
    // An empty file counts as blank, because all_of is true for an empty range.
    return file && std::all_of(std::istreambuf_iterator<char>(file), {},
                               [](char byte) { return byte == 0; });
}

/// Makes way for a new bank; anything else at the path stays. Processes that use the old bank keep
/// it.
bool removeOldBank(const char* path) {
    std::error_code ignored;
    // symlink_status doesn't follow links, so a link is refused whatever it points to.
    if (!std::filesystem::is_regular_file(std::filesystem::symlink_status(path, ignored))) {
        say(0, stderr, "BNK: %s holds no bank\n", path);
        return false;
    }
    if (!isBlank(path)) {
        // Opened just to prove that the file holds a bank; the mapping isn't needed for removing
        // it.
        const Mapping old = openBank(path);
        if (old.block == nullptr) return false;
        munmap(old.block, old.length);
        close(old.file);
    }
    // Only the name goes. The old inode lives on as long as a process has it mapped, whereas
    // truncating it would take the pages away from under that process.
    return reported(unlink(path) == 0, "unlink");
}

/// Makes an empty bank in a new file the current one, beside the private one.
bool createFile(const char* path, int dataSize) {
    // O_EXCL turns an existing path into EEXIST, so an old file is never written over in place.
    const auto create = [&] { return open(path, O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, 0666); };
    int file = create();
    if (file < 0 && errno == EEXIST) {
        if (!removeOldBank(path)) return false;
        file = create();
    }
    if (!reported(file >= 0, "open")) return false;
    const std::size_t length = blockSize(dataSize);
    Block* block = reported(writeZeros(file, length), "write") ? mapFile(file, length) : nullptr;
    // Without a mapping the new file is useless, so it is removed again and the current bank stays
    // as it was.
    if (block == nullptr) {
        close(file);
        unlink(path);
        return false;
    }
    clear(*block, dataSize);
    use({block, length, file});
    bank().createdFile = path;
    // A forked child inherits createdFile, but its process number differs, which keeps it from
    // deleting its parent's file.
    bank().creator = getpid();
    return true;
}

/// Copies a shared bank into memory of the process and leaves the file.
bool takeOutOfFile() {
    // The copy comes first, so that the shared bank is still in use if there is no memory for it.
    PrivateBlock copy = newPrivateBlock(bank().mappedLength);
    if (copy == nullptr) return false;
    std::memcpy(copy.get(), bank().block, bank().mappedLength);
    // BnkShmClose resets the connections, which must outlast the move.
    const auto connections = bank().connections;
    if (BnkShmClose() != succeeded) return false;
    bank().connections = connections;
    useOwn(std::move(copy));
    return true;
}

void moveOwnInto(Block& shared) {
    const Block& own = *bank().own;
    // The copy overwrites the header, including the size of the new file's data, so that size is
    // saved and put back. The caller has checked that the used data fits.
    const int dataSize = shared.dataSize;
    std::memcpy(&shared, &own, sizeof(Block) + own.dataUsed);
    shared.dataSize = dataSize;
    bank().own = nullptr;
}

/// Whether another process has put its own bank where this one created its file.
bool isReplaced(const Bank& current) {
    struct stat ours{}, found{};
    // Compares the open descriptor with what the path names now, by inode and device. If either
    // can't be examined, the answer is false.
    return fstat(current.file, &ours) == 0 && lstat(current.createdFile.c_str(), &found) == 0 &&
           (ours.st_ino != found.st_ino || ours.st_dev != found.st_dev);
}

}  // namespace

int BnkShmCreate(int bufsize, const char* path) {
    if (bufsize < 0) return failed;
    // Comes before the new file is made, so that the same path can be used again. If a later step
    // fails, the data live on in private memory.
    if (bank().mappedLength > 0 && !takeOutOfFile()) return failed;
    if (!createFile(path, bufsize)) return failed;
    if (bank().own == nullptr) return succeeded;
    if (bufsize >= bank().own->dataUsed) {
        moveOwnInto(*bank().block);
        return succeeded;
    }
    say(0, stderr, "BNK: too small buffer_size (%d)\n", bufsize);
    // The new file is dropped and the private bank becomes current again. Closing clears both the
    // connections and the block pointer, so both are restored.
    const auto connections = bank().connections;
    BnkShmClose();
    bank().connections = connections;
    bank().block = bank().own.get();
    return failed;
}

int BnkShmOpen(const char* path) {
    // The former bank ends even if the new one can't be opened; after a failure there is no bank.
    endFormerBank();
    const Mapping mapping = openBank(path);
    if (mapping.block == nullptr) return failed;
    use(mapping);
    return succeeded;
}

int BnkShmClose() {
    Bank& current = bank();
    // Must be found out before the descriptor is closed, as isReplaced compares through it.
    const bool isOurs = current.creator == getpid() && !isReplaced(current);
    if (current.mappedLength > 0) {
        if (!reported(munmap(current.block, current.mappedLength) == 0, "munmap")) return failed;
        current.block = nullptr;
        current.mappedLength = 0;
        current.connections.fill(noConnection);
    }
    if (current.file >= 0) {
        if (!reported(close(current.file) == 0, "close")) return failed;
        current.file = -1;
    }
    if (!current.createdFile.empty()) {
        if (isOurs && !reported(unlink(current.createdFile.c_str()) == 0, "unlink")) return failed;
        current.createdFile.clear();
    }
    return succeeded;
}
