#include "channel.h"

#include <cmath>

namespace trovelin {

long long findChannel(const ChannelGrid& grid, double energy, int grade) {
    constexpr int baseline = 5;
    // Only a channel within the limits surely fits a whole number.
    const double channel = std::floor((energy - grid.offset) / grid.width + 1);
    if (std::isnan(channel)) return grid.null;
    const double lowest = grade == baseline ? static_cast<double>(grid.lowest) : 0;
    if (channel < lowest) return grid.null;
    if (channel > static_cast<double>(grid.highest))
        return grade == baseline ? grid.null : grid.highest;
    return static_cast<long long>(channel);
}

}  // namespace trovelin
