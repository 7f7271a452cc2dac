/*
 * Finds the channel band in descriptors and puts together the descriptor of a merged array.
 * mergedDescriptor gets the bands from findBand, which looks for the mark with find_substring, and
 * builds a new end for the last text.
 */
#include "descriptor.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <stdexcept>

namespace quenlor {
namespace {

struct Band {
    int place;  ///< of its mark in the text
    int low, high;
};

std::optional<Band> findBand(const std::string& text) {
    Band band{find_substring(text, "C["), 0, 0};
    char end = 0;
    // Three conversions and the bracket are needed: "C[0~13]" gives 0 and 13, while "C[5]" ends
    // after one.
    if (band.place < 0 ||
        std::sscanf(text.c_str() + band.place, "C[%d~%d%c", &band.low, &band.high, &end) != 3 ||
        end != ']')
        return std::nullopt;
    return band;
}

}  // namespace

int find_substring(const std::string& text, const std::string& part) {
    const std::size_t place = text.find(part);
    return place == text.npos ? -1 : static_cast<int>(place);
}

std::string mergedDescriptor(const std::vector<std::string>& descriptors, float step,
                             long elementCount) {
    // The list must not be empty.
    const auto first = findBand(descriptors.front()), last = findBand(descriptors.back());
    if (!first || !last)
        throw std::runtime_error("Could not find all C[] markers in TDDES2 keywords!");
    int low = first->low, high = last->high;
    for (const std::string& descriptor : descriptors)
        if (const auto band = findBand(descriptor)) {
            low = std::min(low, band->low);
            high = std::max(high, band->high);
        }
    char end[100];
    std::snprintf(end, sizeof end, "C[%d~%d] & T[0.0;%16.14f;%ld]", low, high, step, elementCount);
    // Everything from the last one's mark on is replaced. Bands 0~13 and 14~35, 128 elements and a
    // step of 0.00390625 give the end "C[0~35] & T[0.0;0.00390625000000;128]".
    return descriptors.back().substr(0, last->place) + end;
}

}  // namespace quenlor
