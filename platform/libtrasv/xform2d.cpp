/*
 * Builds, combines, inverts and applies linear transforms of the plane behind a C interface. The
 * setters take a transform about the origin from plane and let aboutCenter move its centre; the
 * arithmetic of combining and applying is plane's own.
 */
#include "xform2d.h"

#include "allocate.h"

namespace {

/// The linear transform about another centre than the origin.
XFORM2D aboutCenter(XFORM2D linear, double x, double y) {
    // The shift c - R c maps the centre c to itself and replaces any shift that was there. Scaling
    // x by 2 about 1 gives the shift -1, so 3 goes to 5.
    const auto& rot = linear.rot;
    linear.xshift = x - rot[0][0] * x - rot[0][1] * y;
    linear.yshift = y - rot[1][0] * x - rot[1][1] * y;
    return linear;
}

}  // namespace

XFORM2D* allocateXform2d() { return trasv::allocate(plane::translation(0, 0)); }
void destroyXform2d(XFORM2D* xform) { std::free(xform); }

void setXform2dToTranslation(XFORM2D* xform, double xShift, double yShift) {
    *xform = plane::translation(xShift, yShift);
}
void setXform2dToScaling(XFORM2D* xform, double xFactor, double yFactor, double xCenter,
                         double yCenter) {
    *xform = aboutCenter(plane::scaling(xFactor, yFactor), xCenter, yCenter);
}
void setXform2dToRotation(XFORM2D* xform, double sine, double cosine, double xCenter,
                          double yCenter) {
    *xform = aboutCenter(plane::rotation({cosine, sine}), xCenter, yCenter);
}
void copyXform2d(XFORM2D* copy, const XFORM2D* xform) { *copy = *xform; }
void combineXform2ds(XFORM2D* combined, const XFORM2D* first, const XFORM2D* second) {
    *combined = first->then(*second);
}

int invertXform2d(XFORM2D* inverse, const XFORM2D* xform) {
    const auto& rot = xform->rot;
    const double determinant = rot[0][0] * rot[1][1] - rot[0][1] * rot[1][0];
    // Written this way round, the test refuses a NaN determinant as well as 0.
    if (!(determinant < 0 || determinant > 0)) return 1;
    XFORM2D result{{{rot[1][1] / determinant, -rot[0][1] / determinant},
                    {-rot[1][0] / determinant, rot[0][0] / determinant}},
                   0,
                   0};
    // The result still has no shift here, so this applies just the inverse matrix to the old
    // shift. Its negative is the inverse's shift, as x = R^-1 x' - R^-1 s. Working in a separate
    // record lets inverse and xform be the same.
    const auto [xOrigin, yOrigin] = result({xform->xshift, xform->yshift});
    result.xshift = -xOrigin;
    result.yshift = -yOrigin;
    *inverse = result;
    return 0;
}

void applyXform2dToContinuousCoords(const XFORM2D* xform, double* xOut, double* yOut, double x,
                                    double y) {
    const plane::Vector moved = (*xform)({x, y});
    *xOut = moved.x;
    *yOut = moved.y;
}

void printXform2d(const XFORM2D* xform, FILE* stream) {
    const auto& rot = xform->rot;
    std::fprintf(stream, "x' = %.15g x + %.15g y + %.15g\n", rot[0][0], rot[0][1], xform->xshift);
    std::fprintf(stream, "y' = %.15g x + %.15g y + %.15g\n", rot[1][0], rot[1][1], xform->yshift);
}
