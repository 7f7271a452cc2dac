/// Attitudes as matrices, Euler angles and quaternions. The conventions of all functions are in
/// kelvaro.h.
///
/// All three forms turn the frame, not the vectors in it: applied to a fixed vector, they give its
/// coordinates in the new frame. Outputs must be other records than the inputs.
#pragma once

#include "arithmetic/rotation.h"
#include "atvector.h"

/// Row i is the new frame's axis i in the old frame: a vector's new coordinates are the matrix
/// times its old ones.
using AtRotMat = rotation::Matrix;

/// A turn by the angle a around the unit axis n is (n sin(a/2), cos(a/2)). The opposite quaternion
/// is the same turn.
struct AtQuat {
    double q0, q1, q2, q3;
};

/// A turn around z by phi, around the new y by theta, then around the new z by psi. The last z axis
/// points to longitude phi, latitude pi/2 - theta.
using AtEuler = rotation::EulerAngles;

#pragma GCC visibility push(default)
extern "C" {

int atEulerToRM(const AtEuler* ea, AtRotMat* rm);
int atEulerToQuat(const AtEuler* ea, AtQuat* q);
/// When the z axis keeps or reverses its direction, only a single turn around it is known: phi,
/// with psi 0. Status -2 for a matrix that is no rotation and leaves an angle open.
int atRMToEuler(const AtRotMat* rm, AtEuler* ea);
int atRMToQuat(const AtRotMat* rm, AtQuat* q);
/// A quaternion that isn't of unit length gives the rotation times its squared length.
int atQuatToRM(const AtQuat* q, AtRotMat* rm);
/// The status of atRMToEuler.
int atQuatToEuler(const AtQuat* q, AtEuler* ea);

/// The turn first, followed by the turn second.
int atQuatProd(const AtQuat* first, const AtQuat* second, AtQuat* both);
int atRMProd(const AtRotMat* first, const AtRotMat* second, AtRotMat* both);
int atInvRotMat(const AtRotMat* rm, AtRotMat* inverse);
/// Replaces a matrix that has lost its right angles or unit lengths by a rotation close to it, and
/// tells so by status -2.
int atRMCheck(AtRotMat* rm);

int atRotVect(const AtRotMat* rm, const AtVect* x, AtVect* y);
int atRotPVect(const AtEuler* ea, const AtPolVect* p, AtPolVect* q);
/// The direction only: radii are neither read nor written. The latitude is that of atRotPVect, but
/// longitudes count the other way, from the new -x axis: with the longitude a that the frame has
/// before its last turn, they are pi - a - psi.
int atRotEuler2(const AtEuler* ea, const AtPolVect* p, AtPolVect* q);

/// The frame whose z axis points to z and whose y axis leans towards y; psi comes out in
/// [-pi/2, 3 pi/2).
int atSetEuler(const AtPolVect* z, const AtPolVect* y, AtEuler* ea);
/// -1 for a zero axis, with rm left as it was.
int atSetRotMat(const AtVect* axis, double angle, AtRotMat* rm);
/// The frame whose z axis points along zAxis and whose x axis lies on xAxis's side. -1 when one is
/// zero or both are parallel, with rm left as it was.
int atSetRotMatZX(const AtVect* zAxis, const AtVect* xAxis, AtRotMat* rm);

/// The attitude at t on the shortest way from q0 at t0 to q1 at t1, or on its continuation. With
/// t0 = t1 it is q0.
int atInterpolateQuat(double t0, const AtQuat* q0, double t1, const AtQuat* q1, double t,
                      AtQuat* q);
int atInterpolateEuler(double t0, const AtEuler* ea0, double t1, const AtEuler* ea1, double t,
                       AtEuler* ea);
}
#pragma GCC visibility pop
