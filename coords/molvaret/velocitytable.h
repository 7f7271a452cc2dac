#pragma once

#include "satellitevelocity/satellitevelocity.h"

namespace molvaret {

// In debug mode, a table of the velocities that the run found, in km/s.
void logVelocityHeader();
/// ra and dec, in degrees, are the uncorrected pointing.
void logVelocity(double time, double mjd, const satellitevelocity::SatelliteVelocity::Shift& shift,
                 double ra, double dec);

}  // namespace molvaret
