/// The catalogue systems FK4 (B1950) and FK5 (J2000) and galactic coordinates, for callers that
/// pass every argument by address. atframes.h has the common conversions in degrees.
///
/// Vectors are three doubles, matrices nine, column by column. Angles are radians; proper motions
/// radians per year, in right ascension not shortened by the declination; parallaxes arcseconds;
/// radial velocities km/s, positive when receding. Epochs are years, Besselian where not said
/// otherwise. What returns an int returns 0.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// --- Vectors, angles, epochs ---

int sla_dcs2c__(const double* lon, const double* lat, double* v);
/// Longitudes come out in (-pi, pi]; a zero vector gives zeros.
int sla_dcc2s__(const double* v, double* lon, double* lat);
int sla_dmxv__(const double* matrix, const double* v, double* product);
/// The same with the transposed matrix.
int sla_dimxv__(const double* matrix, const double* v, double* product);
double sla_dvdv__(const double* va, const double* vb);
/// The angle's place in [0, 2 pi).
double sla_dranrm__(const double* angle);
/// The angle's place in [-pi, pi].
double sla_drange__(const double* angle);
/// The Modified Julian Date of a Besselian epoch.
double sla_epb2d__(const double* epoch);
/// The Julian epoch of a Modified Julian Date.
double sla_epj__(const double* mjd);

// --- E-terms of aberration, which FK4 places contain ---

int sla_etrms__(const double* epoch, double* terms);
int sla_addet__(const double* ra, const double* dec, const double* epoch, double* raWith,
                double* decWith);
int sla_subet__(const double* raWith, const double* decWith, const double* epoch, double* ra,
                double* dec);

// --- Galactic coordinates ---

int sla_eqgal__(const double* ra, const double* dec, double* l, double* b);
int sla_galeq__(const double* l, const double* b, double* ra, double* dec);
int sla_eg50__(const double* ra1950, const double* dec1950, double* l, double* b);
int sla_ge50__(const double* l, const double* b, double* ra1950, double* dec1950);

// --- Star places ---

/// For a star without proper motion in FK5 that has this FK4 place at the epoch.
int sla_fk45z__(const double* ra1950, const double* dec1950, const double* epoch, double* ra2000,
                double* dec2000);
/// The other way; the star moves in FK4, with the proper motion that comes out.
int sla_fk54z__(const double* ra2000, const double* dec2000, const double* epoch, double* ra1950,
                double* dec1950, double* pmRa1950, double* pmDec1950);
/// A star's FK5 data, per Julian year, to FK4 data, per tropical year.
int sla_fk524__(const double* ra2000, const double* dec2000, const double* pmRa2000,
                const double* pmDec2000, const double* parallax2000, const double* velocity2000,
                double* ra1950, double* dec1950, double* pmRa1950, double* pmDec1950,
                double* parallax1950, double* velocity1950);
/// A star's place at epoch1 from its data at epoch0.
int sla_pm__(const double* ra0, const double* dec0, const double* pmRa, const double* pmDec,
             const double* parallax, const double* velocity, const double* epoch0,
             const double* epoch1, double* ra1, double* dec1);
}
#pragma GCC visibility pop
