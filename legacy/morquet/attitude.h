/// Attitudes, directions and the Sun.
///
/// Angles are radians unless a function says degrees; Euler angles turn about z, the new y and the
/// new z. A matrix has its columns one after the other, a quaternion its scalar part last. The
/// telescope's frame is the satellite's, turned by align of misalignment_. Flags are set to 1 where
/// an angle is undetermined, and are otherwise left alone.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Turns a direction in the sky into the satellite's frame.
void dir_cos_(const double* quaternion, double* matrix);
void dir_cos_inv_(const double* quaternion, double* matrix);
void matrix_mult3_(const double* a, const double* b, double* product);
void matrix_proj3_(const double* a, const double* v, double* product);
double dot_prod_(const double* a, const double* b, const int* n);

/// phi and psi are in (-pi, pi].
void cosine2euler_(const double* matrix, double* phi, double* theta, double* psi, int* flag);
/// Where the telescope looks with the satellite's Euler angles; all in degrees. The roll is in
/// [0, 360), or in (-270, -90) where the third angle is between 180 and 360. Clears the flag first.
void euler2vmq_(const double* align, const float* phi, const float* theta, const float* psi,
                float* ra, float* dec, float* roll, int* flag);
/// The telescope's roll, from -pi to pi.
void roll_angle_(const double* quaternion, float* roll);
/// A direction's angle from the telescope's axis and its azimuth there, and the telescope's roll.
void rd2sat_(const float* ra, const float* dec, const double* quaternion, float* theta, float* phi,
             float* roll, int* flag);
/// The inverse of rd2sat_.
void sat2rd_(float* ra, float* dec, const double* quaternion, const float* theta, const float* phi);

/// Right ascension, declination and ecliptic longitude of the Sun at a Julian date.
void solar_(const double* jd, float* sun);
float sep_ang_rad_(const float* ra1, const float* dec1, const float* ra2, const float* dec2);

// Times are mission seconds. The Sun stands where it was a day before.

/// What to add to a direction to have it as the moving Earth sees it.
void aberration_(const double* time, const float* ra, const float* dec, float* dra, float* ddec,
                 float* sun_lon);
/// For the satellite's Euler angles: right ascension, declination and distance from the Sun of its
/// three axes; the Sun as solar_ gives it; the pointing's aberration and the Sun's longitude.
void sun_sat_ang_(const double* time, const float* euler, float* x_axis, float* y_axis,
                  float* z_axis, float* sun, float* aberration);
void sun_src_ang_(const double* time, const float* ra, const float* dec, float* sun_lon,
                  float* angle);
}
#pragma GCC visibility pop
