/*
 * Turns intensities into whole levels and packs three of them into one number. For a histogram,
 * equaliseHistogram makes the boundaries once and locateLevel searches them for each intensity;
 * the linear and logarithmic scales work from two cuts directly, and relativeLevels from the
 * fractions of all three colours. Fractions of a level are cut off, not rounded.
 */
#include "levels.h"

#include <algorithm>
#include <cmath>

namespace vaskreb {
namespace {

// Limits before the conversion, since a double beyond the range of int has no defined result
// there.
int limitLevel(double level, int highestLevel) {
    return static_cast<int>(std::clamp(level, 0., static_cast<double>(highestLevel)));
}

}  // namespace

std::vector<double> equaliseHistogram(std::span<const int> pixels, double highest,
                                      int highestLevel) {
    std::vector<int> positive;
    std::ranges::copy_if(pixels, std::back_inserter(positive), [](int value) { return value > 0; });
    std::ranges::sort(positive);
    std::vector<double> boundaries(highestLevel + 1, 0.);
    // The maximum avoids a division by 0 when 0 is the only level. Rounding up makes leastCount at
    // least 1 whenever there are positive pixels, so that leastCount - 1 is a valid index.
    const double share = static_cast<double>(positive.size()) / std::max(highestLevel, 1);
    const auto leastCount = static_cast<std::ptrdiff_t>(std::ceil(share));
    auto next = positive.begin();
    for (int level = 1; level < highestLevel && !positive.empty(); ++level) {
        // A level takes all pixels of an intensity, so that the next ones may get fewer.
        if (positive.end() - next < leastCount) {
            // Less than a full share is left, so this level takes it all, and the following ones
            // repeat the same boundary.
            boundaries[level] = highest;
            next = positive.end();
        } else {
            boundaries[level] = next[leastCount - 1];
            next = std::upper_bound(next, positive.end(), next[leastCount - 1]);
        }
    }
    boundaries[highestLevel] = highest;
    return boundaries;
}

int locateLevel(std::span<const double> boundaries, double intensity) {
    // An intensity equal to a boundary still belongs to that level. The boundaries must ascend;
    // above the last one the result is their number, one more than the highest level.
    return static_cast<int>(std::ranges::lower_bound(boundaries, intensity) - boundaries.begin());
}

int linearLevel(double intensity, const Cuts& cuts, int highestLevel) {
    if (cuts.max <= cuts.min) return 0;
    return limitLevel((intensity - cuts.min) * highestLevel / (cuts.max - cuts.min), highestLevel);
}

int logarithmicLevel(double intensity, const Cuts& cuts, int highestLevel) {
    const double range = cuts.max - cuts.min, excess = intensity - cuts.min;
    // Keeps both logarithms above 0. For 20 between 10 and 110 they are 1 and 2, which gives half
    // of 31, so level 15.
    if (range <= 1 || excess <= 1) return 0;
    // The quotient first: at the upper cut it is exactly 1.
    return limitLevel(std::log10(excess) / std::log10(range) * highestLevel, highestLevel);
}

double cutFraction(double intensity, const Cuts& cuts) {
    if (cuts.max <= cuts.min) return 0;
    return std::max(0., (intensity - cuts.min) / (cuts.max - cuts.min));
}

Levels relativeLevels(const std::array<double, 3>& fractions, int highestLevel) {
    const double largest = std::ranges::max(fractions);
    Levels levels{};
    if (largest > 0)
        std::ranges::transform(fractions, levels.begin(), [&](double fraction) {
            return static_cast<int>(fraction / largest * highestLevel);
        });
    return levels;
}

int encode(const Levels& levels, int base) {
    // In base 32 the levels 31, 31 and 0 give 31 + 32 * 31 = 1023. Levels must stay below base, or
    // they would run into the next colour.
    return levels[0] + base * (levels[1] + base * levels[2]);
}

}  // namespace vaskreb
