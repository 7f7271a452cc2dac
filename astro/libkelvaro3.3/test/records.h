/// Comparisons of the library's records.
#pragma once

#include <gmock/gmock.h>

#include <array>
#include <cmath>

#include "kelvaro.h"

namespace vector3 {

// The test framework finds this by argument-dependent lookup, so it has to stand in the namespace
// of Vector itself.
inline void PrintTo(const Vector& v, std::ostream* out) {
    *out << "(" << v.x << ", " << v.y << ", " << v.z << ")";
}

}  // namespace vector3

MATCHER_P2(VectorNear, expected, tolerance, "") {
    AtVect difference;
    atSubVect(&arg, &expected, &difference);
    // The tolerance bounds the length of the difference, not each component.
    return atNorm(&difference) <= tolerance;
}

MATCHER_P2(MatrixNear, expected, tolerance, "") {
    // The comparison is negated so that a NaN element, for which every comparison is false, counts
    // as a mismatch. A tolerance of 0 asks for equal elements.
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            if (!(std::abs(arg[i][j] - expected[i][j]) <= tolerance)) {
                *result_listener << "[" << i << "][" << j << "] is " << arg[i][j] << ", not "
                                 << expected[i][j];
                return false;
            }
    return true;
}

/// Angles that differ by whole turns are equal.
MATCHER_P2(AngleNear, expected, tolerance, "") {
    // The remainder lies between minus and plus half a turn: 6.28 against 0.01 differs by 6.27,
    // which becomes about -0.013.
    return std::abs(std::remainder(arg - expected, 6.283185307179586)) <= tolerance;
}

/// All fields equal; a fraction of NaN equals another.
MATCHER_P(SameTime, expected, "") {
    const auto fields = [](const AtTimeD& t) {
        return std::array{t.year, t.month, t.day, t.hour, t.minute, t.second};
    };
    // NaN is unequal to itself, hence the second way for fractions to match.
    return fields(arg) == fields(expected) &&
           (arg.fraction == expected.fraction ||
            (std::isnan(arg.fraction) && std::isnan(expected.fraction)));
}

inline void PrintTo(const AtTimeD& t, std::ostream* out) {
    *out << t.year << "-" << t.month << "-" << t.day << " " << t.hour << ":" << t.minute << ":"
         << t.second << " + " << t.fraction;
}
