/*
 * Converts between sky directions, attitude quaternions, rotation matrices and angles in the
 * telescope's frame. Matrices cross the exported functions as nine numbers column by column and
 * are handled inside as rows, so fromColumns and toColumns stand at the borders. A TelescopeFrame
 * chains the attitude with the shared misalignment_ matrix, which must be filled before a frame is
 * built; sat2rd_ takes the way back through align_t. Most entry points work in radians, but
 * euler2vmq_ takes and returns degrees.
 */
#include <algorithm>
#include <cmath>

#include "arithmetic/angles.h"
#include "attitude.h"
#include "stateblocks.h"
#include "telescopeframe.h"

using angles::twoPi;
using rotation::Matrix;
using vector3::Vector;

namespace {

constexpr double negligible = 1e-12;
constexpr double quarterTurn = angles::pi / 2;

// Element [i][j] comes from m[3 * j + i], so m[1] is the second row of the first column.
Matrix fromColumns(const double* m) {
    return {{{m[0], m[3], m[6]}, {m[1], m[4], m[7]}, {m[2], m[5], m[8]}}};
}

void toColumns(const Matrix& matrix, double* columns) {
    for (int j = 0; j < 3; ++j)
        for (int i = 0; i < 3; ++i) columns[3 * j + i] = matrix[i][j];
}

// Applies b first and then a. The result is a separate matrix, so matrix_mult3_ may write over one
// of its inputs.
Matrix product(const Matrix& a, const Matrix& b) {
    Matrix c{};
    for (int j = 0; j < 3; ++j) {
        const Vector column = a * Vector{b[0][j], b[1][j], b[2][j]};
        for (int i = 0; i < 3; ++i) c[i][j] = column[i];
    }
    return c;
}

// Read at each call, so a frame built earlier keeps the alignment of its time.
Matrix alignment() { return fromColumns(&misalignment_.align[0][0]); }

bool isNegligible(double a, double b) {
    return std::abs(a) <= negligible && std::abs(b) <= negligible;
}

// Never clears the flag: callers set it to 0 first and can then collect the outcome of many calls
// in it.
void raise(int* flag, bool isSet) {
    if (isSet) *flag = 1;
}

}  // namespace

Vector morquet::Direction::vector() const {
    return {std::cos(dec) * std::cos(ra), std::cos(dec) * std::sin(ra), std::sin(dec)};
}

// The vector may have any length other than 0. The right ascension is brought to the range from 0
// to a full turn, and at the poles, where it has no meaning, it is 0. Clamping keeps a rounding
// excess over 1 from making asin return NaN.
morquet::Direction morquet::directionOf(const Vector& vector) {
    const Vector unit = vector3::unit(vector);
    const double ra = isNegligible(unit.x, unit.y) ? 0 : std::atan2(unit.y, unit.x);
    return {ra < 0 ? ra + twoPi : ra, std::asin(std::clamp(unit.z, -1., 1.))};
}

double morquet::separation(const Direction& a, const Direction& b) {
    const Vector from = a.vector(), to = b.vector();
    // Stays accurate for tiny and nearly opposite angles, where the arc cosine of the dot product
    // loses digits.
    return std::atan2(vector3::length(cross(from, to)), dot(from, to));
}

// The scalar part is q[3], so (0, 0, 0, 1) gives the identity. The quaternion must have length 1,
// since the elements scale with its square. With q[2] = q[3] = 0.7071 the first row is (0, 1, 0):
// the axes turn by a quarter about the third.
Matrix morquet::directionCosines(const double* q) {
    const auto square = [&](int i) { return q[i] * q[i]; };
    const auto twice = [&](int i, int j) { return 2 * q[i] * q[j]; };
    return {{{square(0) - square(1) - square(2) + square(3), twice(0, 1) + twice(2, 3),
              twice(0, 2) - twice(1, 3)},
             {twice(0, 1) - twice(2, 3), -square(0) + square(1) - square(2) + square(3),
              twice(1, 2) + twice(0, 3)},
             {twice(0, 2) + twice(1, 3), twice(1, 2) - twice(0, 3),
              -square(0) - square(1) + square(2) + square(3)}}};
}

morquet::FlaggedAngles morquet::eulerAngles(const Matrix& m) {
    constexpr double pole = 1 - negligible;
    // With the third axis kept or reversed, phi and psi turn about the same line and cannot be
    // told apart, so phi takes the whole turn and psi is 0. This is not reported as degenerate.
    if (m[2][2] > pole) return {{std::atan2(m[0][1], m[0][0]), 0, 0}, false};
    constexpr double halfTurn = static_cast<float>(angles::pi);  // as tools know it
    if (m[2][2] < -pole) return {{std::atan2(-m[0][1], -m[0][0]), halfTurn, 0}, false};
    FlaggedAngles found{{0, std::acos(m[2][2]), 0}, false};
    const auto azimuth = [&](double y, double x) {
        // Away from the poles a true rotation has no two such small elements here, so the flag
        // marks a matrix that is not a rotation.
        if (!isNegligible(x, y)) return std::atan2(y, x);
        found.isDegenerate = true;
        return 0.;
    };
    found.phi = azimuth(m[2][1], m[2][0]);
    found.psi = azimuth(m[1][2], -m[0][2]);
    return found;
}

