/*
 * Checks how calcVONKDisplacements turns camera positions into shifts, a twist and a movement in
 * imager pixels. One test lets the simulator move the bench and demands that the computed row
 * undoes the motion; the others feed hand-made positions, with cameras missing or in odd places.
 * The fixture builds the definitions and the bench, and a Turn handed from call to call carries
 * the last known twist.
 */
#include "displacements.h"

#include <gmock/gmock.h>

#include <array>
#include <cmath>

#include "libqorgen_1.0/qorrandom.h"
#include "vonksim/simulation.h"

using namespace vonk2det;
using testing::DoubleNear;
using testing::NanSensitiveDoubleEq;

namespace {

// Millimetres per pixel. The detector's 32 mm over 128 pixels make the 0.25 of RAW.
constexpr double rawScale = 0.25, focScale = 0.125;

/// Cameras that tell a motion as the simulator has them measure it, at another height than the
/// imager unit, whose pixel axes are turned.
class DisplacementsTest : public testing::Test {
protected:
    // The cameras stand 1200 mm apart along x, and a camera pixel is 0.001 mm. The heights 11000
    // and 10000 give a factor of 1.1, so a shift of 1.5 mm at the cameras counts as 1.65 mm at the
    // imager.
    DisplacementsTest() {
        vonk1.x_pos = 600;
        vonk2.x_pos = -600;
        vonk1.y_pos = vonk2.y_pos = 100;
        vonk1.z_pos = vonk2.z_pos = 10000;
        vonk1.pix_size = vonk2.pix_size = 0.001;
        vonk1.rot_angle = -90;
        jvd.x_pos = 500;
        jvd.y_pos = 300;
        jvd.z_pos = 11000;
        jvd.rot_angle = 22.5;
        jvd.x_size = jvd.y_size = 32;
        for (const auto& [name, scale] : {std::pair{"RAW", rawScale}, {"DET", 0.25}, {"FOC", 1.}}) {
            COORDDEF system{};
            system.name = name;
            system.x_size = system.y_size = 128;
            system.first_x = system.first_y = 1;
            system.x_scale = system.y_scale = scale;
            teldef.systems.push_back(system);
        }
        // Three systems have two steps between them.
        teldef.steps.resize(2);
    }

    // Pixel sizes are handed over separately from the definition: FOC counts with 0.125 mm here,
    // although its system carries a scale of 1.
    Bench bench(const std::string& startsys = "RAW") const {
        return {vonk1,
                vonk2,
                jvd,
                VONKJVDGeometry(vonk1, vonk2, jvd, teldef, startsys, ""),
                startsys == "RAW",
                {rawScale, rawScale},
                {focScale, focScale}};
    }

    /// From X1, Y1, X2 and Y2.
    VONKOffsetsDataRow compute(const std::array<int, 4>& positions, Turn& last,
                               const std::string& startsys = "RAW") const {
        // The turn passed as last is input and output: a row with both cameras leaves its twist
        // there, a row with one camera takes it from there.
        VONKOffsetsDataRow row;
        row.X1 = positions[0];
        row.Y1 = positions[1];
        row.X2 = positions[2];
        row.Y2 = positions[3];
        calcVONKDisplacements(row, last, bench(startsys));
        return row;
    }

    qormission::teldef::VONKTelDef vonk1, vonk2;
    qormission::teldef::JVDTelDef jvd;
    TELDEF2 teldef{};
};

constexpr int none = nullInteger;

}  // namespace

TEST_F(DisplacementsTest, UndoTheSimulatedMotion) {
    qorgen::seedRandom(1);
    const vonksim::Cameras cameras{{600, 100}, {-600, 100}, {}, 0.001};
    const vonksim::Motion motions[] = {
        {{1.5, 0}, 0}, {{0, -2}, 0}, {{0, 0}, 0.002}, {{-1, 2.5}, -0.003}, {{0, 0}, 0}};
    const Vector position{7, -11};  // of a photon on the detector, mm
    for (const vonksim::Motion& motion : motions) {
        const vonksim::CameraSample sample = vonksim::invVONK(cameras, motion, 0);
        // The cast loses less than one camera pixel, 0.001 mm, or 0.0011 mm at the imager's
        // height. The tolerance of 0.002 for the shifts leaves room for that.
        const std::array positions{
            static_cast<int>(sample.vonk1.x), static_cast<int>(sample.vonk1.y),
            static_cast<int>(sample.vonk2.x), static_cast<int>(sample.vonk2.y)};
        const Turn twist = plane::turnByRadians(motion.twist);
        const Vector imager{500, 300};
        // A twist about the origin also carries the imager along. With 0.002 radians and no shift,
        // the point at 500, 300 moves by about 0.6 mm in x and 1 mm in y, and 1.1 times that is
        // expected.
        const Vector expected = 1.1 * (motion.shift + twist(imager) - imager);
        for (const std::string startsys : {"RAW", "FOC"}) {
            SCOPED_TRACE(startsys + " " + testing::PrintToString(motion.shift.x) + " " +
                         testing::PrintToString(motion.twist));
            Turn last;
            const VONKOffsetsDataRow row = compute(positions, last, startsys);
            EXPECT_THAT(row.DELTASATX, DoubleNear(expected.x, 0.002));
            EXPECT_THAT(row.DELTASATY, DoubleNear(expected.y, 0.002));

            // FOC has the satellite's axes, but for the direction of y.
            const bool isRaw = startsys == "RAW";
            const vonksim::Detector detector{.position = imager,
                                             .mounting = plane::turnByDegrees(isRaw ? 22.5 : 0),
                                             .heightFactor = 1.1,
                                             .pixelSize = 0,
                                             .size = {},
                                             .actPixels = {}};
            // The photon at 7, -11 mm lies at 28, -44 in RAW pixels and at 56, 88 in FOC pixels.
            const auto toPixels = [&](Vector mm) {
                return isRaw ? 1 / rawScale * mm : 1 / focScale * Vector{mm.x, -mm.y};
            };
            const Vector seen = toPixels(vonksim::moveOnDetector(detector, motion, position));
            // The correction reverses the signs that the row has before it is written.
            const Turn turn{row.COSANGLE, -row.SINANGLE};
            // The shift comes off before the turn; in the other order the shift itself would be
            // turned and the photon would miss its place.
            const Vector corrected = turn(seen - Vector{row.DELTARAWX, row.DELTARAWY});
            EXPECT_THAT(corrected.x, DoubleNear(toPixels(position).x, 0.01));
            EXPECT_THAT(corrected.y, DoubleNear(toPixels(position).y, 0.01));
        }
    }
}

