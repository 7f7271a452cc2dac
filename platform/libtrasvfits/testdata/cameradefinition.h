#pragma once

#include "testing/fitstable.h"

/// The definition of the metrology camera VONK1 or VONK2, a primary header. They look from opposite
/// sides of the optical axis at the plane where the hard X-ray imager is; their pixels are 0.001 mm
/// wide and count from the spot's place at rest, those of VONK1 turned by -90 degrees.
FitsTable cameraDefinition(int unit);
