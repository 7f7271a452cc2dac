/*
 * Keeps remapping entries in one flat list, which add fills and find and lookupRemapping read by
 * ASIC and channel number.
 */
#include "remaptable.h"

using jvdwkzsfflib::RemapEntry, jvdwkzsfflib::RemapTable;

namespace {
constexpr int lowestAsic = -128, highestAsic = 4095, channels = 64;

/// Past every list for numbers that no read-out can hold.
std::size_t placeOf(int asicId, int readoutId) {
    const bool isPossible =
        asicId >= lowestAsic && asicId <= highestAsic && readoutId >= 0 && readoutId < channels;
    // ASIC 5, channel 2 is at (5 + 128) * 64 + 2 = 8514. -1 becomes the largest size_t, which
    // find's size test turns away.
    return isPossible ? (asicId - lowestAsic) * channels + readoutId : -1;
}
}  // namespace

void RemapTable::add(int asicId, int readoutId, const RemapEntry& entry) {
    const std::size_t place = placeOf(asicId, readoutId);
    // Leaves out impossible numbers, whose place + 1 would wrap to 0.
    if (place == placeOf(0, -1)) return;
    // Places skipped over stay empty optionals, which find answers with null.
    if (place >= entries_.size()) entries_.resize(place + 1);
    if (!entries_[place]) entries_[place] = entry;
}

const RemapEntry* RemapTable::find(int asicId, int readoutId) const {
    const std::size_t place = placeOf(asicId, readoutId);
    return place < entries_.size() && entries_[place] ? &*entries_[place] : nullptr;
}

bool jvdwkzsfflib::lookupRemapping(const RemapTable& table, int asicId, int readoutId,
                                   int& asicIdRmap, int& readoutIdRmap, int& layer) {
    const RemapEntry* entry = table.find(asicId, readoutId);
    if (!entry) {
        readoutIdRmap = layer = -999;
        return false;
    }
    asicIdRmap = entry->asicIdRmap;
    readoutIdRmap = entry->readoutIdRmap;
    layer = entry->layer;
    return true;
}
