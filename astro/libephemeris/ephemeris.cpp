/*
 * Turns a date into a longitude, from which the other two functions derive the Sun's direction and
 * the Earth's velocity on a tilted circle.
 */
#include "ephemeris.h"

#include <cmath>
#include <numbers>

namespace {

constexpr double twoPi = 2 * std::numbers::pi;
constexpr double cosObliquity = 0.9174076, sinObliquity = 0.3979486;

}  // namespace

double earth_longitude(double mjd) {
    const double days = mjd - 51545.5;
    const double anomaly = std::fmod(6.24004 + 0.01720197 * days, twoPi) + 0.109662;
    const double meanLongitude = std::fmod(4.89495 + 0.01720279 * days, twoPi);
    // fmod keeps its dividend's sign, so meanLongitude can be negative for early dates; the added
    // turn makes up for it.
    return twoPi + meanLongitude + 0.03342 * std::sin(anomaly) + 0.0003491 * std::sin(2 * anomaly);
}

void sun_position(double longitude, double direction[3]) {
    direction[0] = std::cos(longitude);
    direction[1] = cosObliquity * std::sin(longitude);
    direction[2] = sinObliquity * std::sin(longitude);
}

double earth_velocity(double longitude, double direction[3]) {
    // This is sun_position differentiated by longitude.
    direction[0] = -std::sin(longitude);
    direction[1] = cosObliquity * std::cos(longitude);
    direction[2] = sinObliquity * std::cos(longitude);
    return 9.936741208021049e-05;
}
