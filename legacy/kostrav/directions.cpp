/*
 * Finds sensitivities for a direction by interpolating in a table, and smooths such a table in
 * place. map_ uses the eightfold symmetry of the trigger patterns to bring azimuth and type code
 * into the first 45 degrees together. senstv3_ calls it, picks the type mode, and interpolates
 * over inclination and then azimuth. smooth_ works on the logarithms of three azimuths at a time,
 * with fitazi_ as one of its two methods. The table's layout, with the energy interval running
 * fastest, is common to both.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <limits>

#include "arithmetic/angles.h"
#include "enter.h"
#include "kostrav.h"
#include "sensitivitytable.h"

using namespace kostrav;

namespace {

/// The patterns of triggers that count as a type mode, from code 1 on. A bit stands for a
/// direction.
constexpr int patterns[] = {
    511, 479, 383, 509, 503, 471, 351, 381, 501, 455, 463, 415, 287, 319, 382, 380, 508, 505,
    497, 499, 487, 399, 318, 504, 483, 391, 271, 286, 316, 376, 496, 481, 451, 263, 284, 368,
    449, 387, 270, 312, 480, 131, 135, 7,   15,  14,  30,  28,  60,  56,  120, 112, 240, 224,
    225, 193, 195, 3,   6,   12,  24,  48,  96,  192, 129, 2,   8,   32,  128, 1,   4,   16,
    64,  0,   255, 510, 254, 495, 239, 494, 238, 507, 251, 447, 191, 443, 187};
constexpr int allDirections = 511;

struct Direction {
    int x, y;
    bool operator==(const Direction&) const = default;
};
// The index of a direction is its bit in a pattern: eight neighbours in steps of 45 degrees, then
// the centre as bit 8. Reordering them would change the meaning of all patterns.
constexpr std::array<Direction, 9> directions{
    {{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}, {0, -1}, {1, -1}, {0, 0}}};

/// How an eighth of azimuth, from 1 on, lies to the first.
Direction folded(Direction d, int sector) {
    // Odd sectors are turned back by a multiple of 90 degrees, even ones are mirrored. map_ does
    // the same to the angle, so the two have to stay in step.
    switch (sector) {
        case 2:
            return {d.y, d.x};
        case 3:
            return {d.y, -d.x};
        case 4:
            return {-d.x, d.y};
        case 5:
            return {-d.x, -d.y};
        case 6:
            return {-d.y, -d.x};
        case 7:
            return {-d.y, d.x};
        case 8:
            return {d.x, -d.y};
        default:
            return d;
    }
}

// Starts with all bits set and clears the place to which each missing direction moves. Pattern 510
// lacks bit 0, which is (1, 0); in sector 3 that becomes (0, -1), bit 6, so the result is 511 - 64
// = 447.
int foldedPattern(int pattern, int sector) {
    int result = allDirections;
    for (std::size_t bit = 0; bit < directions.size(); ++bit) {
        if (pattern >> bit & 1) continue;
        const auto place = std::ranges::find(directions, folded(directions[bit], sector));
        result &= ~(1 << (place - directions.begin()));
    }
    return result;
}

constexpr double inclinationStep = 5, azimuthStep = 22.5;

/// The table's type mode for a code; 0 when it holds none.
int tabledMode(int code, int caltbl) {
    // With this table the code doesn't matter: even an unknown one gets the last mode.
    if (caltbl == 5) return typeModes;
    // Above 14 the codes are shifted, so code 20 is looked up as mode 7.
    const int mode = caltbl > 14 ? code - 13 : code;
    return mode >= firstMode(caltbl) && mode <= typeModes ? mode : 0;
}

// Falls in a straight line from 1 at 40 degrees to 0.1 at 60, with 0.55 at 50, and has no jump at
// either end.
double attenuation(double theta) {
    if (theta < 40) return 1;
    return theta <= 60 ? 1 - 0.9 * (theta - 40) / 20 : 0.1;
}

/// Logarithms of three azimuths' values, put back when they were changed. Without a logarithm
/// nothing is done.
template <typename Change>
void changeLogarithms(std::array<float*, 3> values, Change change) {
    float logarithms[3];
    for (int i = 0; i < 3; ++i) {
        // Written this way the test also catches NaN. One such value leaves all three untouched,
        // since nothing is stored before the second loop.
        if (!(*values[i] > 0)) return;
        logarithms[i] = std::log10(*values[i]);
    }
    change(logarithms);
    for (int i = 0; i < 3; ++i) *values[i] = std::pow(10.f, logarithms[i]);
}

}  // namespace

// x may lie outside x1 to x2, which extrapolates the same line. x1 and x2 must differ.
void intrpl_(float* y, const float* x, const float* x1, const float* x2, const float* y1,
             const float* y2) {
    enter(__func__);
    *y = *y1 + (*y2 - *y1) / (*x2 - *x1) * (*x - *x1);
}

void map_(const float* theta, const float* phi, const int* code, float* foldedTheta,
          float* foldedPhi, int* foldedCode) {
    enter(__func__);
    const double azimuth = angles::wrapped(*phi, 360);
    // Azimuth 80 is in sector 2 and is mirrored to 90 - 80 = 10; azimuth 100 is in sector 3 and is
    // turned to 100 - 90 = 10.
    const int sector = static_cast<int>(azimuth / 45) + 1;
    const double inQuarter = azimuth - 90 * ((sector - 1) / 2);
    const int pattern = *code >= 1 && *code <= std::ssize(patterns) ? patterns[*code - 1] : -1;
    *foldedTheta = *theta;
    *foldedPhi = static_cast<float>(sector % 2 == 1 ? inQuarter : 90 - inQuarter);
    // foldedCode is written only when the code is known and the folded pattern is in the list, so
    // a caller has to give it a value beforehand.
    const auto place = std::ranges::find(patterns, foldedPattern(pattern, sector));
    if (pattern >= 0 && place != std::end(patterns))
        *foldedCode = static_cast<int>(place - patterns) + 1;
}

void senstv3_(const int* count, const int* code, const float* theta, const float* phi,
              const float* sensitivity, float* values, const int* caltbl) {
    float foldedTheta = 0, foldedPhi = 0;
    int foldedCode = *code;
    map_(theta, phi, code, &foldedTheta, &foldedPhi, &foldedCode);
    // Comes after map_, which would otherwise leave its own name in id_.
    enter(__func__);
    const int mode = tabledMode(foldedCode, *caltbl);
    if (mode == 0 || !std::isfinite(*theta) || !std::isfinite(*phi)) {
        std::fill_n(values, std::max(*count, 0), std::numeric_limits<float>::quiet_NaN());
        return;
    }
    const int azimuths = azimuthCount(*caltbl);
    // Table 5 is read over the full circle, with planes 0 to 15; the others use the folded
    // azimuth, which reaches from plane 0 to plane 2.
    const double azimuth = (*caltbl == 5 ? angles::wrapped(*phi, 360) : foldedPhi) / azimuthStep;
    // Directions beyond the last plane take its value, which attenuation then lowers. The lower
    // plane is at most the last but one, so that a plane above it exists.
    const double inclination = std::clamp<double>(*theta / inclinationStep, 0, inclinations - 1);
    // The planes on both sides; behind the last azimuth comes the first.
    const int lower = std::min(static_cast<int>(inclination), inclinations - 2);
    // At exactly 45 degrees the quotient is 2. With three planes, left stays 1 and right becomes 2
    // with full weight, instead of wrapping to plane 0.
    const int left =
        azimuths == 3 ? std::min(static_cast<int>(azimuth), 1) : static_cast<int>(azimuth);
    // With 16 planes, azimuth 350 lies at 15.56, between planes 15 and 0.
    const int right = (left + 1) % azimuths;
    for (int k = 0; k < *count; ++k) {
        const auto at = [&](int inclinationPlane, int azimuthPlane) -> double {
            // count is also the stride between cells, so it must be the number of intervals the
            // table was filled with.
            return sensitivity[k + *count * cellOf(mode, inclinationPlane, azimuthPlane)];
        };
        const auto between = [&](int azimuthPlane) {
            return std::lerp(at(lower, azimuthPlane), at(lower + 1, azimuthPlane),
                             inclination - lower);
        };
        values[k] = static_cast<float>(attenuation(*theta) *
                                       std::lerp(between(left), between(right), azimuth - left));
    }
}

void fitazi_(float* values) {
    enter(__func__);
    const float mean = (values[0] + values[1] + values[2]) / 3;
    // The least-squares line through three equally spaced points has this slope and passes through
    // the mean in the middle: 1, 2, 6 become 0.5, 3, 5.5.
    const float step = (values[2] - values[0]) / 2;
    for (int i = 0; i < 3; ++i) values[i] = mean + static_cast<float>(i - 1) * step;
}

void smooth_(const int* mode, float* sensitivity, const int* intervals, const int* modes,
             const int* inclinationCount) {
    const auto at = [&](int interval, int typeMode, int inclination, int azimuth) {
        return sensitivity + interval +
               static_cast<std::size_t>(*intervals) *
                   (typeMode +
                    static_cast<std::size_t>(*modes) * (inclination + *inclinationCount * azimuth));
    };
    const auto average = [](float* values) {
        // Applied to logarithms this is the geometric mean: 1, 10 and 100 all become 10.
        std::fill_n(values, 3, (values[0] + values[1] + values[2]) / 3);
    };
    // Starts at the second type mode; the first is left as it is.
    for (int j = 1; j < *modes; ++j)
        for (int i = 0; i < *intervals; ++i) {
            if (*mode == 0 && *inclinationCount > 2)
                std::printf(" smooth:%9.2f%9.2f%9.2f\n", *at(i, j, 2, 0), *at(i, j, 2, 1),
                            *at(i, j, 2, 2));
            // Only the second and third inclinations are smoothed, or fewer if the table has
            // fewer.
            for (int plane = 1; plane < std::min(3, *inclinationCount); ++plane) {
                const std::array values{at(i, j, plane, 0), at(i, j, plane, 1), at(i, j, plane, 2)};
                if (*mode == 1) changeLogarithms(values, average);
                if (*mode == 0) changeLogarithms(values, fitazi_);
            }
        }
    // Comes last because fitazi_ records its own name.
    enter(__func__);
}
