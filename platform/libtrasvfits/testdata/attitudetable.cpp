/*
 * Writes the same attitudes as quaternion, Euler angles and pointing. The first two are both
 * derived through anglesOf, so the columns of a row can't drift apart.
 */
#include "attitudetable.h"

#include <cmath>
#include <numbers>

#include "missionkeywords.h"

namespace {
/// Turns about z, the new y and the new z; degrees.
struct EulerAngles {
    double phi, theta, psi;
};

// The z axis lies 90 - dec from the pole, which is the second turn. Declination 90 with roll 90
// and right ascension 0 gives no turn at all.
EulerAngles anglesOf(const Direction& direction) {
    return {direction.ra, 90 - direction.dec, 90 - direction.roll};
}
}  // namespace

std::vector<double> quaternionOf(const Direction& direction) {
    // Converts degrees to radians and halves them at once, since a quaternion holds sines and
    // cosines of half angles.
    constexpr double half = std::numbers::pi / 360;
    const auto [phi, theta, psi] = anglesOf(direction);
    const double sine = std::sin(theta * half), cosine = std::cos(theta * half);
    const double difference = (psi - phi) * half, sum = (psi + phi) * half;
    return {sine * std::sin(difference), sine * std::cos(difference), cosine * std::sin(sum),
            cosine * std::cos(sum)};
}

FitsTable attitudeTable(const std::vector<Attitude>& attitudes) {
    FitsTable table(
        "ATTITUDE",
        {{"TIME", "1D", "s"}, {"QPARAM", "4D"}, {"EULER", "3D", "deg"}, {"POINTING", "3D", "deg"}});
    addMissionKeywords(table);
    for (const auto& [time, direction] : attitudes) {
        const auto [phi, theta, psi] = anglesOf(direction);
        table.row({time, quaternionOf(direction), std::vector<double>{phi, theta, psi},
                   std::vector<double>{direction.ra, direction.dec, direction.roll}});
    }
    return table;
}
