/*
 * Computes the Moon's place, apparent size, phase and distance for a Modified Julian Day. The time
 * first becomes a set of mean arguments, and each trigonometric series is then summed over that
 * same set. The sums are a squared distance and two offsets in Earth radii; they give a
 * rectangular vector of date, which atPrecession takes to J2000.
 */
#include <cmath>

#include "arithmetic/angles.h"
#include "atframes.h"
#include "atsolarsystem.h"
#include "moonseries.h"

using kelvaro::MoonTerm, angles::radiansPerDegree, angles::twoPi;

namespace {

constexpr double earthRadius = 6378.137, moonRadius = 1738;

/// Mean arguments in radians.
struct Arguments {
    double centuries;  ///< since the start of 1900
    double anomaly, sunAnomaly, latitude, elongation, node, longitude, earth, venus;
};

Arguments argumentsAt(double mjd) {
    // MJD 15019.5 is noon on 31 December 1899; at mjd 51544.5 t is 36525 / 36525 = 1.
    const double t = (mjd - 15019.5) / 36525;
    const auto radians = [t](double start, double rate, double change) {
        return (start + (rate + change * t) * t) * radiansPerDegree;
    };
    // The braces fill Arguments by position, so this order must stay that of its fields.
    return {t,
            radians(296.1044608, 477198.849108, 0.009192),
            radians(358.475833, 35999.04975, -0.00015),
            radians(11.250889, 483202.02515, -0.003211),
            radians(350.737486, 445267.114217, -0.001436),
            radians(259.183275, -1934.142008, 0.002078),
            radians(270.434164, 481267.883142, -0.001133),
            radians(98.998753, 35999.372886, 0),
            radians(342.767053, 58519.211911, 0.00031)};
}

template <class Series>
double sum(const Series& series, const Arguments& mean, double (*wave)(double)) {
    double total = 0;
    for (const MoonTerm& term : series) {
        const auto& [l, sun, f, d, node] = term.multiples;
        const double angle = l * mean.anomaly + sun * mean.sunAnomaly + f * mean.latitude +
                             d * mean.elongation + node * mean.node;
        total += term.coefficient * (term.growsWithTime ? mean.centuries : 1) * wave(angle);
    }
    return total;
}

}  // namespace

int atMoon(double mjd, AtVect* position, double* size, double* phase, double* distance) {
    const Arguments mean = argumentsAt(mjd);
    const double square = 3649.33705 + sum(kelvaro::squaredDistance, mean, std::cos);
    const double across = sum(kelvaro::acrossMeridian, mean, std::sin) -
                          0.00157 * std::sin(mean.anomaly + 16 * mean.earth - 18 * mean.venus);
    const double north = sum(kelvaro::northOfEquator, mean, std::sin);

    // Taking the squared height over the equator from the squared distance leaves the squared
    // distance from the Earth's axis.
    const double fromAxis = std::sqrt(square - north * north);
    // across / fromAxis is the sine of the angle by which the Moon stands off the meridian of its
    // mean longitude.
    const double longitude = mean.longitude + std::asin(across / fromAxis);
    const AtVect ofDate{earthRadius * fromAxis * std::cos(longitude),
                        earthRadius * fromAxis * std::sin(longitude), earthRadius * north};
    atPrecession(mjd, &ofDate, 51544.5, position);
    *distance = earthRadius * std::sqrt(square);
    *size = std::atan(moonRadius / *distance);
    *phase = std::fmod(mean.elongation, twoPi);
    return 0;
}
