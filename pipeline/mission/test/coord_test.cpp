/*
 * Checks the conversions between detector, focal plane, sky image, celestial and mirror
 * coordinates, and also aberration and mission time. Expected values come from an independent
 * projection, from going there and back, or from simple geometry. The Coordinates fixture changes
 * the built-in definition before each test, so that a conversion which ignores the sensor's turn
 * or offset shows up.
 */
#include "norvcoord.h"

#include <gmock/gmock.h>

#include <cmath>

#include "norvtime.h"

namespace {

/// The built-in definition, with the sensor turned, moved and tilted in the focal plane.
class Coordinates : public testing::Test {
protected:
    void SetUp() override {
        teldef = norv_coord_init(nullptr, "QPW0", "none");
        teldef_coord_mission& m = *teldef->mission;
        // Cosine and sine must belong to one angle: 0.36 + 0.64 = 1, so lengths are kept.
        m.cos_foc_rotd = 0.6;
        m.sin_foc_rotd = 0.8;
        m.foc_xoff = 5;
        m.foc_yoff = -7;
        const AtEuler tilt{0.3, 0.01, -0.2};
        atEulerToRM(&tilt, &m.alignment);
        // The inverse is stored separately and has to be renewed whenever the alignment changes.
        atInvRotMat(&m.alignment, &m.inverse_alignment);
    }
    void TearDown() override { norv_coord_free(teldef); }