// Either coordinate being null is enough to lose a camera: VONK1 goes missing through Y1 in one
// case and through X1 in another. The distance runs from VONK1 to VONK2, hence -1200 at rest.
TEST_F(DisplacementsTest, TellWhatWasMissing) {
    const double cosine = std::cos(0.01), sine = std::sin(0.01);
    const double unknown = nullReal;
    const struct {
        const char* name;
        std::array<int, 4> positions;  // thousandths of a millimetre
        int badUnits, quality;
        // With one camera the shift is that camera's own: 1000 pixels are 1 mm, or 1.1 mm at the
        // imager. In the swapped case each camera stands where the other was, which is half a turn
        // with a cosine of -1. In one place the baseline has no length, so cosine and shift are
        // null.
        double cosine, sine, distance, shift;
    } cases[] = {
        {"at rest", {0, 0, 0, 0}, 0, fixedTwist, 1, 0, -1200, 0},
        {"VONK1 alone", {1000, 0, none, 0}, vonk2Null, noTwist, cosine, -sine, unknown, 1.1},
        {"VONK2 alone", {0, none, 2000, 0}, vonk1Null, noTwist, cosine, -sine, unknown, 2.2},
        {"none",
         {none, 0, 0, none},
         3,
         noTwist | noCalculation,
         unknown,
         unknown,
         unknown,
         unknown},
        {"swapped", {-1200000, 0, 1200000, 0}, 0, fixedTwist, -1, 0, 1200, -1100},
        {"in one place", {-600000, 0, 600000, 0}, 0, fixedTwist, unknown, 0, 0, unknown},
    };
    // Without the turn of VONK1's axes, X1 is a movement along the satellite's x for both cameras
    // alike.
    vonk1.rot_angle = 0;
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        // Begins with a known twist, so that a row with one camera shows whether it takes it over.
        // The row holds the sine with its sign reversed.
        Turn last{cosine, sine};
        const VONKOffsetsDataRow row = compute(test.positions, last);
        EXPECT_EQ(row.BAD_UNITS, test.badUnits);
        EXPECT_EQ(row.CALC_QUALITY, test.quality);
        EXPECT_THAT(row.COSANGLE, NanSensitiveDoubleEq(test.cosine));
        EXPECT_THAT(row.SINANGLE, NanSensitiveDoubleEq(test.sine));
        EXPECT_THAT(row.XDISTANCE, testing::NanSensitiveDoubleNear(test.distance, 1e-9));
        EXPECT_THAT(row.DELTASATX, testing::NanSensitiveDoubleNear(test.shift, 1e-9));
        // A row that lacks a camera must leave the stored twist alone, because later rows may
        // still depend on it.
        if (test.badUnits) {
            EXPECT_EQ(last.sine, sine);
        }
    }
}

TEST_F(DisplacementsTest, KeepTheTwistForRowsWithOneCamera) {
    // VONK1's axes are turned by -90 degrees, so its -600 in x is 0.6 mm upwards in y, while VONK2
    // goes 0.6 mm down.
    Turn last;
    // Ends of the baseline moved by 1.2 mm against each other: 0.001 radians.
    const VONKOffsetsDataRow pair = compute({-600, 0, 0, -600}, last);
    EXPECT_THAT(pair.SINANGLE, DoubleNear(-0.001, 1e-8));
    // Equal to the last digit, since the twist is taken over and not computed again.
    EXPECT_EQ(compute({600, 0, none, none}, last).SINANGLE, pair.SINANGLE);
}
