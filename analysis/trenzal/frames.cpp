/*
 * Turns sky positions into unit vectors and matrices of axes, and these back into positions or
 * Euler angles. A matrix has one axis per row, so multiplying it with a vector gives the vector's
 * components along those axes. PolarDetFrame joins the other functions: it builds the detector's
 * matrix, reads the pointing and the roll from it and then places a position in that frame.
 */
#include "frames.h"

#include <algorithm>
#include <cmath>

#include "arithmetic/angles.h"

namespace {

constexpr double tolerance = 1e-12;

/// The angle whose cosine this is, which rounding may have taken past 1.
double angleOf(double cosine) { return std::acos(std::clamp(cosine, -1.0, 1.0)); }

/// Whether two components give no direction; neither do those that aren't numbers.
bool isUndirected(double x, double y) {
    // The test is negated so that NaN, for which each comparison is false, counts as undirected
    // too.
    return !(std::abs(x) > tolerance || std::abs(y) > tolerance);
}

// Takes the range of atan2, -pi to pi, to 0 to 2 pi: -pi/2 becomes 3 pi/2.
double positive(double angle) { return angle < 0 ? angle + angles::twoPi : angle; }

}  // namespace

int Equat2Cart(double v[3], double ra, double dec) {
    v[0] = std::cos(dec) * std::cos(ra);
    v[1] = std::cos(dec) * std::sin(ra);
    v[2] = std::sin(dec);
    return 0;
}

int RaDec2DirCosMat(const double axes[6], double m[3][3]) {
    // Each pair fills one row: 0, 0, 90, 0, 0, 90 gives the unit matrix but for rounding.
    for (int i = 0; i < 3; ++i)
        Equat2Cart(m[i], angles::radians(axes[2 * i]), angles::radians(axes[2 * i + 1]));
    return 0;
}

int DirCosMat2RaDec(const double m[3][3], double radec[6]) {
    for (int i = 0; i < 3; ++i) {
        radec[2 * i] = angles::degrees(positive(std::atan2(m[i][1], m[i][0])));
        // The third component is the cosine of the angle from the pole, so the declination is 90
        // degrees less that angle.
        radec[2 * i + 1] = 90 - angles::degrees(angleOf(m[i][2]));
    }
    return 0;
}

int DirCosMat2EulerAng(const double m[3][3], EulerAngles* e) {
    constexpr double almostOne = 1 - tolerance;
    // With z axes that coincide, only phi + psi (or phi - psi for opposite ones) can be found, so
    // all of it goes to phi: 30 and 20 degrees at theta 0 come back as 50 and 0.
    if (std::abs(m[2][2]) > almostOne) {
        // The turns about the old and the new z are one.
        *e = {positive(std::atan2(m[0][1], m[0][0])), m[2][2] > 0 ? 0 : angles::pi, 0};
        return 0;
    }
    e->theta = angleOf(m[2][2]);
    e->phi = 0;
    // Here psi keeps what the caller had in it.
    if (isUndirected(m[2][0], m[2][1])) return 1;
    e->phi = std::atan2(m[2][0], -m[2][1]);
    e->psi = 0;
    if (isUndirected(m[0][2], m[1][2])) return 1;
    e->phi = positive(e->phi);
    e->psi = positive(std::atan2(m[0][2], m[1][2]));
    return 0;
}

int EulerAng2DirCosMat(double m[3][3], EulerAngles e) {
    const double phi = angles::radians(e.phi), theta = angles::radians(e.theta),
                 psi = angles::radians(e.psi);
    const double cosPhi = std::cos(phi), sinPhi = std::sin(phi);
    const double cosTheta = std::cos(theta), sinTheta = std::sin(theta);
    const double cosPsi = std::cos(psi), sinPsi = std::sin(psi);
    // DirCosMat2EulerAng relies on this layout: the last row gives phi, the last column psi, and
    // their common corner theta. It returns radians, though, while this function takes degrees.
    const double matrix[3][3] = {{cosPsi * cosPhi - sinPsi * cosTheta * sinPhi,
                                  cosPsi * sinPhi + sinPsi * cosTheta * cosPhi, sinPsi * sinTheta},
                                 {-sinPsi * cosPhi - cosPsi * cosTheta * sinPhi,
                                  -sinPsi * sinPhi + cosPsi * cosTheta * cosPhi, cosPsi * sinTheta},
                                 {sinPhi * sinTheta, -cosPhi * sinTheta, cosTheta}};
    std::copy_n(&matrix[0][0], 9, &m[0][0]);
    return 0;
}

int RotMatXRotMat(const double a[3][3], const double b[3][3], double c[3][3]) {
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            c[i][j] = a[i][0] * b[0][j] + a[i][1] * b[1][j] + a[i][2] * b[2][j];
    return 0;
}

int RotMatXVector(const double m[3][3], const double v[3], double w[3]) {
    for (int i = 0; i < 3; ++i) w[i] = m[i][0] * v[0] + m[i][1] * v[1] + m[i][2] * v[2];
    return 0;
}

int ChangeRefSystem(const double* v, const double m[3][3], double* theta, double* phi, double ra,
                    double dec) {
    double position[3], turned[3];
    Equat2Cart(position, ra, dec);
    RotMatXVector(m, v ? v : position, turned);
    *phi = 0;
    // Also catches a component that rounding has taken past 1, for which acos would give NaN.
    if (std::abs(turned[2]) + tolerance > 1) {
        *theta = turned[2] > 0 ? 0 : angles::pi;
        return 0;
    }
    *theta = std::acos(turned[2]);
    if (isUndirected(turned[0], turned[1])) return 2;
    *phi = std::atan2(turned[1], turned[0]);
    return 0;
}

int PolarDetFrame(double* raz, double* decz, const double axes[6], const double m[3][3],
                  double* theta, double* phi, double ra, double dec, double* roll) {
    double reference[3][3], detector[3][3], positions[6];
    RaDec2DirCosMat(axes, reference);
    // The rows of m are the detector's axes in the reference frame; the product has them in the
    // frame of the sky.
    RotMatXRotMat(m, reference, detector);
    DirCosMat2RaDec(detector, positions);
    *raz = angles::radians(positions[4]);
    *decz = angles::radians(positions[5]);
    EulerAngles angles{};
    // On this return the pointing is already set, but theta, phi and roll are not.
    if (DirCosMat2EulerAng(detector, &angles)) return 1;
    *roll = angles.psi - angles::pi / 2;
    ChangeRefSystem(nullptr, detector, theta, phi, ra, dec);
    return 0;
}
