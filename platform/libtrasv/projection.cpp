#include "projection.h"

#include <array>
#include <cmath>

namespace {

using Vector = std::array<double, 3>;

double dot(const Vector& a, const Vector& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

Vector cross(const Vector& a, const Vector& b) {
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

Vector unit(const Vector& v) {
    const double length = std::sqrt(dot(v, v));
    return {v[0] / length, v[1] / length, v[2] / length};
}

int findPosition(double* x, double* y, const Vector& direction) {
    if (!(direction[2] > 0)) return 1;
    *x = -direction[0] / direction[2];
    *y = direction[1] / direction[2];
    return 0;
}

}  // namespace

void setProjection(PROJECTION* projection, const QUAT* from, const QUAT* to,
                   const double* direction, double speed) {
    QUAT change;
    getQuatOfChange(&change, from, to);
    convertQuatToRotMatrix(&projection->turn, &change);
    projection->shift[0] = projection->shift[1] = projection->shift[2] = 0;
    if (speed == 0) return;
    ROTMATRIX frame;
    convertQuatToRotMatrix(&frame, to);
    applyRotMatrixToVector(&frame, projection->shift, direction);
    for (double& component : projection->shift) component *= speed;
}

int projectForward(const PROJECTION* projection, double* xOut, double* yOut, double x, double y) {
    Vector direction{-x, y, 1};
    const double length = std::sqrt(dot(direction, direction));
    applyRotMatrixToVector(&projection->turn, direction.data(), direction.data());
    for (int i = 0; i < 3; ++i) direction[i] += length * projection->shift[i];
    return findPosition(xOut, yOut, direction);
}

int projectBackward(const PROJECTION* projection, double* xOut, double* yOut, double x, double y) {
    Vector direction = unit({-x, y, 1});
    const Vector shift{projection->shift[0], projection->shift[1], projection->shift[2]};
    // The length at which taking the shift away leaves the unit vector that it was added to.
    const double along = dot(direction, shift);
    const double length = along + std::sqrt(1 - dot(shift, shift) + along * along);
    for (int i = 0; i < 3; ++i) direction[i] = length * direction[i] - shift[i];
    applyInverseRotMatrixToVector(&projection->turn, direction.data(), direction.data());
    return findPosition(xOut, yOut, direction);
}

void convertProjectionToXform2d(XFORM2D* xform, const PROJECTION* projection) {
    const auto& turn = projection->turn.elem;
    Vector center, alongX, alongY;  // where the centre goes, and how that changes with x and y
    for (int i = 0; i < 3; ++i) {
        center[i] = turn[i][2] + projection->shift[i];
        alongX[i] = -turn[i][0];
        alongY[i] = turn[i][1];
    }
    const double x = -center[0] / center[2], y = center[1] / center[2];
    *xform = {{{-(alongX[0] + x * alongX[2]) / center[2], -(alongY[0] + x * alongY[2]) / center[2]},
               {(alongX[1] - y * alongX[2]) / center[2], (alongY[1] - y * alongY[2]) / center[2]}},
              x,
              y};
}

void convertQuatToXform2d(XFORM2D* xform, const QUAT* change, double x0, double y0, double x1,
                          double y1, double pixelsPerRadian) {
    const QUAT identity{{0, 0, 0, 1}};
    PROJECTION back;
    setProjection(&back, change, &identity, nullptr, 0);
    convertProjectionToXform2d(xform, &back);
    const auto& rot = xform->rot;
    xform->xshift = x1 + xform->xshift * pixelsPerRadian - rot[0][0] * x0 - rot[0][1] * y0;
    xform->yshift = y1 + xform->yshift * pixelsPerRadian - rot[1][0] * x0 - rot[1][1] * y0;
}

void convertXform2dToQuat(QUAT* change, const XFORM2D* xform, double x0, double y0, double x1,
                          double y1, double pixelsPerRadian) {
    double x, y;
    applyXform2dToContinuousCoords(xform, &x, &y, x0, y0);
    const Vector zAxis = unit({(x1 - x) / pixelsPerRadian, (y - y1) / pixelsPerRadian, 1});
    // Up to a factor, the linear part of a projection holds the first two elements of the axes x
    // and y: they are the cofactors of the rotation matrix.
    const auto axis = [&zAxis](double first, double second) {
        return unit({first, second, -(first * zAxis[0] + second * zAxis[1]) / zAxis[2]});
    };
    const Vector xAxis = axis(xform->rot[1][1], xform->rot[0][1]);
    const Vector yAxis = axis(xform->rot[1][0], xform->rot[0][0]);
    // Those of other transforms needn't be at right angles: go halfway.
    const Vector alsoX = cross(yAxis, zAxis);
    const Vector middle = unit({xAxis[0] + alsoX[0], xAxis[1] + alsoX[1], xAxis[2] + alsoX[2]});
    const Vector side = cross(zAxis, middle);
    const ROTMATRIX turned{{{middle[0], middle[1], middle[2]},
                            {side[0], side[1], side[2]},
                            {zAxis[0], zAxis[1], zAxis[2]}}};
    convertRotMatrixToQuat(change, &turned);
}
