#pragma once

#include <string>
#include <vector>

#include "testing/fitstable.h"

/// A ray-traced photon that arrived; it was reflected by both mirrors and flew along the axis.
struct TestPhoton {
    int number;       ///< among those traced, from 1
    double x, y;      ///< mm
    double xdir = 0;  ///< the y direction is 0
    std::string path = "206220721011";
};

/// Photons traced from a point at each pair of an off-axis angle (arcmin) and an azimuth (degrees).
struct TestTrace {
    std::vector<std::pair<double, double>> directions{{0, 0}};
    std::vector<double> energies{2, 4};
    int photonsEach = 10;  ///< for each direction and energy
    double geometricArea = 100;
    std::string sourceModel = "point";
};

/// The photon history as the ray-trace tool writes it: PHOTONHISTORY and INPUTPHOTONS.
std::vector<FitsTable> photonHistory(const TestTrace& trace,
                                     const std::vector<TestPhoton>& arrived);
