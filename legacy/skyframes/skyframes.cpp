/*
 * Converts between angles and unit vectors, and builds the matrices that carry such vectors from
 * one frame to another. A caller makes a vector from longitude and latitude, multiplies it by a
 * matrix and reads the angles back.
 */
#include "skyframes.h"

#include <cmath>

#include "arithmetic/angles.h"

namespace skyframes {

vector3::Vector direction(double longitude, double latitude) {
    const double lon = angles::radians(longitude), lat = angles::radians(latitude);
    return {std::cos(lat) * std::cos(lon), std::cos(lat) * std::sin(lon), std::sin(lat)};
}

double longitude(const vector3::Vector& direction) {
    return angles::wrapped(angles::degrees(std::atan2(direction.y, direction.x)), 360);
}

// Using atan2 with the length in the plane, and not asin of z, makes the vector's length drop out.
double latitude(const vector3::Vector& direction) {
    return angles::degrees(std::atan2(direction.z, std::hypot(direction.x, direction.y)));
}

// The third column is where the z axis goes. With b = 0 only a turn by a + c about z remains.
rotation::Matrix eulerTurn(double a, double b, double c) {
    const double sa = std::sin(a), ca = std::cos(a), sb = std::sin(b), cb = std::cos(b);
    const double sc = std::sin(c), cc = std::cos(c);
    return {{{ca * cc - sa * cb * sc, -ca * sc - sa * cb * cc, sa * sb},
             {sa * cc + ca * cb * sc, ca * cb * cc - sa * sc, -ca * sb},
             {sb * sc, sb * cc, cb}}};
}

// Built at the first call and then shared. The angles put the galactic pole at right ascension
// 282.25 - 90 = 192.25 and declination 90 - 62.6 = 27.4.
const rotation::Matrix& galacticTo1950() {
    // 282.25, 62.6 and 327 degrees
    static const rotation::Matrix matrix = eulerTurn(4.9261918136, 1.09257611, 5.707226433);
    return matrix;
}

/// The terms are arcseconds, in centuries since 1900 and between the years.
rotation::Matrix precession(double fromYear, double toYear) {
    // From 1950 to 1975, T is 0.5 and t is 0.25, which makes zeta about 576.26 and theta about
    // 501.04 arcseconds. Equal years make t 0 and the matrix the identity.
    const double T = (fromYear - 1900) / 100, t = (toYear - fromYear) / 100;
    const double zeta = (2304.253 + (1.3975 + 0.00006 * T) * T) * t +
                        (0.3023 - 0.0027 * T) * t * t + 0.018 * t * t * t;
    const double z = zeta + (0.7927 + 0.00066 * T) * t * t + 0.00032 * t * t * t;
    const double theta = (2004.685 - (0.8533 + 0.00037 * T) * T) * t +
                         (0.00037 * T - 0.4267) * t * t - 0.0418 * t * t * t;
    constexpr double unit = angles::radiansPerArcsec;
    const double sZeta = std::sin(unit * zeta), cZeta = std::cos(unit * zeta);
    const double sZ = std::sin(unit * z), cZ = std::cos(unit * z);
    const double sTheta = std::sin(unit * theta), cTheta = std::cos(unit * theta);
    // Turns by zeta about z, then by theta towards the new pole, then by z about the new axis; the
    // order matters.
    return {{{cTheta * cZeta * cZ - sZeta * sZ, -sZeta * cTheta * cZ - cZeta * sZ, -sTheta * cZ},
             {sZeta * cZ + cZeta * cTheta * sZ, cZeta * cZ - sZeta * cTheta * sZ, -sTheta * sZ},
             {cZeta * sTheta, -sZeta * sTheta, cTheta}}};
}

}  // namespace skyframes
