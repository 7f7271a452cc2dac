#include "descriptor.h"

#include <cstdio>
#include <stdexcept>

namespace quenlor {
namespace {

struct Band {
    int place;  ///< of its mark in the text
    int low, high;
};

Band findBand(const std::string& text) {
    Band band{find_substring(text, "C["), 0, 0};
    char end = 0;
    if (band.place < 0 ||
        std::sscanf(text.c_str() + band.place, "C[%d~%d%c", &band.low, &band.high, &end) != 3 ||
        end != ']')
        throw std::runtime_error("Could not find all C[] markers in TDDES2 keywords!");
    return band;
}

}  // namespace

int find_substring(const std::string& text, const std::string& part) {
    const std::size_t place = text.find(part);
    return place == text.npos ? -1 : static_cast<int>(place);
}

std::string mergedDescriptor(const std::string& lowest, const std::string& highest, float step,
                             long elementCount) {
    const Band first = findBand(lowest), last = findBand(highest);
    char end[100];
    std::snprintf(end, sizeof end, "C[%d~%d] & T[0.0;%16.14f;%ld]", first.low, last.high, step,
                  elementCount);
    return highest.substr(0, last.place) + end;
}

}  // namespace quenlor
