/*
 * Evaluates the Earth's magnetic field from spherical harmonic coefficients. modelOf scales the
 * table once, so that feldi_ can sum the series by a recurrence from the highest degree down, and
 * fieldAt builds the field vector from the four lowest terms that are left. Point and terms pass
 * through the global __BLNK__: the point must be set before feldi_ runs, and the terms read before
 * the next evaluation overwrites them.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "builtinfield.h"
#include "toruvin.h"

namespace {

constexpr toruvin::Geometry geometry{0.017453292F, 6371.2F, 40680928, 40408588};
constexpr float dipoleMoment = 0.30192158F;

// Padded with blanks to the 12 characters that modelOf copies.
constexpr const char* names[] = {"dgrf45.dat  ", "dgrf50.dat  ", "dgrf55.dat  ", "dgrf60.dat  ",
                                 "dgrf65.dat  ", "dgrf70.dat  ", "dgrf75.dat  ", "dgrf80.dat  ",
                                 "dgrf85.dat  ", "igrf90.dat  "};

toruvin::BuiltinModel modelOf(float year) {
    toruvin::BuiltinModel model{};
    // Years fall into steps of five, held to the ends of the list: 1987 / 5 truncates to 397 and
    // gives index 8, while 1996 gives 10 and is held to 9. Only the name and the stored year
    // depend on it; the coefficients are the same for any year.
    const float epoch = std::fmin(std::fmax(std::trunc(year / 5) - 389, 0), 9);
    std::copy_n(names[static_cast<int>(epoch)], 12, model.name);
    // Degrees 1 to 10 use up exactly the 120 table entries, so a higher value would read past the
    // end.
    model.maxDegree = 10;
    model.year = year;
    const short* raw = toruvin::builtinCoefficients;
    float* next = model.coefficients + 1;
    // 1e-5 turns nT into gauss. For degree 1 the factor becomes -5e-6, so -29667 is stored as
    // 0.148335.
    double axial = -1e-5;
    for (int n = 1; n <= model.maxDegree; ++n) {
        axial *= n / 2.;
        *next++ = static_cast<float>(axial * *raw++);
        // For n = m = 1 the two square roots of 2 cancel the 0.5, and the factor equals axial.
        double factor = axial * 0.5 * std::sqrt(2.F);
        for (int m = 1; m <= n; ++m) {
            factor *= std::sqrt((n + m) / (n - m + 1.));
            *next++ = static_cast<float>(factor * *raw++);
            *next++ = static_cast<float>(factor * *raw++);
        }
    }
    return model;
}

/// One way down through the degrees. The terms of degree 0 and those of degree 1 need different
/// factors, which lowest (1 or 3) tells apart.
void descend(int lowest) {
    const float* g = gmodel_.coefficients;
    float* h = __BLNK__.terms;
    int above = gmodel_.maxDegree * gmodel_.maxDegree;  // where the terms of a degree start
    for (int width = 2 * gmodel_.maxDegree - 1; width >= lowest; width -= 2) {
        // The terms of degree n start at n * n and number 2n + 1. From degree 10 at 100 the first
        // step has width 19 and so reaches degree 9 at 81.
        const int here = above - width;
        const float factor = 2.F / static_cast<float>(width - lowest + 2);
        const float x = __BLNK__.point[0] * factor, y = __BLNK__.point[1] * factor;
        const float z = __BLNK__.point[2] * 2 * factor;
        const float* a = h + above;
        for (int m = 3; m <= width - 2; m += 2) {
            h[here + m + 1] = g[here + m + 1] + z * a[m + 1] + x * (a[m + 3] - a[m - 1]) -
                              y * (a[m + 2] + a[m - 2]);
            h[here + m] =
                g[here + m] + z * a[m] + x * (a[m + 2] - a[m - 2]) + y * (a[m + 3] + a[m - 1]);
        }
        // The first pair has the axial term as its lower neighbour, which has no sine partner, so
        // the general formula does not fit. Degree 0 has no pairs at all.
        if (width > 2) {
            h[here + 2] = g[here + 2] + z * a[2] + x * a[4] - y * (a[3] + a[0]);
            h[here + 1] = g[here + 1] + z * a[1] + y * a[4] + x * (a[3] - a[0]);
        }
        h[here] = g[here] + z * a[0] + 2 * (x * a[1] + y * a[2]);
        above = here;
    }
}

/// The field along the Earth-fixed axes.
std::array<float, 3> fieldAt(const float* v) {
    const float q = 1 / (v[0] * v[0] + v[1] * v[1] + v[2] * v[2]);
    float* s = __BLNK__.point;
    // The recurrence works at the inverted point, v / r^2.
    for (int i = 0; i < 3; ++i) s[i] = v[i] * q;
    feldi_();
    const float* h = __BLNK__.terms;
    // With the axial term of degree 1 alone, h[1] = 0.148335 and a point {1, 0, 0} make radial 0,
    // and the field is 2 * 0.148335 = 0.29667 gauss along z.
    const float radial = 0.5F * h[0] + 2 * (h[1] * s[2] + h[2] * s[0] + h[3] * s[1]);
    const float scale = 2 * q * std::sqrt(q);
    return {scale * (h[2] - radial * v[0]), scale * (h[3] - radial * v[1]),
            scale * (h[1] - radial * v[2])};
}

}  // namespace

// Filled at program start, so that the field of 1996 is available without a call to initmagmod_.
toruvin::BuiltinModel gmodel_ = modelOf(1996);
toruvin::Geometry gener_ = geometry;
float dipmo_ = dipoleMoment;
toruvin::Synthesis __BLNK__;

std::array<float, 3> toruvin::earthFixed(float latitude, float longitude, float altitude) {
    const float sine = std::sin(latitude * gener_.degree);
    const float cosine = std::cos(latitude * gener_.degree);
    const float a2 = gener_.equatorialRadius2, b2 = gener_.polarRadius2;
    // At the equator d is the equatorial radius and a2 / d equals it too; at a pole d is the polar
    // radius and so is b2 / d. The altitude thus adds to the right radius at both ends.
    const float d = std::sqrt(a2 - (a2 - b2) * sine * sine);
    const float fromAxis = cosine * (altitude + a2 / d) / gener_.earthRadius;
    return {fromAxis * std::cos(longitude * gener_.degree),
            fromAxis * std::sin(longitude * gener_.degree),
            sine * (altitude + b2 / d) / gener_.earthRadius};
}

void initmagmod_() {
    gener_ = geometry;
    const float year = 1996;
    feldcof_(&year, &dipmo_);
}

void feldcof_(const float* year, float* moment) {
    gmodel_ = modelOf(*year);
    *moment = dipoleMoment;
}

void feldg_(const float* lat, const float* lon, const float* alt, float* north, float* east,
            float* down, float* total) {
    const std::array<float, 3> position = toruvin::earthFixed(*lat, *lon, *alt);
    const auto [x, y, z] = fieldAt(position.data());
    const float latitude = *lat * gener_.degree, longitude = *lon * gener_.degree;
    // The horizontal field away from the Earth's axis; together with z it is turned by the
    // latitude into north and down.
    const float outward = y * std::sin(longitude) + x * std::cos(longitude);
    *total = std::sqrt(x * x + y * y + z * z);
    *east = y * std::cos(longitude) - x * std::sin(longitude);
    *north = z * std::cos(latitude) - outward * std::sin(latitude);
    *down = -z * std::sin(latitude) - outward * std::cos(latitude);
}

void feldc_(const float* v, float* b1, float* b2, float* b3, float* b4) {
    const auto [x, y, z] = fieldAt(v);
    *b1 = x;
    *b2 = y;
    *b3 = z;
    *b4 = std::sqrt(x * x + y * y + z * z);
}

void feldi_() {
    const int highest = gmodel_.maxDegree * gmodel_.maxDegree;
    // The highest degree has nothing above it, so its terms are the coefficients themselves. Both
    // runs start from them and write only below them.
    std::copy_n(gmodel_.coefficients + highest, 2 * gmodel_.maxDegree + 1,
                __BLNK__.terms + highest);
    // The order matters: this run leaves the right h[0] but wrong terms of degree 1. The next one
    // stops at degree 1, overwrites h[1] to h[3] and leaves h[0] alone.
    descend(1);
    descend(3);
}
