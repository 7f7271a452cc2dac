#pragma once

#include "testing/fitstable.h"

/// Adds the keywords of an alignment: the focal plane is the satellite's frame after a tilt about
/// its y axis and a turn about the new z axis, in degrees. With these and CCNM0001 = ALIGNMENT a
/// primary header makes an alignment file.
FitsTable& addAlignment(FitsTable& header, double tilt = 0, double turn = 0);

/// Such a file's header.
FitsTable alignmentHeader(double tilt = 0, double turn = 0);
