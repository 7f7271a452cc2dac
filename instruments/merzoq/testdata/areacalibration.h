#pragma once

#include <string>
#include <vector>

#include "testing/fitstable.h"

// What effective areas are made of, for a detector of the given DET pixels. Those up to the middle
// column belong to group 0, those behind it to group 1, and pixel (1, 1) to none.

using FitsTables = std::vector<FitsTable>;

/// The area at each energy (keV).
FitsTable onAxisArea(const std::vector<std::pair<double, double>>& points);
/// At E keV group 0 detects E / 10 of the photons up to 10 keV, group 1 half of that.
FitsTables quantumEfficiency(int xsize, int ysize);
/// Two constituents absorb with 0.1 and 0.2 at any energy. From TIME 0 to 1000 their column density
/// rises from 0 to 1 on group 0 and to 2 on group 1.
FitsTables contamination(int xsize, int ysize);
/// Lets through that share at any energy. HEIGHT is 50 and RADIUS 5 mm.
FitsTable filterTransmission(double share);
/// 1 - theta / 100 at 1 keV, 1 - theta / 50 at 9 keV, but for ZRP, where it is 1.
FitsTable vignetting();

/// Writes them as qe.fits, contami.fits, obf.fits (which lets 0.9 through), filter.fits (0.8),
/// gatevalve.fits (0.5) and vignet.fits.
void writeAreaCalibration(const std::string& folder, int xsize, int ysize);
