#pragma once

#include <fitsio.h>

#include "pranzel.h"

namespace zhvcoordinates {

/// Describes the coordinate columns and the calibration pixel in the header of the events.
/// skyReference is right ascension, declination and roll of the sky image's centre.
void writeColumnKeywords(fitsfile* events, const teldef_coord_record& teldef,
                         const AtEuler& meanAttitude, const double skyReference[3]);

}  // namespace zhvcoordinates
