#pragma once

namespace trovelin {

/// How energies become channels.
struct ChannelGrid {
    double width, offset;  ///< eV; channel 1 starts at the offset
    long long null, lowest, highest;
};

/// The channel of an energy, which may be NaN, for an event of that grade. Baseline events may have
/// negative channels.
long long findChannel(const ChannelGrid& grid, double energy, int grade);

}  // namespace trovelin
