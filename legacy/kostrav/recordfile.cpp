/*
 * Moves records between callers and a file through the one block buffer of a UnitControlBlock.
 * setFormat checks the sizes and picks the block functions, for which descriptor and access must
 * already be set. next refills the block when it is used up and hands out a view into it; add
 * gathers records there, or writes them directly where a record is a block of its own. While
 * reading, current and end bound the unread part; while writing, current is the filled length and
 * isPending tells that flush has work to do.
 */
#include "recordfile.h"

#include <fcntl.h>
#include <unistd.h>

#include <cctype>
#include <cerrno>
#include <cstdint>
#include <cstring>

#include "kostrav.h"

using namespace kostrav;

namespace {

// Small enough for any block or record length to fit the signed 16-bit field of a prefix.
constexpr int largestBlock = 32760;
/// What blocks and records of variable length begin with.
constexpr int prefix = 4;

/// As many bytes as there are, up to size; -1 after an error.
int readBytes(int descriptor, char* bytes, int size) {
    int done = 0;
    // One read may give fewer bytes than asked for, so it is repeated until size is reached or the
    // file ends.
    while (done < size) {
        const ssize_t count = ::read(descriptor, bytes + done, size - done);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return -1;
        if (count == 0) break;
        done += static_cast<int>(count);
    }
    return done;
}

int writeBytes(int descriptor, const char* bytes, int size) {
    int done = 0;
    while (done < size) {
        const ssize_t count = ::write(descriptor, bytes + done, size - done);
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) {
            // So that another attempt can write it all.
            ::lseek(descriptor, -done, SEEK_CUR);
            return writeError;
        }
        done += static_cast<int>(count);
    }
    return ok;
}

// Takes the first two bytes of a prefix in the machine's own byte order; memcpy allows any
// alignment. The result can be negative, so callers have to check it.
int lengthAt(const char* bytes) {
    std::int16_t length = 0;
    std::memcpy(&length, bytes, sizeof length);
    return length;
}

void putLength(char* bytes, int length) {
    const std::int16_t fields[] = {static_cast<std::int16_t>(length), 0};
    std::memcpy(bytes, fields, sizeof fields);
}

// Returns ok so that block functions can end with it.
int setBlock(UnitControlBlock* unit, int from, int end) {
    unit->current = from;
    unit->end = end;
    return ok;
}

/// After an error the next read starts with a new block.
int failBlock(UnitControlBlock* unit, int status) {
    setBlock(unit, 0, 0);
    return status;
}

bool isVariable(const UnitControlBlock* unit) { return unit->format == 'V'; }

}  // namespace

int read_fbdisk(UnitControlBlock* unit) {
    const int count = readBytes(unit->descriptor, unit->block.data(), unit->blockSize);
    if (count == 0) return failBlock(unit, endOfFixed);
    // A short last block is accepted if it holds whole records: with records of 80 bytes, 240
    // remaining bytes are three. This also lets nextFixed meet end exactly.
    if (count < 0 || count % unit->recordLength != 0) return failBlock(unit, badLengths);
    return setBlock(unit, 0, count);
}

int read_udisk(UnitControlBlock* unit) {
    // A single read, without a loop: what it delivers is one record, and joining several would
    // lose the boundaries.
    const ssize_t count = ::read(unit->descriptor, unit->block.data(), unit->blockSize);
    if (count <= 0) return failBlock(unit, count == 0 ? endOfFixed : badLengths);
    return setBlock(unit, 0, static_cast<int>(count));
}

int read_vbdisk(UnitControlBlock* unit) {
    const int begun = readBytes(unit->descriptor, unit->block.data(), prefix);
    if (begun == 0) return failBlock(unit, endOfVariable);
    if (begun < prefix) return failBlock(unit, begun < 0 ? badLengths : badRecordLength);
    const int length = lengthAt(unit->block.data());
    // The length counts its own prefix. A block of 100 has 96 more bytes to read and its records
    // lie from 4 to 100; a length of 4 is an empty block.
    if (length < prefix || length > unit->blockSize) return failBlock(unit, badLengths);
    const int rest = readBytes(unit->descriptor, &unit->block[0] + prefix, length - prefix);
    if (rest != length - prefix) return failBlock(unit, rest > 1 ? badLengths : badRecordLength);
    return setBlock(unit, prefix, length);
}

int write_fbudisk(UnitControlBlock* unit) {
    return writeBytes(unit->descriptor, unit->block.data(), unit->current);
}

int write_vbdisk(UnitControlBlock* unit) {
    // The block's length is known only now, so write_vrec keeps these four bytes free.
    putLength(unit->block.data(), unit->current);
    return writeBytes(unit->descriptor, unit->block.data(), unit->current);
}

namespace {

int nextFixed(UnitControlBlock* unit, std::span<const char>& record) {
    if (unit->current == unit->end)
        if (const int status = unit->readBlock(unit)) return status;
    // For formats other than F the whole block is the record. The view points into the buffer and
    // holds only until the next block is read or written.
    const int length = unit->format == 'F' ? unit->recordLength : unit->end;
    record = {&unit->block[unit->current], static_cast<std::size_t>(length)};
    unit->current += length;
    return ok;
}

int nextVariable(UnitControlBlock* unit, std::span<const char>& record) {
    // A block without records has only its own length.
    while (unit->current == unit->end)
        if (const int status = unit->readBlock(unit)) return status;
    const int room = unit->end - unit->current;
    // A remainder too short for a prefix counts as length 0, so it is refused without reading
    // behind the block's end.
    const int length = room < prefix ? 0 : lengthAt(&unit->block[unit->current]);
    if (length < prefix || length > room) return failBlock(unit, badLengths);
    record = {unit->block.data() + unit->current + prefix,
              static_cast<std::size_t>(length - prefix)};
    unit->current += length;
    return ok;
}

int copyRecord(int status, std::span<const char> record, char* to, int* length) {
    if (status != ok) return status;
    *length = static_cast<int>(record.size());
    // The caller's buffer must have room for the whole record; its size isn't known here.
    if (to) std::memcpy(to, record.data(), record.size());
    return ok;
}

}  // namespace

