/// Comparisons of the library's records.
#pragma once

#include <gmock/gmock.h>

#include "kelvaro.h"

inline void PrintTo(const AtVect& v, std::ostream* out) {
    *out << "(" << v.x << ", " << v.y << ", " << v.z << ")";
}

MATCHER_P2(VectorNear, expected, tolerance, "") {
    AtVect difference;
    atSubVect(&arg, &expected, &difference);
    return atNorm(&difference) <= tolerance;
}

MATCHER_P2(MatrixNear, expected, tolerance, "") {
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
    return std::abs(std::remainder(arg - expected, 6.283185307179586)) <= tolerance;
}
