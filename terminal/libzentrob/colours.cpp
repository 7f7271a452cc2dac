/*
 * Maps pixel values to colour indices and fits a number of levels to a device's colours.
 * Colouring::colourOf uses placeIn when colours go by levels; otherwise it scales the value's
 * share of the range.
 */
#include "colours.h"

#include <algorithm>
#include <cmath>

#include "libjyv/jyv.h"

namespace zentrob {

int placeIn(std::span<const float> table, float x) {
    if (table.empty()) return 0;
    const bool isRising = table.back() >= table.front();
    // low and high enclose the answer; neither end is looked up. For 25 in {10, 20, 30} they go
    // from 0 and 4 to 2 and 4, then 2 and 3: the place is 2. A value equal to an entry has passed
    // it only in a falling table.
    std::size_t low = 0, high = table.size() + 1;
    while (high - low > 1) {
        const std::size_t middle = (low + high) / 2;
        (isRising == (x > table[middle - 1]) ? low : high) = middle;
    }
    return static_cast<int>(low);
}

int Colouring::colourOf(float value) const {
    const bool isNull = isrnull_(&value);
    if (isNull) return transfer == byLevels ? null : first;
    // lowest may be above highest, which reverses the colours, but std::clamp needs its bounds in
    // order.
    const float inside = std::clamp(value, std::min(lowest, highest), std::max(lowest, highest));
    if (transfer == byLevels) return std::min(first + placeIn(levels, inside), last);
    // Equal limits would make the share a division by zero.
    if (lowest == highest) return first;
    const float share = std::abs((inside - lowest) / (highest - lowest));
    const float range = static_cast<float>(last - first);
    const auto colour = [&](float place) { return first + static_cast<int>(std::lround(place)); };
    // The logarithm's argument runs from 1 to 65001.
    constexpr float steepness = 65000, largestLogarithm = 11.082158F;
    switch (transfer) {
        case linear:
            return colour(range * share);
        case logarithmic:
            return colour(range * std::log1p(steepness * share) / largestLogarithm);
        case squareRoot:
            return colour(range * std::sqrt(share));
        default:
            return first;
    }
}

LevelChoice chooseLevels(int colourCount, int wantedLevels) {
    const int wanted = wantedLevels + 1;
    // n levels part the values into n + 1 colours, counted from firstImageColour: 3 levels need 20
    // colours.
    if (colourCount > wanted + firstImageColour - 1) return {Supply::enough, wantedLevels};
    if (colourCount <= 2 || wanted <= 2) return {Supply::tooFewForImages, 1};
    return {Supply::fewer, std::max(colourCount - firstImageColour - 1, 1)};
}

}  // namespace zentrob
