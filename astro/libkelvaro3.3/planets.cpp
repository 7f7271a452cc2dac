/*
 * Computes where the Sun and the planets stand as seen from the Earth, with their apparent sizes
 * and magnitudes. Mean elements, polynomials in time, give each body's place relative to the Sun
 * in the equator of B1950, and a fixed matrix turns it to J2000. The Sun's slot holds the Earth's
 * orbit, whose reversed vector is the Sun's position; adding that to a planet's heliocentric
 * vector moves the origin to the Earth. The Sun therefore has to be done first.
 */
#include <cmath>

#include "arithmetic/angles.h"
#include "atorbit.h"
#include "atsolarsystem.h"
#include "b1950.h"

using angles::twoPi;

namespace {

/// A mean element as a polynomial in tropical centuries from B1950.
struct Element {
    double start, rate, change;

    double at(double t) const { return start + (rate + change * t) * t; }
};

/// Referred to the ecliptic and equinox of B1950; angles in radians, lengths in astronomical units.
struct Orbit {
    double semiMajorAxis;
    double radius;     ///< of the body, in km
    double magnitude;  ///< at one astronomical unit from the Sun and the Earth
    // The perihelion is measured from the ascending node, not from the equinox: heliocentric turns
    // by it before inclination and node come in.
    Element eccentricity, meanAnomaly, perihelion, node, inclination;
};

// The position in this table is the index in the arrays of atPlanet, and AT_SUN must point to the
// Earth's orbit. The braces fill Orbit by position.
constexpr Orbit orbits[AT_PLANETS] = {
    // Mercury
    {0.3870986011,
     2439,
     1.16,
     {0.20562411, 2.042e-5, -3e-8},
     {-0.729180963, 2608.731797, 8.242e-8},
     {0.505094601, 0.00498049095, 1.33324e-6},
     {0.833197496, -0.0021919881, -1.57564e-6},
     {0.122238982, -0.00010510761, 1.454e-8}},
    // Venus
    {0.72333162836,
     6052,
     -4.0,
     {0.00679676, -4.773e-5, -9e-8},
     {-0.848503209, 1021.306597, 2.259232e-5},
     {0.953579254, 0.00499862298, -2.077911e-5},
     {1.330454065, -0.00485584535, -1.78896e-6},
     {0.059237299, -1.798659e-5, -5.6723e-7}},
    // The Sun: the orbit is the Earth's
    {1.00000023,
     695989,
     -26.55,
     {0.01673012, -4.192e-5, -1.3e-7},
     {-0.036149841, 628.288592, -2.876525e-6},
     {-1.262568078, 0.0097864, -2.55497e-6},
     {3.044140013, -0.00421225519, 2.0847e-7},
     {0, 0.00022713521, -2.618e-7}},
    // Mars
    {1.523688174,
     3397,
     -1.3,
     {0.09335426, 9.056e-5, -7e-8},
     {-3.326348457, 334.0465218, 3.08342e-6},
     {4.991059739, 0.01288077229, 7.98973e-6},
     {0.858200646, -0.00514920611, -1.107314e-5},
     {0.032288058, -0.00014539562, -3.9755e-7}},
    // Jupiter
    {5.202833481,
     71398,
     -8.93,
     {0.04827062, 4.7756e-5, -2.2676e-5},
     {5.28677165, 52.96844784, 9.996858e-5},
     {-1.50945736, -0.00017239975, 1.885925e-5},
     {1.741507757, 3.204618e-5, 9.40539e-6},
     {0.0228307, 7.8055e-7, 3.6991e-7}},
    // Saturn
    {9.538762055,
     60000,
     -8.68,
     {0.05604508, -2.5595e-5, -1.6172e-5},
     {1.165262433, 21.328205912, -0.00054580324},
     {-0.38321152, 0.00042707237, 0.00026548394},
     {1.980742073, 3.005845e-5, -5.657776e-5},
     {0.043422822, 8.69756e-6, 3.56623e-6}},
    // Uranus
    {19.19139128,
     25400,
     -6.85,
     {0.04613734, -4.8118e-5, -1.5396e-5},
     {-1.273611261, 7.479637598, 0.00082743151},
     {1.716582467, -0.00237485982, -0.00081424458},
     {1.28641873, 0.0006429559, 3.975476e-6},
     {0.013501673, -1.72933e-5, -8.7412e-7}},
    // Neptune
    {30.06106906,
     24300,
     -7.05,
     {0.00971449, 0.001095407, 0.000362034},
     {2.724754505, 3.994465294, 0.0483557044},
     {-1.62194737, -0.18123685121, -0.048352097},
     {2.290559396, 4.467073e-5, -1.844231e-5},
     {0.03096505, -3.001e-6, 3.6216e-7}},
    // Pluto
    {39.52940243,
     1500,
     -1.0,
     {0.24824802, 0.000497082, 0.000563208},
     {-0.999328454, 2.553487672, 0.00686515565},
     {1.977072713, -0.01828324506, -0.00676126008},
     {1.913508742, 1.027805e-5, 5.6820159e-5},
     {0.29929226, 0.00015198909, 5.269925e-5}},
};

/// In the mean equator and equinox of B1950.
AtVect heliocentric(const Orbit& orbit, double centuries) {
    // Of the angle between ecliptic and equator in B1950, matching the frame of the elements.
    constexpr double cosObliquity = 0.9174369375, sinObliquity = 0.3978812206;
    const double perihelion = orbit.perihelion.at(centuries), node = orbit.node.at(centuries);
    const double inclination = orbit.inclination.at(centuries);
    const double cosPerihelion = std::cos(perihelion), sinPerihelion = std::sin(perihelion);
    const double cosNode = std::cos(node), sinNode = std::sin(node);
    const double cosInclination = std::cos(inclination), sinInclination = std::sin(inclination);

    const double e = orbit.eccentricity.at(centuries);
    // Kepler's equation converges best without whole turns.
    const double meanAnomaly = orbit.meanAnomaly.at(centuries);
    // Truncation keeps the sign, so what atKepler gets lies between minus one turn and one turn.
    // For Venus at half a century the mean anomaly is about 509.805; 81 whole turns are 508.938,
    // and 0.867 remains.
    double anomaly;
    atKepler(meanAnomaly - twoPi * std::trunc(meanAnomaly / twoPi), e, &anomaly);
    // In the orbit's plane, towards the perihelion and a quarter turn ahead of it; then from the
    // ascending node.
    const double p = orbit.semiMajorAxis * (std::cos(anomaly) - e);
    const double q = orbit.semiMajorAxis * std::sqrt(1 - e * e) * std::sin(anomaly);
    // The turn by the perihelion, within the orbit's plane; both parts are still in astronomical
    // units.
    const double alongNode = p * cosPerihelion - q * sinPerihelion;
    const double ahead = p * sinPerihelion + q * cosPerihelion;

    // Tilts the plane by the inclination around the line of nodes and then turns that line away
    // from the equinox.
    const double x = alongNode * cosNode - ahead * cosInclination * sinNode;
    const double y = alongNode * sinNode + ahead * cosInclination * cosNode;
    const double z = ahead * sinInclination;
    // The x axis points to the equinox, which lies in both planes, so going from ecliptic to
    // equator changes only y and z.
    return {x, cosObliquity * y - sinObliquity * z, sinObliquity * y + cosObliquity * z};
}

// The angle of the body's radius, not of its diameter, in radians; the distance is in astronomical
// units.
double apparentRadius(const Orbit& orbit, double distance) {
    constexpr double kmPerAstronomicalUnit = 149597870;
    return std::atan(orbit.radius / (kmPerAstronomicalUnit * distance));
}

}  // namespace

