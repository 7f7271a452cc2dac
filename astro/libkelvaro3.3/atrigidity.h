/// The geomagnetic cut-off rigidity at a satellite, in GV. The conventions of all functions are in
/// kelvaro.h.
///
/// A map holds it for one distance from the Earth's centre and is interpolated by splines; it falls
/// with the square of the distance. Beyond the map's latitudes that at its edge holds. Positions
/// are Earth-fixed, in polar form.
#pragma once

#include "atvector.h"

/// A map from a file. One thread at a time may use it, since work belongs to every look-up.
struct AtRigData2 {
    char* filename;
    int nlon, nlat;
    double altitude;            ///< the map's distance from the Earth's centre
    double *lonGrid, *latGrid;  ///< degrees
    double *y2, *rig;  ///< rig[i * nlat + j] is for lonGrid[i], latGrid[j]; y2 its curvature
    double* work;
};

#pragma GCC visibility push(default)
extern "C" {

// The map that the process holds: longitudes 0 to 360 degrees by 15, latitudes -35 to 35 by 5, at
// 6878.142 km.

/// Replaces the built-in values by those of a text file: 405 numbers, latitudes from 35 down to
/// -35, each with the longitudes -15 to 375. Status -10, with the map left as it was, when the file
/// can't be read.
int atRigSet(const char* filename);
int atRigidityD(const AtPolVect* position, double* rigidity);
int atRigidity(const AtPolVect* position, float* rigidity);

// Maps from FITS images with longitudes along the first axis, latitudes along the second, and the
// keyword ALTITUDE.

/// Stores a new map, to be released with atRigFree2. Otherwise returns CFITSIO's status or one of
/// its values: 204 for undefined pixels, 206 when the longitudes don't span 360 degrees, 410 when
/// the values at both their ends differ, 113 without memory; -1 when the latitudes don't rise or
/// there are none.
int atRigSet2(AtRigData2** map, const char* filename);
int atRigidity2(AtRigData2* map, const AtPolVect* position, double* rigidity);
int atRigFree2(AtRigData2* map);
}
#pragma GCC visibility pop
