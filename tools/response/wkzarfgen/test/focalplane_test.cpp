/*
 * Checks focalPosition() for three pointings, among them one with the source across right
 * ascension 0 and one at declination 80.
 */
#include "focalplane.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace wkzarfgen;

TEST(FocalPosition, IsTheTangentPlaneTurnedByTheRoll) {
    // xi and eta (degrees) are standard coordinates about the pointing, xi towards the east, from
    // an independent gnomonic projection.
    constexpr double arcminPerDegree = 0.029466 / 0.0004911;
    const struct {
        SkyPosition source, nominal;
        double roll, xi, eta;
    } cases[] = {
        {{83.6, 22.0}, {83.63, 22.01}, 0, -0.0278155180673, -0.00999727218416},
        {{0.05, -30.1}, {359.95, -30.0}, 90, 0.086515328632, -0.100037965099},
        {{200, 80.2}, {201, 80.0}, -35.5, -0.170202660953, 0.201464483179},
    };
    for (const auto& [source, nominal, roll, xi, eta] : cases) {
        const FocalPosition place = focalPosition(source, nominal, roll);
        const double angle = roll * 3.14159265358979324 / 180;
        // East is towards negative x. At a roll of 90 the rotation turns (x, y) into (-y, x), so
        // the second case, with x = -5.19 and y = -6.00, is expected at (6.00, -5.19).
        const double x = -xi * arcminPerDegree, y = eta * arcminPerDegree;
        EXPECT_NEAR(place.x, std::cos(angle) * x - std::sin(angle) * y, 1e-6) << source.ra;
        EXPECT_NEAR(place.y, std::sin(angle) * x + std::cos(angle) * y, 1e-6) << source.ra;
    }
}
