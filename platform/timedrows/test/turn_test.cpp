/*
 * Checks attitudes on the way between two turns about one axis, where the angle grows in
 * proportion to the fraction: from 10 to 50 degrees, a quarter of the way is 10 + 0.25 * 40 = 20.
 */
#include "turn.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

using rotation::Quaternion;

namespace {
/// About the axis (0.6, 0, 0.8).
Quaternion turnedBy(double degrees) {
    // A quaternion holds the sine and cosine of half the angle; as the axis has length 1, so has
    // the result.
    const double half = degrees / 2 * std::numbers::pi / 180;
    return {{0.6 * std::sin(half), 0, 0.8 * std::sin(half), std::cos(half)}};
}

Quaternion negative(Quaternion q) {
    for (double& component : q.p) component = -component;
    return q;
}

void expectSame(const Quaternion& found, const Quaternion& expected, const char* what) {
    double cosine = 0;
    for (int i = 0; i < 4; ++i) cosine += found.p[i] * expected.p[i];
    // q and -q are the same attitude, so the expected one takes the sign that brings it nearer to
    // the found one.
    for (int i = 0; i < 4; ++i)
        EXPECT_NEAR(found.p[i], std::copysign(1, cosine) * expected.p[i], 1e-15) << what;
}
}  // namespace

TEST(Turn, GoesTheShorterWayAtASteadyRate) {
    const struct {
        const char* what;
        Quaternion from, to;
        double fraction, degrees;
    } cases[] = {
        {"start", turnedBy(10), turnedBy(50), 0, 10},
        {"end", turnedBy(10), turnedBy(50), 1, 50},
        {"between", turnedBy(10), turnedBy(50), 0.25, 20},
        {"before", turnedBy(10), turnedBy(50), -0.5, -10},
        {"behind", turnedBy(10), turnedBy(50), 1.5, 70},
        {"end with the other sign", turnedBy(10), negative(turnedBy(50)), 0.25, 20},
        {"across half a turn", turnedBy(170), turnedBy(-170), 0.5, 180},
        {"no turn", turnedBy(10), turnedBy(10), 0.5, 10},
        {"no turn with the other sign", turnedBy(10), negative(turnedBy(10)), 0.5, 10},
    };
    // From 170 to -170 degrees the shorter way is 20 degrees, across 180, and not 340 back through
    // 0.
    for (const auto& [what, from, to, fraction, degrees] : cases)
        expectSame(timedrows::Turn(from, to).at(fraction), turnedBy(degrees), what);
}
