#include "projection.h"

#include <cmath>

using vector3::fromArray, vector3::toArray, vector3::Vector;

namespace {

int findPosition(double* x, double* y, const Vector& direction) {
    if (!(direction.z > 0)) return 1;
    *x = -direction.x / direction.z;
    *y = direction.y / direction.z;
    return 0;
}

}  // namespace

void setProjection(PROJECTION* projection, const QUAT* from, const QUAT* to,
                   const double* direction, double speed) {
    const bool isShifted = speed != 0;
    projection->turn = toMatrix(from->inverse().then(*to));
    toArray(isShifted ? speed * (toMatrix(*to) * fromArray(direction)) : Vector{},
            projection->shift);
}

int projectForward(const PROJECTION* projection, double* xOut, double* yOut, double x, double y) {
    const Vector direction{-x, y, 1};
    return findPosition(
        xOut, yOut,
        projection->turn * direction + length(direction) * fromArray(projection->shift));
}

int projectBackward(const PROJECTION* projection, double* xOut, double* yOut, double x, double y) {
    const Vector direction = unit(Vector{-x, y, 1}), shift = fromArray(projection->shift);
    // The length at which taking the shift away leaves the unit vector that it was added to.
    const double along = dot(direction, shift);
    const double length = along + std::sqrt(1 - dot(shift, shift) + along * along);
    return findPosition(xOut, yOut, projection->turn.inverse() * (length * direction - shift));
}

void convertProjectionToXform2d(XFORM2D* xform, const PROJECTION* projection) {
    const ROTMATRIX& turn = projection->turn;
    // Where the centre goes, and how that changes with x and y.
    const Vector center = turn * Vector{0, 0, 1} + fromArray(projection->shift);
    const Vector alongX = turn * Vector{-1, 0, 0}, alongY = turn * Vector{0, 1, 0};
    const double x = -center.x / center.z, y = center.y / center.z;
    *xform = {{{-(alongX.x + x * alongX.z) / center.z, -(alongY.x + x * alongY.z) / center.z},
               {(alongX.y - y * alongX.z) / center.z, (alongY.y - y * alongY.z) / center.z}},
              x,
              y};
}

void convertQuatToXform2d(XFORM2D* xform, const QUAT* change, double x0, double y0, double x1,
                          double y1, double pixelsPerRadian) {
    PROJECTION back;
    setProjection(&back, change, &rotation::identity, nullptr, 0);
    convertProjectionToXform2d(xform, &back);
    const auto& rot = xform->rot;
    xform->xshift = x1 + xform->xshift * pixelsPerRadian - rot[0][0] * x0 - rot[0][1] * y0;
    xform->yshift = y1 + xform->yshift * pixelsPerRadian - rot[1][0] * x0 - rot[1][1] * y0;
}

void convertXform2dToQuat(QUAT* change, const XFORM2D* xform, double x0, double y0, double x1,
                          double y1, double pixelsPerRadian) {
    const auto [x, y] = (*xform)({x0, y0});
    const Vector zAxis = unit(Vector{(x1 - x) / pixelsPerRadian, (y - y1) / pixelsPerRadian, 1});
    // Up to a factor, the linear part of a projection holds the first two elements of the axes x
    // and y: they are the cofactors of the rotation matrix.
    const auto axis = [&zAxis](double first, double second) {
        return unit(Vector{first, second, -(first * zAxis.x + second * zAxis.y) / zAxis.z});
    };
    const Vector xAxis = axis(xform->rot[1][1], xform->rot[0][1]);
    const Vector yAxis = axis(xform->rot[1][0], xform->rot[0][0]);
    // Those of other transforms needn't be at right angles: go halfway.
    const Vector middle = unit(xAxis + cross(yAxis, zAxis));
    *change = toQuaternion(rotation::fromAxes(middle, cross(zAxis, middle), zAxis));
}