    teldef_coord_record* teldef = nullptr;
    const AtEuler attitude{1.2, 0.7, 2.5};
    double x = 0, y = 0;
};

TEST_F(Coordinates, ProjectTheSkyAsWcsReadersDo) {
    // The pixels are astropy's, for a tangential projection with CRPIX 768.5, CDELT of the pixel's
    // angle and CROTA2 = -roll.
    const struct {
        double skyref[3], alpha, delta, x, y;
    } cases[] = {{{83.6331, 22.0145, 0}, 83.7, 22.1, 554.385866073, 1063.889682632},
                 {{83.6331, 22.0145, 30}, 83.7, 22.1, 730.766562026, 1131.372036138},
                 {{359.95, -60.5, 250}, 0.02, -60.45, 647.04722571, 597.389404177},
                 {{10, 89.9, 0}, 200, 89.95, 798.491721387, 1284.021861844}};
    for (const auto& c : cases) {
        EXPECT_EQ(norv_ecs2sky(teldef, c.skyref, c.alpha, c.delta, &x, &y), 0);
        EXPECT_NEAR(x, c.x, 1e-6) << c.alpha;
        EXPECT_NEAR(y, c.y, 1e-6) << c.alpha;
        double alpha = 0, delta = 0;
        norv_sky2ecs(teldef, c.skyref, x, y, &alpha, &delta);
        // In the third case alpha must come back as 0.02, not as 360.02.
        EXPECT_NEAR(alpha, c.alpha, 1e-9);
        EXPECT_NEAR(delta, c.delta, 1e-9);
    }
}

TEST_F(Coordinates, TellWhatIsNotInFront) {
    const double pole[3] = {0, 90, 0};
    x = y = -1;
    // A direction 90 degrees from the reference has no tangential projection, so the call gives -1
    // and leaves x alone.
    EXPECT_EQ(norv_ecs2sky(teldef, pole, 10, 0, &x, &y), -1);
    EXPECT_EQ(x, -1);
    // The opposite direction gives -12, yet x is written: its line through the tangent point meets
    // the image at the centre, 768.5.
    EXPECT_EQ(norv_ecs2sky(teldef, pole, 10, -90, &x, &y), -12);
    EXPECT_NEAR(x, 768.5, 1e-6);
    double alpha = 0, delta = 0;
    norv_det2ecs(teldef, &attitude, 500, 500, &alpha, &delta);
    x = -1;
    // Here -12 leaves x alone, unlike in norv_ecs2sky.
    EXPECT_EQ(norv_ecs2det(teldef, &attitude, alpha + 180, -delta, &x, &y), -12);
    EXPECT_EQ(x, -1);
}

TEST_F(Coordinates, ComeBackFromTheSky) {
    double skyref[3], alpha = 0, delta = 0, detx = 0, dety = 0;
    // This skyref is the direction of the attitude itself, which the comparison with the focal
    // plane below depends on.
    norv_euler2skyref(teldef, &attitude, skyref);
    AtEuler same;
    norv_skyref2euler(teldef, skyref, &same);
    EXPECT_NEAR(same.phi, attitude.phi, 1e-9);
    EXPECT_NEAR(same.theta, attitude.theta, 1e-9);
    EXPECT_NEAR(same.psi, attitude.psi, 1e-9);

    EXPECT_EQ(norv_det2ecs(teldef, &attitude, 100, 900, &alpha, &delta), 0);
    EXPECT_EQ(norv_ecs2det(teldef, &attitude, alpha, delta, &detx, &dety), 0);
    EXPECT_NEAR(detx, 100, 1e-6);
    EXPECT_NEAR(dety, 900, 1e-6);
    EXPECT_EQ(norv_det2sky(teldef, &attitude, skyref, 100, 900, &x, &y), 0);
    EXPECT_EQ(norv_sky2det(teldef, &attitude, skyref, x, y, &detx, &dety), 0);
    EXPECT_NEAR(detx, 100, 1e-6);
    EXPECT_NEAR(dety, 900, 1e-6);

    // The image about the sensor's own direction is its focal plane.
    double focx = 0, focy = 0;
    norv_det2foc(teldef, 100, 900, &focx, &focy);
    EXPECT_NEAR(x, focx, 1e-6);
    EXPECT_NEAR(y, focy, 1e-6);
    // The offsets 5 and -7 move the centre from 512.5 to 517.5 and 505.5. The turn then gives
    // 768.5 - 250.5 - 315.6 = 202.4.
    EXPECT_NEAR(focx, 768.5 + 0.6 * (100 - 517.5) - 0.8 * (900 - 505.5), 1e-9);
}

TEST_F(Coordinates, LeadFromOneSensorToAnother) {
    teldef_coord_record* other = norv_coord_init(nullptr, "QPW1", "none");
    // This point is the turned sensor's centre with its offsets, so whatever the turn it must
    // arrive at the plain centre of the other one.
    EXPECT_EQ(norv_det2det(teldef, other, 517.5, 505.5, &x, &y), 0);
    EXPECT_NEAR(x, 512.5, 1e-9);
    EXPECT_NEAR(y, 512.5, 1e-9);
    norv_coord_free(other);
}

TEST_F(Coordinates, OfTheMirrorTurnYAround) {
    // The point is 100 pixels right of 512.5 and 100 below it. Both results are 2.4, so a pixel is
    // 0.024 and y changes sign.
    norv_det2vmq(teldef, 612.5, 412.5, &x, &y);
    EXPECT_NEAR(x, 2.4, 1e-12);
    EXPECT_NEAR(y, 2.4, 1e-12);
    double theta = -1, phi = -1;
    norv_vmq_rec2pol(teldef, x, y, &theta, &phi);
    EXPECT_NEAR(theta, 2.4564416, 1e-6);  // atan(2.4 sqrt(2) / 4750)
    EXPECT_NEAR(phi, 45, 1e-12);
    norv_vmq_pol2rec(teldef, theta, phi, &x, &y);
    EXPECT_NEAR(x, 2.4, 1e-12);
    // On the axis atan2(0, -0.0) would give 180 degrees, so the centre needs an angle of 0
    // whatever the sign of its zeros.
    norv_vmq_rec2pol(teldef, -0.0, 0, &theta, &phi);
    EXPECT_EQ(theta, 0);
    EXPECT_EQ(phi, 0);
}

TEST(Aberration, MovesTheEclipticPoleByTheEarthsSpeed) {
    // The Earth moves almost at right angles to this direction all year, so the shift hardly
    // depends on the date. The tolerance leaves room for its varying speed.
    double alpha = 270, delta = 66.5607;
    EXPECT_EQ(norv_cor_aberration(1.5e8, 51544, 0.00074287037037037, &alpha, &delta), 0);
    // A step in alpha shrinks with the cosine of delta, and 3600 turns degrees into arcseconds.
    const double moved =
        std::hypot((alpha - 270) * std::cos(delta * M_PI / 180), delta - 66.5607) * 3600;
    EXPECT_NEAR(moved, 20.5, 0.4);
    norv_inv_aberration(1.5e8, 51544, 0.00074287037037037, &alpha, &delta);
    EXPECT_NEAR(alpha, 270, 1e-6);
    EXPECT_NEAR(delta, 66.5607, 1e-6);
}

TEST(MissionTime, CountsLeapSeconds) {
    ASSERT_STREQ(mission_time_init("none"), "none");
    // Null keeps the choice made by the call before.
    EXPECT_STREQ(mission_time_init(nullptr), "none");
    EXPECT_EQ(mjd2norv(51544), 0);
    EXPECT_EQ(mjd2volq(48988), 0);
    // One leap second at the end of 2005.
    EXPECT_EQ(mjd2norv(53736), (53736 - 51544) * 86400.0 + 1);
    EXPECT_EQ(attime2norv(AtTime{2000, 1, 1, 0, 0, 1, 500}), 1.5);
    AtTimeD date{};
    // A quarter of a second after 2192 days of 86400 s is inside the leap second itself, so the
    // clock reads 60 and not 0 of the next day.
    EXPECT_EQ(norv2attimeD((53736 - 51544) * 86400.0 + 0.25, &date), 1);
    EXPECT_EQ(date.second, 60);
    // A day number near 52700 in a double resolves just under a microsecond, so the way back can't
    // be exact.
    EXPECT_NEAR(
        mjdtt2norv(norv2mjdtt(1e8, norv_mjdrefi(), norv_mjdreff()), norv_mjdrefi(), norv_mjdreff()),
        1e8, 1e-5);
}

}  // namespace
