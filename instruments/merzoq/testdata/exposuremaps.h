#pragma once

#include <string>
#include <vector>

#include "testing/fitstable.h"

/// A pixel that was exposed for a share of the time only.
struct PartialPixel {
    int x, y;  ///< DET, from 1
    double fraction;
};

/// An observation with the given shares of its time in each off-axis bin. The detector's pixels are
/// 1 mm wide; the optical axis hits it in its middle.
struct TestMap {
    std::string instrument = "ZRP";
    std::vector<double> fractions{1};
    int xsize = 4, ysize = 3;
    std::vector<std::vector<PartialPixel>> partialPixels = {};  ///< of the first bins
    std::string filter = "OPEN", gateValve = "OPEN";            ///< of the calorimeter
};

/// The tables of an exposure map, without an image: OFFAXISHIST, then GTIEXPnnn and PARTIALEXPnnn
/// of each bin.
std::vector<FitsTable> exposureMap(const TestMap& map);
