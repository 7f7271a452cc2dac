/// Linear transforms between pixel grids. C++ code uses what arithmetic/plane.h offers with them.
#pragma once

#include <cstdio>

#include "arithmetic/plane.h"

using XFORM2D = plane::Transform;

#pragma GCC visibility push(default)
extern "C" {

XFORM2D* allocateXform2d();  ///< the identity
void destroyXform2d(XFORM2D* xform);

void setXform2dToTranslation(XFORM2D* xform, double xShift, double yShift);
void setXform2dToScaling(XFORM2D* xform, double xFactor, double yFactor, double xCenter,
                         double yCenter);
/// Turns from x towards y, by the angle with this sine and cosine.
void setXform2dToRotation(XFORM2D* xform, double sine, double cosine, double xCenter,
                          double yCenter);
void copyXform2d(XFORM2D* copy, const XFORM2D* xform);
void combineXform2ds(XFORM2D* combined, const XFORM2D* first, const XFORM2D* second);
/// Non-zero, with the result unchanged, where a transform has no inverse.
int invertXform2d(XFORM2D* inverse, const XFORM2D* xform);

void applyXform2dToContinuousCoords(const XFORM2D* xform, double* xOut, double* yOut, double x,
                                    double y);
void printXform2d(const XFORM2D* xform, FILE* stream);  ///< two lines
}
#pragma GCC visibility pop
