/// Celestial frames: precession, ecliptic, B1950 (FK4), J2000 (FK5) and galactic coordinates. The
/// conventions of all functions are in kelvaro.h.
#pragma once

#include "atrotation.h"
#include "atvector.h"

#pragma GCC visibility push(default)
extern "C" {

// --- Precession between the mean equators and equinoxes of two dates, IAU 1976 ---

/// Takes a vector of the date to J2000.
void atPrecessRMJ2000(double mjd, AtRotMat* rm);
int atPrecessRM(double mjd0, double mjd1, AtRotMat* rm);
int atPrecessEuler(double mjd0, double mjd1, AtEuler* ea);
/// x1 must be another record than x0.
int atPrecession(double mjd0, const AtVect* x0, double mjd1, AtVect* x1);

/// Precession after Newcomb of a right ascension (lon) and declination (lat); radii are neither
/// read nor written. before and after may be one record.
int atSaisa(const AtPolVect* before, AtPolVect* after, double mjdFrom, double mjdTo);

// --- Between frames, all angles in degrees. B1950 is FK4 at epoch 1950, J2000 is FK5; stars are
// taken to be without proper motion in FK5. ---

void atJ2000ToEcliptic(double ra, double dec, double* lon, double* lat);
void atEclipticToJ2000(double lon, double lat, double* ra, double* dec);
void atJ2000toB1950(double ra, double dec, double* ra1950, double* dec1950);
void atB1950toJ2000(double ra1950, double dec1950, double* ra, double* dec);
void atJ2000toGal(double ra, double dec, double* l, double* b);
void atGaltoJ2000(double l, double b, double* ra, double* dec);
void atB1950toGal(double ra1950, double dec1950, double* l, double* b);
void atGaltoB1950(double l, double b, double* ra1950, double* dec1950);
}
#pragma GCC visibility pop
