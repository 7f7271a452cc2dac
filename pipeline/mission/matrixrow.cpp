/*
 * Checks the channel groups of a matrix row and joins them into one run of values without the
 * empty ends.
 */
#include "matrixrow.h"

bool pranzel::areSound(const std::vector<ChannelGroup>& groups, int channels) {
    int next = 0;
    for (const auto& [first, count] : groups) {
        if (count < 0 || count > channels) return false;
        if (count == 0) continue;
        // Subtracting avoids the overflow that first + count could have.
        if (first < next || first > channels - count) return false;
        next = first + count;
    }
    return true;
}

pranzel::ReachedChannels pranzel::reachedChannels(const std::vector<ChannelGroup>& groups,
                                                  const std::vector<float>& values) {
    ReachedChannels reached;
    // There must be as many values as the groups have channels together.
    auto value = values.begin();
    for (const auto& [first, count] : groups)
        for (int channel = first; channel < first + count; ++channel, ++value) {
            if (!(*value > 0)) continue;
            if (reached.values.empty()) reached.first = channel;
            // Fills gaps with 0: after channel 3, channel 6 first lengthens the run to 3 values.
            reached.values.resize(channel - reached.first);
            reached.values.push_back(*value);
        }
    return reached;
}