int atPlanet(double mjd, AtVect position[AT_PLANETS], double size[AT_PLANETS],
             double magnitude[AT_PLANETS]) {
    const AtRotMat& toJ2000 = kelvaro::fromB1950();
    const double days = mjd - kelvaro::mjdB1950;
    // The first factor is one over 36524.22, the days of a tropical century; the second lets the
    // unit drift slightly with time. Dates before B1950 give negative centuries.
    const double centuries = days * (2.737909288e-5 + 1.26013e-17 * days);

    const AtVect earth = heliocentric(orbits[AT_SUN], centuries);
    const AtVect sun{-earth.x, -earth.y, -earth.z};
    // The loop adds this vector to each planet's, so it must be in J2000 before the loop starts.
    atRotVect(&toJ2000, &sun, &position[AT_SUN]);
    size[AT_SUN] = apparentRadius(orbits[AT_SUN], atNorm(&earth));
    magnitude[AT_SUN] = orbits[AT_SUN].magnitude;

    for (int i = 0; i < AT_PLANETS; ++i) {
        if (i == AT_SUN) continue;
        const AtVect fromSun = heliocentric(orbits[i], centuries);
        AtVect turned;
        atRotVect(&toJ2000, &fromSun, &turned);
        // From the Earth to the Sun and on to the planet, both in J2000.
        atAddVect(&turned, &position[AT_SUN], &position[i]);
        const double distance = atNorm(&position[i]);
        size[i] = apparentRadius(orbits[i], distance);
        // Brightness falls with the square of both distances, which makes five times the logarithm
        // of their product. Mars at 1.5 from the Sun and 0.5 from the Earth gets -1.3 + 5 *
        // log10(0.75), about -1.92. The phase doesn't enter.
        magnitude[i] = orbits[i].magnitude + 5 * std::log10(atNorm(&fromSun) * distance);
    }
    return 0;
}