morquet::TelescopeFrame::TelescopeFrame(const double* quaternion)
    : fromSky_(product(alignment(), directionCosines(quaternion))) {
    const FlaggedAngles euler = eulerAngles(fromSky_);
    isDegenerate = euler.isDegenerate;
    roll = euler.psi - quarterTurn;
    // Psi less a quarter turn can fall below minus half a turn: -170 degrees gives -260, which
    // becomes 100.
    if (roll < -angles::pi) roll += twoPi;
}

morquet::TelescopeFrame::PolarAngles morquet::TelescopeFrame::polarAngles(
    const Direction& direction) const {
    const Vector place = vector3::unit(fromSky_ * direction.vector());
    // On the axis the azimuth is undefined and reported as 0 without a flag. The margin also
    // catches a z that rounding has pushed past 1.
    if (std::abs(place.z) + negligible >= 1) return {place.z < 0 ? angles::pi : 0, 0, false};
    return {std::acos(place.z), std::atan2(place.y, place.x), isNegligible(place.x, place.y)};
}

void dir_cos_(const double* quaternion, double* matrix) {
    toColumns(morquet::directionCosines(quaternion), matrix);
}

void dir_cos_inv_(const double* quaternion, double* matrix) {
    toColumns(morquet::directionCosines(quaternion).inverse(), matrix);
}

void matrix_mult3_(const double* a, const double* b, double* c) {
    toColumns(product(fromColumns(a), fromColumns(b)), c);
}

void matrix_proj3_(const double* a, const double* v, double* w) {
    toArray(fromColumns(a) * vector3::fromArray(v), w);
}

double dot_prod_(const double* a, const double* b, const int* n) {
    double sum = 0;
    // A count of 0 or less gives 0.
    for (int i = 0; i < *n; ++i) sum += a[i] * b[i];
    return sum;
}

void cosine2euler_(const double* matrix, double* phi, double* theta, double* psi, int* flag) {
    const morquet::FlaggedAngles found = morquet::eulerAngles(fromColumns(matrix));
    *phi = found.phi;
    *theta = found.theta;
    *psi = found.psi;
    raise(flag, found.isDegenerate);
}

void euler2vmq_(const double* align, const float* phi, const float* theta, const float* psi,
                float* ra, float* dec, float* roll, int* flag) {
    const Matrix satellite = rotation::toMatrix(rotation::EulerAngles{
        angles::radians(*phi), angles::radians(*theta), angles::radians(*psi)});
    const morquet::FlaggedAngles found =
        morquet::eulerAngles(product(fromColumns(align), satellite));
    *flag = found.isDegenerate;
    const double longitude = angles::degrees(found.phi);
    *ra = static_cast<float>(longitude < 0 ? longitude + 360 : longitude);
    *dec = static_cast<float>(90 - angles::degrees(found.theta));
    // A full turn is added only when psi itself was not negative: 30 gives 300, while -30 gives
    // -120.
    const double turned = angles::degrees(found.psi) - 90;
    *roll = static_cast<float>(turned < 0 && found.psi >= 0 ? turned + 360 : turned);
}

void roll_angle_(const double* quaternion, float* roll) {
    *roll = static_cast<float>(morquet::TelescopeFrame(quaternion).roll);
}

void rd2sat_(const float* ra, const float* dec, const double* quaternion, float* theta, float* phi,
             float* roll, int* flag) {
    const morquet::TelescopeFrame frame(quaternion);
    // Right ascension and declination are taken in radians here, unlike the degrees that
    // euler2vmq_ returns.
    const auto place = frame.polarAngles({*ra, *dec});
    *theta = static_cast<float>(place.theta);
    *phi = static_cast<float>(place.phi);
    *roll = static_cast<float>(frame.roll);
    raise(flag, frame.isDegenerate || place.isDegenerate);
}

void sat2rd_(float* ra, float* dec, const double* quaternion, const float* theta,
             const float* phi) {
    // The angles are widened to double before the sines, so that these are not rounded to float as
    // well.
    const Vector place{std::sin(double{*theta}) * std::cos(double{*phi}),
                       std::sin(double{*theta}) * std::sin(double{*phi}), std::cos(double{*theta})};
    // Undoes the steps in reverse order, alignment first and then attitude. It inverts rd2sat_
    // only while align_t holds the inverse of align.
    const Matrix toSky = product(morquet::directionCosines(quaternion).inverse(),
                                 fromColumns(&misalignment_.align_t[0][0]));
    const morquet::Direction found = morquet::directionOf(toSky * place);
    *ra = static_cast<float>(found.ra);
    *dec = static_cast<float>(found.dec);
}
