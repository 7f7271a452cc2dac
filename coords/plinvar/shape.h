#pragma once

#include <vector>

#include "fitsregion/fitsregion.h"

namespace plinvar {

/// A kind of shape as region files have it.
struct ShapeKind {
    RgnShapeType type;
    const char* name;
    /// What its parameters are, in order: "xy" a position, "l" a length, "a" an angle, "se" the
    /// angles where a sector starts and ends, "n" a number that no conversion changes. A polygon
    /// has more positions.
    const char* codes;
    const char* remark = "";  ///< behind the shape in a file
};

const ShapeKind& kindOf(RgnShapeType type);

/// A rectangle is held as its centre, width, height and angle, like a box: in other coordinates its
/// corners would span another one.
struct Shape {
    RgnShapeType type = point_rgn;
    bool isExcluded = false;
    std::vector<double> parameters;  ///< NaN for what couldn't be converted

    /// What the parameter is, as ShapeKind tells.
    char codeOf(size_t parameter) const;
    bool isAngle(size_t parameter) const;
    /// Whether the shape's sector counts from the angle by which the whole is turned, not from the
    /// x axis.
    bool hasOwnAngle() const { return type == epanda_rgn || type == bpanda_rgn; }
    bool isNull() const;
};

}  // namespace plinvar
