#include "xform2d.h"

#include "allocate.h"

namespace {

/// The transform with this linear part that leaves the centre where it is.
XFORM2D aboutCenter(double xx, double xy, double yx, double yy, double xCenter, double yCenter) {
    return {{{xx, xy}, {yx, yy}},
            xCenter - xx * xCenter - xy * yCenter,
            yCenter - yx * xCenter - yy * yCenter};
}

}  // namespace

XFORM2D* allocateXform2d() { return allocate(XFORM2D{{{1, 0}, {0, 1}}, 0, 0}); }
void destroyXform2d(XFORM2D* xform) { std::free(xform); }

void setXform2dToTranslation(XFORM2D* xform, double xShift, double yShift) {
    *xform = {{{1, 0}, {0, 1}}, xShift, yShift};
}

void setXform2dToScaling(XFORM2D* xform, double xFactor, double yFactor, double xCenter,
                         double yCenter) {
    *xform = aboutCenter(xFactor, 0, 0, yFactor, xCenter, yCenter);
}

void setXform2dToRotation(XFORM2D* xform, double sine, double cosine, double xCenter,
                          double yCenter) {
    *xform = aboutCenter(cosine, -sine, sine, cosine, xCenter, yCenter);
}

void copyXform2d(XFORM2D* copy, const XFORM2D* xform) { *copy = *xform; }

void combineXform2ds(XFORM2D* combined, const XFORM2D* first, const XFORM2D* second) {
    XFORM2D result;
    for (int i = 0; i < 2; ++i)
        for (int j = 0; j < 2; ++j)
            result.rot[i][j] =
                second->rot[i][0] * first->rot[0][j] + second->rot[i][1] * first->rot[1][j];
    applyXform2dToContinuousCoords(second, &result.xshift, &result.yshift, first->xshift,
                                   first->yshift);
    *combined = result;
}

int invertXform2d(XFORM2D* inverse, const XFORM2D* xform) {
    const auto& rot = xform->rot;
    const double determinant = rot[0][0] * rot[1][1] - rot[0][1] * rot[1][0];
    if (!(determinant < 0 || determinant > 0)) return 1;
    XFORM2D result{{{rot[1][1] / determinant, -rot[0][1] / determinant},
                    {-rot[1][0] / determinant, rot[0][0] / determinant}},
                   0,
                   0};
    double xOrigin, yOrigin;
    applyXform2dToContinuousCoords(&result, &xOrigin, &yOrigin, xform->xshift, xform->yshift);
    result.xshift = -xOrigin;
    result.yshift = -yOrigin;
    *inverse = result;
    return 0;
}

void applyXform2dToContinuousCoords(const XFORM2D* xform, double* xOut, double* yOut, double x,
                                    double y) {
    *xOut = xform->rot[0][0] * x + xform->rot[0][1] * y + xform->xshift;
    *yOut = xform->rot[1][0] * x + xform->rot[1][1] * y + xform->yshift;
}

void printXform2d(const XFORM2D* xform, FILE* stream) {
    const auto& rot = xform->rot;
    std::fprintf(stream, "x' = %.15g x + %.15g y + %.15g\n", rot[0][0], rot[0][1], xform->xshift);
    std::fprintf(stream, "y' = %.15g x + %.15g y + %.15g\n", rot[1][0], rot[1][1], xform->yshift);
}
