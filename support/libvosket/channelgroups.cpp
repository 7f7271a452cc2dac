/*
 * Packs one value per channel into groups and unpacks them again. A row stores the values of its
 * groups end to end in matrix, so a group's place there follows from the lengths before it, while
 * fChan counts from firstChannel.
 */
#include "channelgroups.h"

#include <algorithm>

namespace vosket {

bool groupChannels(const double* values, int count, double threshold, long long firstChannel,
                   RMFMatrixRowVars& row) {
    constexpr int none = -1;
    row.nGrp = row.nElements = 0;
    // Runs one step past the last channel to close a group that reaches the end; the test for
    // count comes first, so values[count] is never read.
    for (int channel = 0, start = none; channel <= count; ++channel) {
        // A value equal to the threshold continues a group but doesn't begin one: 1, 2, 1, 0 with
        // threshold 1 gives a single group of the two middle channels.
        const bool ends = channel == count || values[channel] < threshold;
        if (start != none && ends) {
            if (row.nGrp == MAX_NGRP) return false;
            row.fChan[row.nGrp] = static_cast<int>(start + firstChannel);
            row.nChan[row.nGrp++] = channel - start;
            std::copy(values + start, values + channel, row.matrix.begin() + row.nElements);
            row.nElements += channel - start;
            start = none;
        } else if (start == none && !ends && values[channel] > threshold) {
            start = channel;
        }
    }
    return true;
}

bool spreadGroups(const RMFMatrixRowVars& row, long long firstChannel, double* values, long count) {
    std::fill(values, values + count, 0.0);
    if (row.nGrp > std::min(row.fChanLength, row.nChanLength)) return false;
    long long used = 0;
    for (long long group = 0; group < row.nGrp; ++group) {
        const long long length = row.nChan[group];
        // An empty group uses no cells, and its first channel isn't looked at.
        if (length <= 0) continue;
        const long long first = row.fChan[group] - firstChannel;
        if (first < 0 || first + length > count || used + length > row.nElements) return false;
        std::copy_n(row.matrix.begin() + used, length, values + first);
        used += length;
    }
    return true;
}

}  // namespace vosket
