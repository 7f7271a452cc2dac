#pragma once

#include <array>

/// An attitude or a turn as a unit quaternion, its scalar part last. It and its negative mean the
/// same.
using UnitQuaternion = std::array<double, 4>;

/// The turn from one attitude to another, at a steady rate and by the shorter way.
class Turn {
public:
    Turn(const UnitQuaternion& from, const UnitQuaternion& to);
    /// The attitude after that part of the turn: 0 is where it starts, 1 where it ends; others
    /// carry it on.
    UnitQuaternion at(double fraction) const;

private:
    UnitQuaternion from_;
    UnitQuaternion across_{};  ///< from_ turned by half a turn about the same axis
    double halfAngle_ = 0;
};
