#pragma once

#include <array>

namespace toruvin {

/// An Earth-fixed position in Earth radii from a geodetic one (degrees, km).
std::array<float, 3> earthFixed(float latitude, float longitude, float altitude);

// clang-format off
/// The field of 1996 to degree 10: Schmidt semi-normalised coefficients in nT, for each degree in the
/// order g(n,0), g(n,1), h(n,1), g(n,2) and so on.
constexpr short builtinCoefficients[120] = {
    -29667, -1785, 5315,
    -2214, 3070, -2374, 1693, -464,
    1333, -2282, -263, 1246, 305, 771, -414,
    945, 788, 266, 282, -228, -417, 105, 106, -305,
    -205, 353, 47, 232, 159, -129, -154, -166, -57, -25, 98,
    67, 64, -16, 72, 77, -172, 68, 2, -58, 17, 8, -90, 33,
    83, -70, -75, 4, -27, 34, 7, 13, 14, 6, 16, 10, -23, 0, -5,
    22, -1, 16, -1, -20, -11, 7, -18, -22, 4, 12, 4, 5, -3, -16, -12, -5,
    4, 10, -21, 1, 15, -12, 10, 9, -6, -4, -6, -1, 9, 7, 9, 2, -7, -6, 2,
    -4, -4, 1, 2, 0, -5, 3, -2, 6, 4, -4, 3, 0, 1, -1, 2, 4, 3, 0, 0, -6,
};
// clang-format on

}  // namespace toruvin
