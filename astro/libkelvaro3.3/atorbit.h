/// Satellite orbits from mean elements. The conventions of all functions are in kelvaro.h.
#pragma once

#include "attime.h"
#include "atvector.h"

/// A set of elements, for its epoch. Rates are per day.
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
}
#pragma GCC visibility pop
