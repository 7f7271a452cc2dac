/// Where a telescope points under an attitude, and how it is aligned with the satellite.
#pragma once

#include <cstdio>

#include "rotation.h"

#pragma GCC visibility push(default)
extern "C" {

/// Degrees: where the focal plane's z axis points, and its turn about that axis.
struct POINTING {
    double ra, dec, roll;
};

/// From the satellite to the focal plane. The focal plane's y axis is FOC's, its x axis runs
/// against FOC's.
struct ALIGN {
    QUAT quat;
    QUAT inverse;  ///< to be kept in step with quat
    /// -1: roll + roll_offset is the position angle of FOC's y axis, from north through east.
    /// 1: it counts the other way.
    int roll_sign;
    double roll_offset;  ///< degrees
};

ALIGN* allocateDefaultAlign();  ///< no turn, roll sign 1, no offset
void destroyAlign(ALIGN* align);
void copyAlign(ALIGN* copy, const ALIGN* align);
/// Non-zero, with align unchanged, for a matrix that is no rotation.
int setAlignMatrix(ALIGN* align, const ROTMATRIX* matrix);
void printAlign(const ALIGN* align, FILE* stream);  ///< several lines

POINTING* allocatePointing();  ///< free() may release it too
void destroyPointing(POINTING* pointing);
void setPointing(POINTING* pointing, double ra, double dec, double roll);
/// Numbers separated by blanks, without a line's end.
void printPointing(const POINTING* pointing, FILE* stream);

// Right ascension and roll come out in [0, 360).

void convertQuatToPointing(POINTING* pointing, const QUAT* q, const ALIGN* align);
void convertEulerToPointing(POINTING* pointing, const EULER* e, const ALIGN* align);
void convertPointingToQuat(QUAT* q, const POINTING* pointing, const ALIGN* align);
void convertPointingToEuler(EULER* e, const POINTING* pointing, const ALIGN* align);
void convertQuatToRADecRoll(const ALIGN* align, double* ra, double* dec, double* roll,
                            const QUAT* q);
void convertRADecRollToQuat(const ALIGN* align, QUAT* q, double ra, double dec, double roll);
}

namespace trasv {

// The same for C++ code.
POINTING toPointing(const QUAT& q, const ALIGN& align);
QUAT toQuaternion(const POINTING& pointing, const ALIGN& align);

}  // namespace trasv
#pragma GCC visibility pop
