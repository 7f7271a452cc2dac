/// Satellite orbits from mean elements. The conventions of all functions are in kelvaro.h.
#pragma once

#include "attime.h"
#include "atvector.h"

/// A set of elements for its epoch. Rates are per day; those of eccentricity and inclination don't
/// enter the position.
struct AtOrbElem {
    AtTime epoch;
    double semiMajorAxis, eccentricity, inclination, ascNode, perigee, meanAnomaly;
    double semiMajorAxisRate, eccentricityRate, inclinationRate, ascNodeRate, perigeeRate;
    double meanMotion;      ///< radians per minute
    double meanMotionRate;  ///< radians per minute and day
    double epochMjd;
    double perigeeHeight, apogeeHeight;
};

/// The same in a record of the caller's, with the epoch of the set that follows in the file.
struct AtOrbElem3 {
    AtTimeD epoch, nextEpoch;
    double epochMjd, nextEpochMjd;
    double semiMajorAxis, eccentricity, inclination, ascNode, perigee, meanAnomaly;
    double semiMajorAxisRate, eccentricityRate, inclinationRate, ascNodeRate, perigeeRate;
    double meanMotion;      ///< radians per minute
    double meanMotionRate;  ///< radians per minute and day
    double perigeeHeight, apogeeHeight;
};

#pragma GCC visibility push(default)
extern "C" {

/// Solves Kepler's equation for the eccentric anomaly. Status 10 when 50 steps weren't enough; the
/// last step's value is then written.
int atKepler(double meanAnomaly, double eccentricity, double* eccentricAnomaly);

/// Turns a vector from the orbit's plane, with x towards the perigee, into the elements' frame.
int atOrbPlane(const AtVect* x, double perigee, double ascNode, double inclination, AtVect* y);

// Elements come from a file with sets for several epochs: the latest one at or before the time
// counts, or else the earliest. Node and perigee rates of 0 are derived from the Earth's
// flattening. With a rateFlag of 0 so is meanMotionRate, from the semi-major axis's; otherwise it
// stays as it was.
//
// A FITS file has them in the binary table behind the HDU at which it opens, by the order of
// columns: epoch (year, month, day, hour, minute, second), semi-major axis, eccentricity,
// inclination, node, perigee, mean anomaly, the rates of the first five, and two that aren't used;
// km and degrees. A text file has, for each set, a number, the epoch and the same values without
// the rates of eccentricity and inclination.

/// The elements that the process holds, zeros before the first load.
extern AtOrbElem atElement;

// After a failure the elements are what they were: -10 for a file that doesn't open, -11 for one
// without a whole set.

/// Reads a text file.
int atSetElement(const char* filename, double mjd, int rateFlag);
/// Reads a FITS file, or a text file and says so.
int atSetElement2(const char* filename, double mjd, int rateFlag);
/// Reads either kind. CFITSIO's faults come back as its status.
int atSetElement3(AtOrbElem3* elements, const char* filename, double mjd, int rateFlag);

/// The times between which the elements are the ones to take. Both are the same for a file's last
/// set.
int atElementTime3(const AtOrbElem3* elements, double* epoch, double* nextEpoch);

/// The satellite's position by atElement, in the frame of the file's elements.
int atSatPos(double mjd, AtVect* position);
int atSatPos3(const AtOrbElem3* elements, double mjd, AtVect* position);
}
#pragma GCC visibility pop
