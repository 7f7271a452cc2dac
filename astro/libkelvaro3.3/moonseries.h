/// The terms of the Moon's rectangular equatorial coordinates of date, in Earth radii.
#pragma once

#include <array>

namespace kelvaro {

struct MoonTerm {
    double coefficient;
    /// Of the Moon's mean anomaly, the Sun's, the Moon's argument of latitude, its elongation and
    /// its ascending node.
    std::array<signed char, 5> multiples;
    bool growsWithTime = false;  ///< the coefficient is for one century
};

/// Squared distance, after its mean value: cosines.
extern const std::array<MoonTerm, 39> squaredDistance;
/// Offset across the meridian of the mean longitude: sines.
extern const std::array<MoonTerm, 71> acrossMeridian;
/// Offset from the equator: sines.
extern const std::array<MoonTerm, 61> northOfEquator;

}  // namespace kelvaro
