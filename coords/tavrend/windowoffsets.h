#pragma once

#include <vector>

namespace tavrend {

/// Where a detector's window begins along one axis: the same for all events, or by the value of one
/// of their properties.
struct WindowOffsets {
    int property = -1;  ///< its number; -1 when there is one offset for all
    int firstValue = 0;
    std::vector<long long> offsets{0};

    /// False for a value that has no offset.
    bool find(const std::vector<int>& properties, long long& offset) const {
        const long long place =
            property < 0 ? 0 : static_cast<long long>(properties[property]) - firstValue;
        if (place < 0 || place >= std::ssize(offsets)) return false;
        offset = offsets[place];
        return true;
    }
};

}  // namespace tavrend
