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
    void add(int asicId, int readoutId, const RemapEntry& entry);
    /// Null for a channel that the table lacks.
    const RemapEntry* find(int asicId, int readoutId) const;

private:
    std::vector<std::optional<RemapEntry>> entries_;
};

/// False for a channel that the table lacks: then readoutIdRmap and layer become -999, and
/// asicIdRmap stays as it is.
bool lookupRemapping(const RemapTable& table, int asicId, int readoutId, int& asicIdRmap,
                     int& readoutIdRmap, int& layer);

}  // namespace jvdwkzsfflib
