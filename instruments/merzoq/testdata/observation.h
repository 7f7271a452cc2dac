#pragma once

#include <string>
#include <vector>

#include "testing/fitstable.h"

/// Where the satellite pointed, degrees. All instruments' optical axes point there too.
struct TestAttitude {
    double time, ra, dec;
    double roll = 0;
};

/// The housekeeping table of an observation of (80, 20). key() replaces keywords.
FitsTable housekeeping(const std::vector<TestAttitude>& attitudes);

/// A table GTI.
FitsTable goodTimes(const std::vector<std::pair<double, double>>& intervals);

/// The calorimeter's events, which tell what stood before it.
FitsTable calorimeterEvents(const std::string& filter, const std::string& gateValve);
