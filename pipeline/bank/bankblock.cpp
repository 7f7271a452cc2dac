/*
 * Keeps keys findable by name while records stay in the order of definition: a separate index of
 * record numbers is kept sorted, and lookups halve it. A record's number thus stays valid however
 * many keys follow.
 */
#include "bankblock.h"

#include <algorithm>

int brekton::placeOf(const Block& block, const char* name) {
    const auto before = [&](int record, const char* wanted) {
        return compareNames(block.records[record].name, wanted) < 0;
    };
    const std::int32_t* end = block.index + block.keys;
    return static_cast<int>(std::lower_bound(block.index, end, name, before) - block.index);
}

int brekton::findKey(const Block& block, const char* name) {
    const int place = placeOf(block, name);
    if (place == block.keys) return -1;
    const int record = block.index[place];
    // The place is only that of the first name not before the wanted one: with keys a and c, a
    // search for b ends at c and must give -1.
    return compareNames(block.records[record].name, name) == 0 ? record : -1;
}

brekton::KeyRecord& brekton::addKey(Block& block, int place, const char* name, int size) {
    // Copies from the end because the ranges overlap: index 1 0 with place 1 becomes 1 2 0. Needs
    // keys below maxKeys.
    std::copy_backward(block.index + place, block.index + block.keys, block.index + block.keys + 1);
    block.index[place] = block.keys;
    KeyRecord& key = block.records[block.keys];
    key = {};
    std::copy_n(name, strnlen(name, maxName), key.name);
    key.definedSize = size;
    // dataUsed isn't raised here; reserving the slot is left to the caller.
    key.offset = block.dataUsed;
    key.connection = noConnection;
    ++block.keys;
    return key;
}

bool brekton::isSound(const Block& block, std::size_t length) {
    const auto within = [](std::int64_t value, std::int64_t limit) {
        return value >= 0 && value <= limit;
    };
    if (block.capacity != maxKeys || !within(block.keys, maxKeys) || block.dataSize < 0 ||
        !within(block.dataUsed, block.dataSize) || length < blockSize(block.dataSize))
        return false;
    // The count was checked first, as both loops take it for their end.
    const bool indexFits = std::all_of(block.index, block.index + block.keys,
                                       [&](int record) { return within(record, block.keys - 1); });
    return indexFits &&
           std::all_of(block.records, block.records + block.keys, [&](const auto& key) {
               return key.definedSize > 0 && within(key.usedSize, key.definedSize) &&
                      within(key.offset, std::int64_t{block.dataUsed} - key.definedSize);
           });
}
