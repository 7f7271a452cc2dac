/// Turns of a frame. Matrices and quaternions give a fixed vector's coordinates in the new frame.
#pragma once

#include <array>

namespace rotationmatrix {

/// The turn about z by phi, about the new y by theta and about the new z by psi, in radians.
void setEulerAngles(double (&matrix)[3][3], double phi, double theta, double psi);

/// The scalar part stands last. A matrix that is no rotation gives a length other than 1.
std::array<double, 4> toQuaternion(const double (&matrix)[3][3]);

}  // namespace rotationmatrix
