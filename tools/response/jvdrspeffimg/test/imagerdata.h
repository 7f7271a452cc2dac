#pragma once

#include <map>
#include <vector>

#include "testing/fitstable.h"

/// An observation by the imager. All axes lie alike and their middles on each other; FOC has twice
/// as many pixels in a mm.
struct ImagerMap {
    /// The good times of each off-axis bin, s.
    std::vector<std::vector<std::pair<double, double>>> goodTimes{{{0, 40}}};
    int rawSize = 8, actSize = 12;
    double pixel = 0.5;  ///< mm
    /// Declinations of the pointing in each off-axis bin, at the nominal right ascension and roll;
    /// older maps don't tell them.
    std::vector<double> declinations = {};
};
/// The exposure map: OFFAXISHIST, whose keywords can be replaced, and GTIEXPnnn.
std::vector<FitsTable> exposureMap(const ImagerMap& map);

/// The quantum efficiency of the five layers at each energy (keV), the same for all pixels.
FitsTable evenEfficiency(const std::map<double, std::vector<double>>& layers, int rawSize);
