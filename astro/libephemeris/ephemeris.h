/// A quick, coarse ephemeris of the Sun, in the equatorial frame of the date. libkelvaro3.3 has a
/// better one.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// The longitude that both functions below take, in radians. It is not reduced to one turn, and
/// runs a degree behind the Sun.
double earth_longitude(double mjd);

/// The Sun's direction, a unit vector.
void sun_position(double longitude, double direction[3]);

/// The unit vector against the Earth's motion around the Sun; returns the Earth's speed in units of
/// the speed of light. Speed times vector, added to the unit vector of a direction as seen from the
/// moving Earth, gives the true one.
double earth_velocity(double longitude, double direction[3]);
}
#pragma GCC visibility pop
