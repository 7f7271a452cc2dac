/*
 * Computes where a satellite on a circular orbit is and how fast it moves, and tabulates both at
 * even steps of time. Position and velocity are both vectors of fixed length turning in the
 * orbital plane, so one helper, inPlane(), brings either into space. orbitTable() steps through
 * the times and writes each state as vectors, as components and as elements, all from the same two
 * calls, so that the forms agree.
 */
#include "orbittable.h"

#include <cmath>
#include <numbers>

#include "missionkeywords.h"

namespace {
constexpr double gravitationalParameter = 398600.4418;  // km^3/s^2
constexpr double degree = std::numbers::pi / 180;

/// A vector of that length in the plane of the orbit, at an angle from its ascending node.
std::array<double, 3> inPlane(const CircularOrbit& orbit, double length, double degrees) {
    const double along = length * std::cos(degrees * degree);
    const double across = length * std::sin(degrees * degree);
    // The inclination tilts the part across the node line: its cosine stays level and is then
    // turned by the node, its sine becomes z.
    const double level = across * std::cos(orbit.inclination * degree);
    const double node = orbit.ascendingNode * degree;
    return {along * std::cos(node) - level * std::sin(node),
            along * std::sin(node) + level * std::cos(node),
            across * std::sin(orbit.inclination * degree)};
}
}  // namespace

double CircularOrbit::angularSpeed() const {
    return std::sqrt(gravitationalParameter / std::pow(radius, 3)) / degree;
}

std::array<double, 3> CircularOrbit::position(double time) const {
    return inPlane(*this, radius, angleAtZero + angularSpeed() * time);
}

std::array<double, 3> CircularOrbit::velocity(double time) const {
    // The angular speed is in degrees, so the factor degree is needed to get km/s: with a radius
    // of 6950 about 0.0624 degrees a second, or 7.57 km/s. On a circle the velocity points a
    // quarter turn ahead of the position.
    return inPlane(*this, radius * angularSpeed() * degree,
                   angleAtZero + angularSpeed() * time + 90);
}

FitsTable orbitTable(const CircularOrbit& orbit, double start, double stop, double interval) {
    FitsTable table("ORBIT", {{"TIME", "1D", "s"},
                              {"POSITION", "3D", "km"},
                              {"VELOCITY", "3D", "km/s"},
                              {"X", "1D", "km"},
                              {"Y", "1D", "km"},
                              {"Z", "1D", "km"},
                              {"VX", "1D", "km/s"},
                              {"VY", "1D", "km/s"},
                              {"VZ", "1D", "km/s"},
                              {"A", "1D", "km"},
                              {"E", "1D"},
                              {"I", "1D", "deg"},
                              {"AN", "1D", "deg"},
                              {"AP", "1D", "deg"},
                              {"MA", "1D", "deg"}});
    addMissionKeywords(table);
    // The interval must be above 0. A row at stop itself is included: 0 to 10 by 5 gives three
    // rows.
    for (double time = start; time <= stop; time += interval) {
        const auto [x, y, z] = orbit.position(time);
        const auto [vx, vy, vz] = orbit.velocity(time);
        // A circle has no perigee, so AP is put at the node with 0, and MA is then the angle from
        // the node.
        table.row({time, std::vector{x, y, z}, std::vector{vx, vy, vz}, x, y, z, vx, vy, vz,
                   orbit.radius, 0, orbit.inclination, orbit.ascendingNode, 0,
                   std::fmod(orbit.angleAtZero + orbit.angularSpeed() * time, 360)});
    }
    return table;
}
