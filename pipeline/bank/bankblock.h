/// How a bank lies in memory and in the file that processes share.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace brekton {

constexpr int maxKeys = 5000;
constexpr std::size_t maxName = 32;
constexpr int noConnection = -1;

enum KeyFlag : std::int32_t {
    family = 1,   ///< shares its slot with an alias
    exported = 2  ///< is mirrored to a server
};

struct KeyRecord {
    char name[maxName];  ///< without an end mark when it fills the room
    std::int32_t definedSize;
    std::int32_t usedSize;  ///< of the last put
    std::int32_t offset;    ///< of the slot, in the data
    std::int32_t flags;
    std::int32_t connection;
    std::int32_t padding;
    double puts, gets;

    /// A value's size as a reader sees it: a put through one name of a family doesn't tell the
    /// others how much it wrote.
    int valueSize() const { return (flags & family) != 0 ? definedSize : usedSize; }
    int nameLength() const { return static_cast<int>(strnlen(name, maxName)); }
};

/// The tables, with the data right behind them.
struct Block {
    std::int32_t capacity;  ///< always maxKeys
    std::int32_t keys;
    std::int32_t dataSize;  ///< as the creator asked for it
    std::int32_t dataUsed;
    std::int32_t index[maxKeys];  ///< the records' numbers in the order of their names
    KeyRecord records[maxKeys];   ///< in the order of definition

    char* slot(const KeyRecord& key) {
        return reinterpret_cast<char*>(this) + sizeof(Block) + key.offset;
    }
};
static_assert(sizeof(KeyRecord) == 72 && sizeof(Block) == 380016,
              "processes of other versions read the same file");

constexpr std::int64_t slotSize(std::int64_t size) { return (size + 15) / 16 * 16; }
constexpr std::size_t blockSize(int dataSize) {
    return sizeof(Block) + static_cast<std::size_t>(slotSize(dataSize));
}

inline void clear(Block& block, int dataSize) {
    block.capacity = maxKeys;
    block.keys = 0;
    block.dataSize = dataSize;
    block.dataUsed = 0;
}

inline int compareNames(const char* a, const char* b) { return std::strncmp(a, b, maxName); }

/// The place in the index of the first name that isn't before this one.
int placeOf(const Block& block, const char* name);
/// The record's number, or -1.
int findKey(const Block& block, const char* name);
/// Adds a key at its place in the index, without room for a value, and returns its record.
KeyRecord& addKey(Block& block, int place, const char* name, int size);

/// Whether a file of this length holds a bank whose keys all lie within it.
bool isSound(const Block& block, std::size_t length);

}  // namespace brekton
