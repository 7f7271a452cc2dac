/// Aberration: the velocity that shifts what a satellite sees. Vectors are in the J2000 mean
/// equatorial frame, velocities in units of the speed of light.
///
/// A program that links this library must also link the one that reads orbit files: the satellite's
/// velocity comes from its findSplitOrbVelocityInGenOrbFile.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// The total speed and the unit vector against the motion. Speed times vector, added to the unit
/// vector of a direction as the satellite sees it, gives the true one.
///
/// annual and orbital choose the Earth's motion around the Sun and the satellite's around the
/// Earth; the two others turn these round. orbit is an open orbit file, needed for the orbital part
/// alone; mjdref is the date from which its times count. Returns 0, or what the orbit file's reader
/// returned because it has no velocity; the result then holds the annual part alone.
int findAberrationCorrection(void* orbit, int annual, int orbital, int invertAnnual,
                             int invertOrbital, double* totalSpeed, double mjd, double mjdref,
                             double direction[3]);

/// The Earth's velocity around the Sun.
void earthVelcAtMJD(double mjd, double velocity[3]);
/// The sum of two velocities, each a speed and its direction. Returns 1 when it is zero, with
/// direction left as it was, otherwise 0.
int calcTotalSatVelocity(double* totalSpeed, double direction[3], const double earthDirection[3],
                         const double orbitDirection[3], double earthSpeed, double orbitSpeed);

void negate3Vector(double v[3]);
void convertLongLatDegToUnitv(double lon, double lat, double v[3]);
/// The vector may have any length. Returns 1 for the zero vector, after a message, otherwise 0.
int convertUnitvToLongLatDeg(const double v[3], double* lon, double* lat);
}
#pragma GCC visibility pop
