#pragma once

#include "arithmetic/rotation.h"

namespace timedrows {

/// The turn from one attitude to another, at a steady rate and by the shorter way. Quaternions are
/// of unit length.
class Turn {
public:
    Turn(const rotation::Quaternion& from, const rotation::Quaternion& to);
    /// The attitude after that part of the turn: 0 is where it starts, 1 where it ends; others
    /// carry it on.
    rotation::Quaternion at(double fraction) const;

private:
    rotation::Quaternion from_;
    rotation::Quaternion across_{};  ///< from_ turned by half a turn about the same axis
    double halfAngle_ = 0;
};

}  // namespace timedrows
