#pragma once

#include <array>

#include "eventimages.h"

namespace quicklook {

/// Where each pixel's box stands in a window of six by six.
struct BoxPlace {
    float x, y;
};
/// The boxes' places by pixel; pixels that aren't in use have 0, 0.
const std::array<BoxPlace, pixels>& boxPlaces();
void drawBoxes();

/// A page with the counts of each pixel by grade, and of all.
void drawCounts(const std::array<GradeCounts, pixels>& counts);

}  // namespace quicklook
