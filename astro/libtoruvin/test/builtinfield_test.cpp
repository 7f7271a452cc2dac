/*
 * Checks the field of the built-in coefficients against the gradient of a potential made from
 * those same coefficients, first in Cartesian and then in geodetic directions. A last test loads
 * the model for several years and checks that the year changes its name but not its coefficients.
 * The tests share the global gmodel_.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "../builtinfield.h"
#include "potential.h"
#include "toruvin.h"

using testing::ElementsAreArray;
using testing::FloatNear;
using testing::Pointwise;

namespace {

// Degree n begins at n * n - 1 and is stored as g(n, 0), g(n, 1), h(n, 1), g(n, 2) and so on. For
// g(2, 1) the index is 3 + 1 = 4, and h(2, 1) follows at 5.
double builtinG(int n, int m) {
    return toruvin::builtinCoefficients[n * n - 1 + (m ? 2 * m - 1 : 0)];
}
// Needs m of at least 1, since with 0 the index is that of g(n, 0).
double builtinH(int n, int m) { return toruvin::builtinCoefficients[n * n - 1 + 2 * m]; }

}  // namespace

TEST(BuiltinField, IsTheGradientOfThePotential) {
    const double points[][3] = {{1, 0.3, 0}, {1.1, 1.5, 2}, {1.5, 2.9, -1}, {4, 1, 5}};
    for (const auto& [r, theta, phi] : points) {
        const auto [up, south, east] = gradient(builtinG, builtinH, r, theta, phi);
        // Up and south are first combined into the part pointing away from the axis, which the
        // longitude then splits into x and y.
        const double outward = up * std::sin(theta) + south * std::cos(theta);
        const double expected[] = {outward * std::cos(phi) - east * std::sin(phi),
                                   outward * std::sin(phi) + east * std::cos(phi),
                                   up * std::cos(theta) - south * std::sin(theta),
                                   std::hypot(up, south, east)};
        const float position[] = {static_cast<float>(r * std::sin(theta) * std::cos(phi)),
                                  static_cast<float>(r * std::sin(theta) * std::sin(phi)),
                                  static_cast<float>(r * std::cos(theta))};
        float field[4];
        feldc_(position, &field[0], &field[1], &field[2], &field[3]);
        EXPECT_THAT(field, Pointwise(FloatNear(1e-6), expected)) << r << ' ' << theta;
    }
}

TEST(BuiltinField, PointsNorthAndDownAtAGeodeticPosition) {
    for (const float latitude : {-70.F, 0.F, 45.F}) {
        const float east = 100, altitude = 550;
        float found[4];
        feldg_(&latitude, &east, &altitude, &found[0], &found[1], &found[2], &found[3]);

        const int toGeocentric = 1;
        double geodetic = latitude, height = altitude, geocentric, radius;
        convrt_(&toGeocentric, &geodetic, &height, &geocentric, &radius);
        const double r = radius / 6371.2, theta = (90 - geocentric) * M_PI / 180;
        // The geodetic vertical leans away from the radius by this angle, which is zero at the
        // equator and changes sign with the hemisphere. Without it, part of the strong vertical
        // field would be missing from the north component.
        const double phi = east * M_PI / 180, tilt = (geodetic - geocentric) * M_PI / 180;
        const auto [up, southward, eastward] = gradient(builtinG, builtinH, r, theta, phi);
        const double expected[] = {-southward * std::cos(tilt) - up * std::sin(tilt), eastward,
                                   southward * std::sin(tilt) - up * std::cos(tilt),
                                   std::hypot(up, southward, eastward)};
        EXPECT_THAT(found, Pointwise(FloatNear(2e-6), expected)) << latitude;
    }
}

TEST(BuiltinField, IsNamedAfterTheYear) {
    const toruvin::BuiltinModel before = gmodel_;
    const struct {
        float year;
        // Years are cut down to a five-year step and held between 1945 and 1990, so 1954.9 still
        // belongs to 50 and 2020 gets 90. Names are padded to 12 characters.
        const char* name;
    } cases[] = {{1940, "dgrf45.dat  "},    {1945, "dgrf45.dat  "}, {1954.9F, "dgrf50.dat  "},
                 {1989.9F, "dgrf85.dat  "}, {1996, "igrf90.dat  "}, {2020, "igrf90.dat  "}};
    for (const auto& [year, name] : cases) {
        float moment = 0;
        feldcof_(&year, &moment);
        EXPECT_EQ(std::string(gmodel_.name, 12), name);
        EXPECT_EQ(gmodel_.year, year);
        EXPECT_EQ(moment, 0.30192158F);
        EXPECT_THAT(gmodel_.coefficients, ElementsAreArray(before.coefficients));
    }
    EXPECT_FLOAT_EQ(gmodel_.coefficients[1], 0.148335F);
}
