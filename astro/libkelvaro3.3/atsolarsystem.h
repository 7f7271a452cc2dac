/// The Sun, the Moon and the planets seen from the Earth's centre, and annual aberration. The
/// conventions of all functions are in kelvaro.h; times are Terrestrial Time, vectors are in the
/// J2000 mean equatorial frame. Positions are coarse: a few tens of arcseconds for the Sun and the
/// planets up to Mars, a degree for those beyond.
#pragma once

#include "atvector.h"

/// The places of the bodies in atPlanet's arrays.
enum AtPlanetIndex {
    AT_MERCURY,
    AT_VENUS,
    AT_SUN,
    AT_MARS,
    AT_JUPITER,
    AT_SATURN,
    AT_URANUS,
    AT_NEPTUNE,
    AT_PLUTO,
    AT_PLANETS
};

#pragma GCC visibility push(default)
extern "C" {

/// The Sun's position in astronomical units.
int atSun(double mjd, AtVect* position);
/// Positions in astronomical units, apparent radii in radians and magnitudes.
int atPlanet(double mjd, AtVect position[AT_PLANETS], double size[AT_PLANETS],
             double magnitude[AT_PLANETS]);
/// position and distance are in km; size is the apparent radius, phase the mean elongation from the
/// Sun, between -2 pi and 2 pi.
int atMoon(double mjd, AtVect* position, double* size, double* phase, double* distance);

// A direction's shift by the Earth's motion around the Sun, taken as uniform. The input must be a
// unit vector; the output may be the same record.
int atAberration(double mjd, const AtVect* trueDirection, AtVect* apparent);
int atInvAberration(double mjd, const AtVect* apparent, AtVect* trueDirection);
}
#pragma GCC visibility pop
