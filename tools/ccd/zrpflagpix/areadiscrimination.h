/// The areas whose events the camera selects or drops on board, one description for each segment of
/// a CCD.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pixelstatusmap.h"

namespace zrpflagpixlib {

/// One segment's areas, in ACTX and ACTY. Only those that are switched on are there.
struct AreaDiscrimination {
    std::optional<Area> inclusion;  ///< events outside it are dropped
    std::vector<Area> exclusions;
};

/// Reads count whole numbers from a list such as "(1,0,12)". What isn't a number counts as 0;
/// numbers that the text lacks repeat the last one.
std::vector<int> parseIntegerList(const std::string& text, int count);

/// ACTX of a column that is counted from 0 in its own segment, in the order in which the node reads
/// it out.
long long segmentToActX(int segment, int readNode, long long x);

/// A segment's description from header values: switches of the inclusion and the four exclusion
/// areas, then first and last column, first and last row of each area, columns and rows from 0.
/// Throws where an area is switched on but not given; switchKey is for that message.
AreaDiscrimination transformAreaDiscrimToAct(int segment, int readNode,
                                             const std::string& switchKey,
                                             const std::vector<int>& switches,
                                             const std::vector<int>& inclusion,
                                             const std::vector<int>& exclusions);

void flagAreaDiscrimination(PixelStatusMap& map, int ccd, int segment,
                            const AreaDiscrimination& areas);

}  // namespace zrpflagpixlib
