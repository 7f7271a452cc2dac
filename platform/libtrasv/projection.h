/// Sky images: the focal plane under one pointing projected onto that of another.
#pragma once

#include "rotation.h"
#include "xform2d.h"

#pragma GCC visibility push(default)
extern "C" {

/// Both planes touch the sphere of directions at distance 1, so that a position (x, y) on them is
/// the direction (-x, y, 1).
struct PROJECTION {
    ROTMATRIX turn;   ///< from the first plane's frame to the second's
    double shift[3];  ///< aberration: what is added to unit vectors in the second's frame
};

/// from and to are the planes' rotations from the celestial frame; speed, in units of the speed of
/// light, times direction is added to celestial unit vectors on the way.
void setProjection(PROJECTION* projection, const QUAT* from, const QUAT* to,
                   const double* direction, double speed);
// Non-zero, with the results unchanged, for a direction that the other plane can't show.
int projectForward(const PROJECTION* projection, double* xOut, double* yOut, double x, double y);
int projectBackward(const PROJECTION* projection, double* xOut, double* yOut, double x, double y);
/// The linear transform that is closest about the first plane's centre.
void convertProjectionToXform2d(XFORM2D* xform, const PROJECTION* projection);

/// Takes the pixels of a plane turned by change, with its centre at (x0, y0), to those of the plane
/// before that change, with its centre at (x1, y1). Exact about (x0, y0).
void convertQuatToXform2d(XFORM2D* xform, const QUAT* change, double x0, double y0, double x1,
                          double y1, double pixelsPerRadian);
/// The inverse of convertQuatToXform2d.
void convertXform2dToQuat(QUAT* change, const XFORM2D* xform, double x0, double y0, double x1,
                          double y1, double pixelsPerRadian);
}
#pragma GCC visibility pop
