/// Rotations from the celestial to the satellite frame, in three forms, and the vectors they turn.
/// A vector is three doubles. Each form gives a fixed vector's coordinates in the new frame.
///
/// C++ code uses what arithmetic/rotation.h offers with these types.
#pragma once

#include <cstdio>

#include "arithmetic/rotation.h"

/// A null quaternion, all zeros, stands for an unknown attitude.
using QUAT = rotation::Quaternion;
using EULER = rotation::EulerAngles;
using ROTMATRIX = rotation::Matrix;

#pragma GCC visibility push(default)
extern "C" {

QUAT* allocateQuat();  ///< a null quaternion
void destroyQuat(QUAT* q);
void setQuat(QUAT* q, double p0, double p1, double p2, double p3);
void setQuatToIdentity(QUAT* q);
void setNullQuat(QUAT* q);
int isQuatNull(const QUAT* q);
void copyQuat(QUAT* copy, const QUAT* q);
/// To unit length; a null quaternion stays null.
void forceRenormalizeQuat(QUAT* q);
void invertQuat(QUAT* inverse, const QUAT* q);
/// The rotation first, followed by second.
void productOfQuats(QUAT* product, const QUAT* first, const QUAT* second);
/// What must follow the rotation from to give the rotation to.
void getQuatOfChange(QUAT* change, const QUAT* from, const QUAT* to);

EULER* allocateEuler();
void destroyEuler(EULER* e);
void setEulerAngles(EULER* e, double phi, double theta, double psi);
/// Brings phi and psi into [0, 2 pi).
void normalizeEulerAngles(EULER* e);

/// Vectors of another length than 1 give the matrix of their direction.
void convertQuatToRotMatrix(ROTMATRIX* m, const QUAT* q);
void convertRotMatrixToQuat(QUAT* q, const ROTMATRIX* m);
void convertEulerToRotMatrix(ROTMATRIX* m, const EULER* e);
/// phi and psi are in [0, 2 pi). With the new z axis at a pole psi is 0.
void convertRotMatrixToEuler(EULER* e, const ROTMATRIX* m);
void convertQuatToEuler(EULER* e, const QUAT* q);
void convertEulerToQuat(QUAT* q, const EULER* e);

void applyRotMatrixToVector(const ROTMATRIX* m, double* vectorOut, const double* vector);
/// Back from the new frame.
void applyInverseRotMatrixToVector(const ROTMATRIX* m, double* vectorOut, const double* vector);

// Numbers separated by blanks, without a line's end
void printQuat(const QUAT* q, FILE* stream);
void printEulerDeg(const EULER* e, FILE* stream);  ///< in degrees
}
#pragma GCC visibility pop
