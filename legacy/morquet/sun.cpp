/*
 * Computes where the Sun stands and how the Earth's motion shifts directions, from mission times
 * or Julian days. The routines rest on solarLongitude: the Sun's longitude gives both its place
 * and the direction in which the Earth moves. Angles go in and out as radians in single precision,
 * while the work between is mostly done in double. sun_sat_ang_ and sun_src_ang_ build on solar_
 * and aberration_ and add the angles between the Sun and the satellite's axes or a source.
 */
#include <algorithm>
#include <cmath>

#include "arithmetic/angles.h"
#include "arithmetic/day.h"
#include "attitude.h"
#include "telescopeframe.h"

using angles::radians;
using morquet::Direction;

namespace {

constexpr double j2000 = 2451545;
constexpr double missionStart = 2448987.5;  // mission time 0, one day early

/// The Sun's ecliptic longitude, from days since J2000; good to 0.01 degrees.
double solarLongitude(double days) {
    // Days before J2000 are negative, and so is what fmod leaves of them; the added turn makes it
    // positive. For -2544.5 days the mean longitude is -2227.52, then -67.52, then 292.48 degrees.
    const auto degreesAfter = [&](double start, double rate) {
        return std::fmod(start + static_cast<float>(days * rate), 360) + 360;
    };
    const double anomaly = radians(degreesAfter(357.528, 0.9856003));
    const double mean = degreesAfter(280.46, 0.9856474);
    return radians(std::fmod(mean + 1.915 * std::sin(anomaly) + 0.02 * std::sin(2 * anomaly), 360));
}

/// The Earth's speed over that of light, and the tilt of its axis.
struct Motion {
    double speed, cosTilt, sinTilt;
};
// The routines for one direction and for the satellite have constants of different epochs.
constexpr Motion forDirections{9.936705e-05, 0.9174076, 0.3979486};
const Motion forSatellite{9.9367412079964e-05, std::cos(0.40909262774913424),
                          std::sin(0.40909262774913424)};

Direction aberration(const Motion& motion, const Direction& place, double longitude) {
    constexpr double negligible = 1e-12;
    const double sinRa = std::sin(place.ra), cosRa = std::cos(place.ra),
                 sinDec = std::sin(place.dec), cosDec = std::cos(place.dec);
    // The Earth moves at a right angle to the Sun's direction, along (x, -y, -z), on an orbit
    // taken as a circle.
    const double x = std::sin(longitude), y = motion.cosTilt * std::cos(longitude),
                 z = motion.sinTilt * std::cos(longitude);
    // At longitude 90 degrees, a place at right ascension 90 and declination 0 moves by -speed,
    // about -20.5 arcsec. At a pole right ascension has no meaning, and its shift is 0.
    return {std::abs(cosDec) <= negligible ? 0 : -motion.speed / cosDec * (x * sinRa + y * cosRa),
            motion.speed * (y * sinRa * sinDec - z * cosDec - x * cosRa * sinDec)};
}

void store(const Direction& direction, double third, float* record) {
    record[0] = static_cast<float>(direction.ra);
    record[1] = static_cast<float>(direction.dec);
    record[2] = static_cast<float>(third);
}

}  // namespace

void solar_(const double* jd, float* sun) {
    const double days = *jd - j2000, longitude = solarLongitude(days);
    const double tilt = radians(23.439 - 4e-7 * days);
    // Turns the ecliptic direction about the x axis by the tilt, which gives the equatorial one.
    store(morquet::directionOf({std::cos(longitude), std::cos(tilt) * std::sin(longitude),
                                std::sin(tilt) * std::sin(longitude)}),
          longitude, sun);
}

float sep_ang_rad_(const float* ra1, const float* dec1, const float* ra2, const float* dec2) {
    return static_cast<float>(morquet::separation({*ra1, *dec1}, {*ra2, *dec2}));
}

void aberration_(const double* time, const float* ra, const float* dec, float* dra, float* ddec,
                 float* sun_lon) {
    // Mission time 0 is 2557.5 days before J2000, so 1e8 s are -1400.1 days.
    const double longitude = solarLongitude(*time / day::seconds + (missionStart - j2000));
    const Direction shift = aberration(forDirections, {*ra, *dec}, longitude);
    *dra = static_cast<float>(shift.ra);
    *ddec = static_cast<float>(shift.dec);
    *sun_lon = static_cast<float>(longitude);
}

void sun_sat_ang_(const double* time, const float* euler, float* x_axis, float* y_axis,
                  float* z_axis, float* sun, float* aberr) {
    const double jd = *time / day::seconds + missionStart;
    // Has to come first, since the aberration takes the longitude in sun[2] and the loop takes the
    // place in sun[0] and sun[1].
    solar_(&jd, sun);
    // The second Euler angle counts from the north pole, the declination from the equator.
    const Direction pointing{euler[0], angles::pi / 2 - euler[1]};
    store(aberration(forSatellite, pointing, sun[2]), sun[2], aberr);
    const rotation::Matrix axes =
        rotation::toMatrix(rotation::EulerAngles{euler[0], euler[1], euler[2]});
    float* const records[] = {x_axis, y_axis, z_axis};
    // Row i of the matrix is the satellite's axis i in the sky. Its record gets right ascension,
    // declination and the distance from the Sun.
    for (int i = 0; i < 3; ++i) {
        const Direction axis = morquet::directionOf({axes[i][0], axes[i][1], axes[i][2]});
        store(axis, morquet::separation(axis, {sun[0], sun[1]}), records[i]);
    }
}

void sun_src_ang_(const double* time, const float* ra, const float* dec, float* sun_lon,
                  float* angle) {
    // The call is made for the Sun's longitude; the shifts are dropped.
    float unusedRa = 0, unusedDec = 0;
    aberration_(time, ra, dec, &unusedRa, &unusedDec, sun_lon);
    const double longitude = *sun_lon;
    const vector3::Vector sun{std::cos(longitude), 0.917434 * std::sin(longitude),
                              0.397888 * std::sin(longitude)};
    // With these rounded constants the Sun's vector can be longer than 1 by about 2.5e-9, and acos
    // of more than 1 is NaN. The clamp gives 0 there.
    const double cosine = dot(Direction{*ra, *dec}.vector(), sun);
    *angle = static_cast<float>(std::acos(std::clamp(cosine, -1., 1.)));
}
