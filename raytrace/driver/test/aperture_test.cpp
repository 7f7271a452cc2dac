/*
 * Tests how an aperture is made from the 'annulus' and 'rectangle' texts, and how points are drawn
 * in it. All tests use one small housing with radii of 50 and 100 mm, so the expected areas can be
 * worked out by hand. They cover the choice between annulus and rectangle with its area, the
 * messages for bad input, and the spread of random points.
 */
#include "aperture.h"

#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

#include "libqorgen_1.0/qorrandom.h"

using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

// The default rectangle has no size, which leaves the annulus in force.
Aperture apertureFor(const std::string& annulus, const std::string& rectangle = "0 0 0 0") {
    model::Param param;
    param.m_annulus = annulus;
    param.m_rectangle = rectangle;
    model::Telescope telescope;
    telescope.m_general.m_innerhousingradius = 50;
    telescope.m_general.m_outerhousingradius = 100;
    telescope.m_zLevels = {5700};
    return makeAperture(param, telescope);
}

// From pi * (100 * 100 - 50 * 50) mm^2, divided by 100.
constexpr double ring = std::numbers::pi * 75;  // cm^2

}  // namespace

TEST(Aperture, HasItsArea) {
    // Radii of -1, or beyond the housing, become the housing's own. The fourth case spans 20 of
    // 360 degrees between 60 and 80 mm: pi * 28 / 18. A rectangle of 10 by 20 mm has 2 cm^2. In
    // the last case the outer radius is given, and the annulus is expected although the rectangle
    // would fit inside.
    const struct {
        const char *annulus, *rectangle;
        bool isAnnulus;
        double area;
    } cases[] = {
        {"-1 -1 0 360", "0 0 0 0", true, ring},
        {"-1 500 0 90", "0 0 0 0", true, ring / 4},
        {"-1 0 -45 45", "0 0 0 0", true, ring / 4},
        {"60 80 350 370", "0 0 0 0", true, std::numbers::pi * 28 / 18},
        {"-1 -1 0 360", "70 0 10 20", false, 2},
        {"-1 -1 -45 45", "70 0 10 20", false, 2},
        {"-1 -1 90 180", "-5 70 10 20", false, 2},  // up to the sector's edges
        {"-1 -1 0 90", "5 70 10 20", false, 2},
        {"-1 -1 90 180", "-70 5 10 10", false, 1},
        {"-1 -1 0 360", "0 0 10 20", true, ring},        // in the central hole
        {"-1 -1 90 180", "70 0 10 20", true, ring / 4},  // outside the azimuths
        {"-1 90 0 360", "70 0 10 20", true, std::numbers::pi * 56},
    };
    for (const auto& [annulus, rectangle, isAnnulus, area] : cases) {
        const Aperture aperture = apertureFor(annulus, rectangle);
        EXPECT_EQ(aperture.m_isAnnulus, isAnnulus) << annulus << ", " << rectangle;
        EXPECT_NEAR(aperture.m_geometricAreaSqcm, area, 1e-9) << annulus << ", " << rectangle;
    }
}

TEST(Aperture, RefusesAnglesAndRadiiInTheWrongOrder) {
    const char* const angles = "must be larger than the first, by at most 360 degrees";
    // In the fourth case the outer radius becomes the housing's 100, so equal radii are refused as
    // well.
    const struct {
        const char *annulus, *message;
    } cases[] = {{"-1 -1 90 0", angles},
                 {"-1 -1 90 90", angles},
                 {"-1 -1 0 361", angles},
                 {"100 -1 0 360", "Cannot have outer radius less than inner radius."},
                 {"50 100 0", "needs four numbers"}};
    for (const auto& [annulus, message] : cases)
        EXPECT_THAT([&] { apertureFor(annulus); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)))
            << annulus;
}

TEST(Aperture, PointsFillItEvenly) {
    qorgen::seedRandom(1);
    const Aperture aperture = apertureFor("-1 -1 -45 45");
    const int points = 20000;
    int inner = 0, left = 0;
    for (int i = 0; i < points; ++i) {
        const model::CartesianCoord point = drawPoint(aperture);
        const double radius = std::hypot(point.x, point.y);
        EXPECT_EQ(point.z, 5700);
        ASSERT_GE(radius, 50 - 1e-9);
        ASSERT_LE(radius, 100 + 1e-9);
        // Between -45 and 45 degrees |y| is at most x; the small margin allows for rounding at the
        // edges.
        ASSERT_LE(std::fabs(point.y), point.x + 1e-4);
        inner += radius < 75;
        left += point.y > 0;
    }
    // Even filling goes by area, so 3125 / 7500 = 0.417 of the points lie within 75 mm, where
    // evenly drawn radii would give a half. The tolerance is about four standard deviations for
    // 20000 points.
    EXPECT_NEAR(1.0 * inner / points, (75. * 75 - 2500) / 7500, 0.015);
    EXPECT_NEAR(1.0 * left / points, 0.5, 0.015);
}
