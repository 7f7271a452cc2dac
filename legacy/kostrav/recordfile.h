/// A file of records between the system and the callers' buffers.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace kostrav {

enum Status {
    ok = 0,
    badRecordLength = 1,
    endOfFixed = 1,
    badLengths = 2,
    badUnit = 3,
    openFailed = 5,
    badBlockSize = 6,
    badFormat = 7,
    writeError = 9,
    endOfVariable = 10,
    noFreeUnit = 11,
    notOpen = 12,
};

enum class Access { read, write, both };

}  // namespace kostrav

/// Blocks pass through the buffer whole. What a record or block begins with is its length, as 16
/// bits in the machine's order and two zero bytes.
struct UnitControlBlock {
    std::string name;
    int descriptor = -1;  ///< of a tape too, which has no file
    kostrav::Access access{};
    char format = 'F';
    int recordLength = 0, blockSize = 0;
    std::vector<char> block;
    int current = 0, end = 0;  ///< in the block; what lies between them is still to be read
    bool isPending = false;    ///< what lies before current is still to be written
    int (*readBlock)(UnitControlBlock*) = nullptr;
    int (*writeBlock)(UnitControlBlock*) = nullptr;

    UnitControlBlock() = default;
    ~UnitControlBlock();
    UnitControlBlock(const UnitControlBlock&) = delete;
    UnitControlBlock& operator=(const UnitControlBlock&) = delete;

    /// Chooses the routines for a format such as "FB".
    int setFormat(std::string_view text, int size, int length);
    /// The span is good until the next call.
    int next(std::span<const char>& record);
    /// The length counts for V and U.
    int add(const char* record, int length);
    int flush();
    int rewind();
    int close();
};