int read_frec(UnitControlBlock* unit, char* record, int* length) {
    std::span<const char> found;
    const int status = nextFixed(unit, found);
    return copyRecord(status, found, record, length);
}

int read_vrec(UnitControlBlock* unit, char* record, int* length) {
    std::span<const char> found;
    const int status = nextVariable(unit, found);
    return copyRecord(status, found, record, length);
}

int write_frec(UnitControlBlock* unit, const char* record) {
    // A full block is written when the next record arrives, so the last one waits for flush.
    // Equality is enough because setFormat demands that blockSize be a multiple of recordLength.
    if (unit->current == unit->blockSize)
        if (const int status = unit->flush()) return status;
    std::memcpy(&unit->block[unit->current], record, unit->recordLength);
    unit->current += unit->recordLength;
    unit->isPending = true;
    return ok;
}

int write_vrec(UnitControlBlock* unit, const char* record, int length) {
    // The block and the record each need a prefix, so a block of 100 takes a record of at most 92
    // bytes.
    if (length < 0 || length > unit->blockSize - 2 * prefix) return badRecordLength;
    if (unit->current + prefix + length > unit->blockSize)
        if (const int status = unit->flush()) return status;
    // An empty block, also one just flushed, begins behind the space for its own length.
    if (!unit->isPending) unit->current = prefix;
    char* const place = unit->block.data() + unit->current;
    putLength(place, length + prefix);
    std::memcpy(place + prefix, record, length);
    unit->current += length + prefix;
    unit->isPending = true;
    return ok;
}

// Closes the file without writing pending records; close has to be called first to keep them.
UnitControlBlock::~UnitControlBlock() {
    if (descriptor >= 0) ::close(descriptor);
}

int UnitControlBlock::setFormat(std::string_view text, int size, int length) {
    if (size < 1 || size > largestBlock) return badBlockSize;
    if (text.empty() || !std::isalpha(static_cast<unsigned char>(text[0]))) return badFormat;
    // "FB" is blocked, while "F" and "F " aren't.
    const bool isBlocked = text.size() > 1 && text[1] != ' ';
    format = static_cast<char>(std::toupper(static_cast<unsigned char>(text[0])));
    blockSize = size;
    // Otherwise the given record length is ignored and a record is as long as the block, which
    // makes add bypass the buffer for F.
    recordLength = format == 'V' || (format == 'F' && isBlocked) ? length : size;
    if (format == 'F' && (recordLength < 1 || size % recordLength != 0)) return badBlockSize;
    if (format == 'V' && size < prefix) return badBlockSize;
    block.resize(size);
    // Without an open file the sizes are still checked and set, but no block functions are chosen.
    if (descriptor < 0) return ok;
    if (access != Access::write)
        readBlock = format == 'F' ? read_fbdisk : format == 'V' ? read_vbdisk : read_udisk;
    if (access != Access::read) writeBlock = format == 'V' ? write_vbdisk : write_fbudisk;
    return ok;
}

int UnitControlBlock::next(std::span<const char>& record) {
    if (!readBlock) return notOpen;
    // Pending records must reach the file before the read moves its position. With none pending,
    // flush leaves the unread part of the block alone.
    if (const int status = flush()) return status;
    return isVariable(this) ? nextVariable(this, record) : nextFixed(this, record);
}

int UnitControlBlock::add(const char* record, int length) {
    if (!writeBlock) return notOpen;
    // What was read ahead of a write is left: the record comes behind its block.
    if (!isPending) setBlock(this, 0, 0);
    if (isVariable(this)) return write_vrec(this, record, length);
    if (format == 'F' && recordLength < blockSize) return write_frec(this, record);
    // An unblocked F record is written at full block size whatever length says, so the caller must
    // supply that many bytes.
    const int size = format == 'F' ? blockSize : length;
    return size < 0 ? badRecordLength : writeBytes(descriptor, record, size);
}

int UnitControlBlock::flush() {
    if (!isPending) return ok;
    // After a failure the block stays pending and keeps its contents, so flush can be tried again.
    if (const int status = writeBlock(this)) return status;
    isPending = false;
    return setBlock(this, 0, 0);
}

int UnitControlBlock::rewind() {
    if (descriptor < 0) return notOpen;
    if (const int status = flush()) return status;
    // Drops what was read ahead, or the next record would still come from the old position.
    setBlock(this, 0, 0);
    return ::lseek(descriptor, 0, SEEK_SET) < 0 ? badLengths : ok;
}

int UnitControlBlock::close() {
    // If the last block can't be written, the file stays open and its records stay pending.
    if (const int status = flush()) return status;
    if (descriptor < 0) return ok;
    // The system has given the number back even when this fails.
    const int result = ::close(descriptor);
    descriptor = -1;
    return result;
}
