/// Rows of response matrices, which store only the channels that a photon can reach.
#pragma once

#include <vector>

namespace pranzel {

/// A group of neighbouring channels; the first one counts from 0.
struct ChannelGroup {
    int first, channels;
};

/// Whether the groups rise, don't overlap and lie within so many channels.
bool areSound(const std::vector<ChannelGroup>& groups, int channels);

/// The channels from the first to the last above 0, with what was stored for them.
struct ReachedChannels {
    int first = 0;
    std::vector<float> values;
};
/// The values are those of all groups, one after another.
ReachedChannels reachedChannels(const std::vector<ChannelGroup>& groups,
                                const std::vector<float>& values);

}  // namespace pranzel
