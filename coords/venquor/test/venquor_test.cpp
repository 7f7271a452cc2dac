#include <gmock/gmock.h>

#include "libtrasvfits/teldef.h"
#include "testdata/attitudetable.h"
#include "testdata/definition.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"
#include "tolvek.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Optional;
using testing::Pointwise;

namespace {

struct Venquor : ToolTest {
    Venquor() : ToolTest("venquor", {"teldef=zrp.teldef", "outfile=xform.fits", "clobber=yes"}) {
        writeDefinitions(folder.path());
        writeFits(folder / "att.fits", {attitudeTable({{100, pointing}, {200, pointing}})});
    }
    /// Where the transform takes a position.
    std::vector<double> apply(double x, double y) const {
        const auto rot = readColumn(folder / "xform.fits", "COMBOXFORM", "ROT");
        const auto shift = readColumn(folder / "xform.fits", "COMBOXFORM", "SHIFT");
        return {rot[0] * x + rot[1] * y + shift[0], rot[2] * x + rot[3] * y + shift[1]};
    }

    const Direction pointing{80.05, -19.95, 33};
};

TEST_F(Venquor, LeadsFromOneSystemToAnother) {
    const struct {
        const char* what;
        std::vector<std::string> changes;
        double x, y, xOut, yOut;
    } cases[] = {
        {"without a step", {"from=DET", "to=DET"}, 5, 6, 5, 6},
        {"up", {"from=DET", "to=FOC"}, 650.5 + 3, 650.5 - 2, 800.5, 800.5},
        {"down", {"from=FOC", "to=DET"}, 800.5, 800.5, 650.5 + 3, 650.5 - 2},
        // Row 5 of the table is the second segment of CCD 1.
        {"from one of a CCD's segments", {"from=RAW", "to=DET", "segment=5"}, 300, 400, 1000, 240},
        {"from a segment by default", {"from=ACT", "to=DET"}, 10, 20, 10, 621},
        {"from a numbered pixel's centre",
         {"teldef=qmv.teldef", "from=RAW", "to=ACT", "segment=35"},
         1,
         1,
         7,
         7},
        // The image of RAW starts with pixel 0.
        {"from an image",
         {"teldef=jvd1.teldef", "from=RAW", "to=ACT", "image=yes"},
         64.5,
         64.5,
         128.5,
         128.5},
        {"to an image",
         {"teldef=jvd1.teldef", "from=ACT", "to=RAW", "image=yes"},
         128.5,
         128.5,
         64.5,
         64.5},
    };
    for (const auto& [what, changes, x, y, xOut, yOut] : cases) {
        const ProgramResult result = run(changes);
        ASSERT_EQ(result.status, 0) << what << ": " << result.err;
        EXPECT_THAT(apply(x, y), Pointwise(DoubleNear(1e-9), {xOut, yOut})) << what;
    }
}

TEST_F(Venquor, LeadsToTheSky) {
    const std::vector<std::string> toSky{"from=FOC",       "to=SKY",   "ra=80",
                                         "dec=-20",        "time=150", "attfile=att.fits",
                                         "mjdref=56658.0", "image=no"};
    TELDEF2* teldef = nullptr;
    ASSERT_EQ(readTelDef2((folder / "zrp.teldef").c_str(), &teldef), 0);
    setSkyCoordCenterInTelDef2(teldef, 80, -20, 0);
    const std::vector<double> numbers = quaternionOf(pointing);
    const QUAT attitude{{numbers[0], numbers[1], numbers[2], numbers[3]}};
    const double still[3] = {};
    double x = 0, y = 0;
    convertToHigherCoordSkyAtt(teldef, &x, &y, 3, &attitude, still, 800.5, 800.5, 0);
    double earth[3], xTrue = 0, yTrue = 0;
    earthVelcAtMJD(56658 + 150. / 86400, earth);
    convertToHigherCoordSkyAtt(teldef, &xTrue, &yTrue, 3, &attitude, earth, 800.5, 800.5, -1);
    destroyTelDef2(teldef);

    ASSERT_EQ(run(toSky).status, 0);
    EXPECT_THAT(apply(800.5, 800.5), Pointwise(DoubleNear(1e-3), {x, y}));
    EXPECT_NEAR(std::stod(readKey(folder / "xform.fits", "", "SKYTIME").value()), 150, 1e-9);
    EXPECT_NEAR(std::stod(readKey(folder / "xform.fits", "", "QWXQ3").value()), numbers[3], 1e-9);

    ASSERT_EQ(run(withChanges(toSky, {"outfile=packed.fits.gz"})).status, 0);
    EXPECT_TRUE(readText(folder / "packed.fits.gz").starts_with("\x1f\x8b"));
    EXPECT_TRUE(readKey(folder / "packed.fits.gz", "", "SKYTIME"));

    ASSERT_EQ(run(withChanges(toSky, {"aberration=yes"})).status, 0);
    // The quick ephemeris is good to 0.4 seconds of arc; the aberration is 20.
    const double arcsecondsInPixel = 0.05 / 5600 * 206265;
    EXPECT_THAT(apply(800.5, 800.5),
                Pointwise(DoubleNear(0.4 / arcsecondsInPixel), {xTrue, yTrue}));

    const ProgramResult late = run(withChanges(toSky, {"time=300", "timemargin=50"}));
    EXPECT_EQ(late.status, 0);
    EXPECT_THAT(late.out, HasSubstr("Warning: Time 300 not covered by attitude file att.fits"));
    EXPECT_THAT(run(withChanges(toSky, {"time=300", "timemargin=100"})).out,
                Not(HasSubstr("Warning")));
}

TEST_F(Venquor, SaysWhatIsWrong) {
    const std::vector<std::string> toSky{"from=DET", "to=SKY", "attfile=att.fits"};
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"teldef=none.teldef"}, "Could not read telescope definition none.teldef"},
        {{"from=DOT"}, "Unknown coordinate type DOT"},
        {{"teldef=qmv.teldef", "from=RAW", "to=ACT", "segment=36"},
         "Invalid segment number 36, must be between 0 and 35"},
        {{"from=RAW", "to=DET", "segment=8"}, "Invalid segment number 8, must be between 0 and 7"},
        {withChanges(toSky, {"attfile=none.fits"}), "Could not open attitude file none.fits"},
        {withChanges(toSky, {"ra=260", "dec=20"}), "points too far from the sky image's centre"},
        {withChanges(toSky, {"outfile=att.fits"}), "att.fits is named by the parameters"},
        {{"from=DET", "to=FOC", "clobber=no"}, "xform.fits"},
    };
    writeText(folder / "xform.fits", "old");
    for (const auto& [changes, message] : cases) expectError(changes, message);
    EXPECT_EQ(readText(folder / "xform.fits"), "old");
}

}  // namespace
