/// Frames of reference: matrices whose rows are a frame's axes, Euler angles of the kind z-x-z, and
/// positions in a frame. Mind which angles are in degrees.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// They return 0 unless they tell otherwise. Outputs may not be inputs.

/// The unit vector of a position in radians.
int Equat2Cart(double v[3], double ra, double dec);
/// From the axes' positions in degrees, three pairs.
int RaDec2DirCosMat(const double axes[6], double m[3][3]);
int DirCosMat2RaDec(const double m[3][3], double radec[6]);

struct EulerAngles {
    double phi, theta, psi;
};
/// Radians, phi and psi from 0 to 2 pi. 1 when an angle is undefined.
int DirCosMat2EulerAng(const double m[3][3], EulerAngles* e);
/// Degrees.
int EulerAng2DirCosMat(double m[3][3], EulerAngles e);

int RotMatXRotMat(const double a[3][3], const double b[3][3], double c[3][3]);
int RotMatXVector(const double m[3][3], const double v[3], double w[3]);

/// The angle from the frame's z axis, and that about it, in radians, of a vector or, if that is
/// null, of a position in radians. 2 when phi is undefined.
int ChangeRefSystem(const double* v, const double m[3][3], double* theta, double* phi, double ra,
                    double dec);
/// The same for a detector's frame, which m turns from the frame of the axes (degrees). Also gives
/// the position that its z axis points at, and its roll, in radians. 1 when that is undefined.
int PolarDetFrame(double* raz, double* decz, const double axes[6], const double m[3][3],
                  double* theta, double* phi, double ra, double dec, double* roll);
}
#pragma GCC visibility pop
