#pragma once

#include "pranzel.h"

namespace zhvcoordinates {

/// Whole pixels, as the event table holds them; roll in degrees.
struct EventPlace {
    int detx, dety, focx, focy, x, y;
    double roll;
};

/// The time by which the aberration of light is corrected. Its reference is the event file's.
struct Epoch {
    int mjdrefi;
    double mjdreff, time;
};

/// Where a pixel lies and looks. Without an epoch the sky isn't corrected. A direction that the
/// image of the sky can't show has X and Y 0. Throws for a pixel that the definition hasn't got.
EventPlace placeOf(const teldef_coord_record& teldef, int pixel, const AtEuler& attitude,
                   const double skyReference[3], const Epoch* epoch);
/// The place that is set down for the calibration pixel, which sees no sky.
EventPlace calibrationPlace(const teldef_coord_record& teldef);

}  // namespace zhvcoordinates
