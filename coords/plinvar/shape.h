#pragma once

#include <string>
#include <vector>

#include "fitsregion/fitsregion.h"

namespace plinvar {

/// A kind of shape as region files have it.
struct ShapeKind {
    RgnShapeType type;
    const char* name;
    /// What its parameters are, in order: "xy" a position, "l" a length, "a" an angle, "n" a number
    /// that no conversion changes. "s" is a whole angle of a sector, which only turns between the
    /// sky and its image. A polygon has more positions.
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
    bool isNull() const;
};

}  // namespace plinvar
