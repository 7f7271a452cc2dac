/// Which channel of the detector each channel of an ASIC reads.
#pragma once

#include <optional>
#include <vector>

namespace jvdwkzsfflib {

/// A channel's numbers after remapping, and its detector layer.
struct RemapEntry {
    int asicIdRmap, readoutIdRmap, layer;
};

/// By the numbers of an ASIC and of its channel, which index a list: every signal is looked up.
class RemapTable {
public:
    /// Of several entries for a channel the first counts.
    void add(int asicId, int readoutId, const RemapEntry& entry) {
        if (!isPossible(asicId, readoutId)) return;
        const std::size_t place = placeOf(asicId, readoutId);
        if (place >= entries_.size()) entries_.resize(place + 1);
        if (!entries_[place]) entries_[place] = entry;
    }
    /// Null for a channel that the table lacks.
    const RemapEntry* find(int asicId, int readoutId) const {
        if (!isPossible(asicId, readoutId)) return nullptr;
        const std::size_t place = placeOf(asicId, readoutId);
        return place < entries_.size() && entries_[place] ? &*entries_[place] : nullptr;
    }

private:
    static constexpr int lowestAsic = -128, highestAsic = 4095, channels = 64;

    /// False for numbers that no read-out can hold.
    static bool isPossible(int asicId, int readoutId) {
        return asicId >= lowestAsic && asicId <= highestAsic && readoutId >= 0 &&
               readoutId < channels;
    }
    static std::size_t placeOf(int asicId, int readoutId) {
        return static_cast<std::size_t>(asicId - lowestAsic) * channels + readoutId;
    }

    std::vector<std::optional<RemapEntry>> entries_;
};

/// False for a channel that the table lacks: then readoutIdRmap and layer become -999, and
/// asicIdRmap stays as it is.
inline bool lookupRemapping(const RemapTable& table, int asicId, int readoutId, int& asicIdRmap,
                            int& readoutIdRmap, int& layer) {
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

}  // namespace jvdwkzsfflib
