/*
 * Turns the on-board area selection of a CCD segment from header text and numbers into rectangles
 * in ACTX and ACTY, and marks pixels by them. parseIntegerList reads the lists,
 * transformAreaDiscrimToAct builds the areas that are switched on, and flagAreaDiscrimination sets
 * the status bits of the segment's pixels. Columns depend on the node that reads the segment out,
 * which segmentToActX takes into account.
 */
#include "areadiscrimination.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <sstream>

#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace zrpflagpixlib {
namespace {

constexpr int notGiven = -1;

/// values are the first and last column, the first and last row.
Area toAct(int segment, int readNode, const int* values) {
    long long firstX = segmentToActX(segment, readNode, values[0]);
    long long lastX = segmentToActX(segment, readNode, values[1]);
    // A segment read out by the other node counts its columns downwards in ACTX, so the first
    // column becomes the larger number. The swap keeps Area's lower limit first.
    if (readNode != segment) std::swap(firstX, lastX);
    // Added as long long, because toInt can return the largest int, to which 1 can't be added in
    // int.
    return {firstX, lastX, values[2] + 1LL, values[3] + 1LL};
}

int toInt(const std::string& text) {
    using Limits = std::numeric_limits<int>;
    // strtoll gives 0 for text without digits and stops at the first character that doesn't fit,
    // so "12x" is 12. Values beyond int are clamped to its limits.
    const long long value = std::strtoll(text.c_str(), nullptr, 10);
    return static_cast<int>(std::clamp<long long>(value, Limits::min(), Limits::max()));
}

// A pixel is out of area if it lies outside the inclusion area or inside any exclusion. Without an
// inclusion area only the exclusions count. Both flags can be set at once.
StatusWord flagsOf(const AreaDiscrimination& areas, int x, int y) {
    bool outside = areas.inclusion && !areas.inclusion->contains(x, y);
    bool onBorder = areas.inclusion && areas.inclusion->hasOnBorder(x, y);
    for (const Area& exclusion : areas.exclusions) {
        outside |= exclusion.contains(x, y);
        onBorder |= exclusion.hasOnBorder(x, y);
    }
    return (outside ? bitOf(ccdstatus::outOfArea) : 0) |
           (onBorder ? bitOf(ccdstatus::areaBoundary) : 0);
}

}  // namespace

std::vector<int> parseIntegerList(const std::string& text, int count) {
    const size_t first = text.find_first_not_of(" ("), last = text.find_last_not_of(" )\n");
    // For "()" the first search stops at the closing bracket and the last one at the opening
    // bracket, so last < first; without this check the length would wrap around.
    const bool empty = first == std::string::npos || last == std::string::npos || last < first;
    std::istringstream items(empty ? "" : text.substr(first, last - first + 1));
    std::vector<int> numbers;
    std::string item;
    int number = 0;
    while (static_cast<int>(numbers.size()) < count) {
        // When the items run out, number keeps its value: "(3,7)" with count 4 gives 3, 7, 7, 7,
        // and an empty text gives zeros. Items beyond count are ignored.
        if (std::getline(items, item, ',')) number = toInt(item);
        numbers.push_back(number);
    }
    return numbers;
}

long long segmentToActX(int segment, int readNode, long long x) {
    if (segment == 0) return readNode == 0 ? x + 1 : segmentWidth - x;
    return readNode == 1 ? x + segmentWidth + 1 : ccdSize - x;
}

AreaDiscrimination transformAreaDiscrimToAct(int segment, int readNode,
                                             const std::string& switchKey,
                                             const std::vector<int>& switches,
                                             const std::vector<int>& inclusion,
                                             const std::vector<int>& exclusions) {
    // Only called for areas that are switched on, so the -1 of an unused area does no harm.
    const auto area = [&](const int* values, const char* kind) {
        if (std::find(values, values + 4, notGiven) != values + 4)
            fail(switchKey + " keyword is set to on for " + kind +
                 " region, but coordinate is set to -1.");
        return toAct(segment, readNode, values);
    };
    AreaDiscrimination result;
    if (switches[0]) result.inclusion = area(inclusion.data(), "inclusion");
    // Switch 0 belongs to the inclusion area. Exclusion i has switch i + 1 and four values from 4
    // * i on, so i = 2 uses switch 3 and values 8 to 11.
    for (int i = 0; i < 4; ++i)
        if (switches[i + 1])
            result.exclusions.push_back(area(exclusions.data() + 4 * i, "exclusion"));
    return result;
}

void flagAreaDiscrimination(PixelStatusMap& map, int ccd, int segment,
                            const AreaDiscrimination& areas) {
    const int firstX = segment * segmentWidth + 1;
    // The bits are added with |=, so flags that a pixel already has stay.
    for (int x = firstX; x < firstX + segmentWidth; ++x)
        for (int y = 1; y <= ccdSize; ++y) map.at(ccd, x, y) |= flagsOf(areas, x, y);
}

}  // namespace zrpflagpixlib
