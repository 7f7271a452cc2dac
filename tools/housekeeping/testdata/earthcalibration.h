#pragma once

#include <string>

/// Writes cor2.fits and cor3.fits, with the same rigidity everywhere, 5 and 7 GV; and saa.fits, in
/// which JVD1's region lies between the latitudes -20 and -40 all around the Earth and the others
/// have none.
void writeEarthCalibration(const std::string& folder);
