/*
 * Checks how telescope definitions are read and how positions are converted between neighbouring
 * coordinate systems. A test takes a Definition from the test data, may replace keywords in its
 * primary header, and lets read write it to a scratch folder and load it as a TELDEF2 that is
 * freed with its handle. A system's number also stands for the step from that system to the next
 * higher one, in both directions. Tests that convert into SKY set the sky centre beforehand, since
 * the result is counted from there. The tests of old and faulty files edit or write the files
 * themselves.
 */
#include "teldef.h"

#include <fitsio.h>
#include <gmock/gmock.h>

#include <cmath>
#include <memory>
#include <numbers>

#include "testdata/definition.h"
#include "testing/scratchfolder.h"
#include "vuq.h"

using testing::DoubleNear;
using testing::HasSubstr;

namespace {

// Goes with a last argument of 0 in the sky conversions, where the expected position follows from
// the attitude alone.
constexpr double noDirection[3] = {};

struct Release {
    void operator()(TELDEF2* teldef) const { destroyTelDef2(teldef); }
};
using Teldef = std::unique_ptr<TELDEF2, Release>;

// The expectation doesn't stop the test when reading fails; the caller then gets an empty handle.
// The folder object ends with the call, so the tests work with what has been loaded, not with the
// file.
Teldef read(const Definition& definition) {
    const ScratchFolder folder;
    writeFits(folder / "teldef.fits", definition);
    TELDEF2* teldef = nullptr;
    EXPECT_EQ(readTelDef2((folder / "teldef.fits").c_str(), &teldef), 0);
    return Teldef(teldef);
}

/// The definition with some keywords replaced.
Teldef read(Definition definition, const std::function<void(FitsTable&)>& change) {
    // The primary header is the first table of a definition. The definition was taken by value, so
    // the caller's own stays unchanged.
    change(definition.front());
    return read(definition);
}

/// A step, one way and back, with all that the step may ask for.
struct Way {
    // Borrowed: the Teldef handle of the test must outlive the Way.
    TELDEF2* teldef;
    // The lower system of the step. It stays the same for up and down, though down starts from
    // system + 1.
    int system;
    // Counts in raw-to-detector steps; the other conversions don't take it.
    long long segment = 0;
    // One value for each property column of a multisegment table, in the order of the columns.
    std::vector<int> properties = {};

    // Converts in place: *x and *y are passed by value as the input while the same pointers
    // receive the result. A type without a case of its own is converted as a sky step, after the
    // switch.
    int up(double* x, double* y) const {
        switch (teldef->trtypes[system]) {
            case trBasic:
                return convertToHigherCoordBasic(teldef, x, y, system, *x, *y);
            case trRawToDet:
                return convertToHigherCoordRawtodet(teldef, x, y, system, segment, *x, *y);
            case trMultiseg:
                return convertToHigherCoordMultiseg(teldef, x, y, system, properties.data(), 3, *x,
                                                    *y, 40);
        }
        return convertToHigherCoordSkyAtt(teldef, x, y, system, &attitude, direction, *x, *y, 1e-4);
    }
    // Must pass the same segment, properties, window offsets and attitude as up, or the two would
    // not cancel.
    int down(double* x, double* y) const {
        switch (teldef->trtypes[system]) {
            case trBasic:
                return convertToLowerCoordBasic(teldef, x, y, system, *x, *y);
            case trRawToDet:
                return convertToLowerCoordRawtodet(teldef, x, y, system, segment, *x, *y);
            case trMultiseg:
                return convertToLowerCoordMultiseg(teldef, x, y, system, properties.data(), 3, *x,
                                                   *y, 40);
        }
        return convertToLowerCoordSkyAtt(teldef, x, y, system, &attitude, direction, *x, *y, 1e-4);
    }

    // A unit quaternion: 0.01² + 0.02² + 0.1² = 0.0105, and the scalar part supplies the rest.
    QUAT attitude{{0.01, -0.02, 0.1, std::sqrt(1 - 0.0105)}};
    // Has length 1, as 0.36 + 0.64 = 1.
    double direction[3] = {0.6, 0, 0.8};
};

// Tries nine points: the edges and the middle of the lower system, with y slightly off the centre
// so that a fraction of a pixel has to survive too. The fatal assertions leave just this function,
// so the test goes on with its next step.
void expectWayBack(const Way& way) {
    const COORDDEF& system = way.teldef->systems[way.system];
    SCOPED_TRACE(testing::Message() << way.teldef->instrument << " from " << system.name
                                    << ", segment " << way.segment);
    for (const double x : {system.min_x, system.x_center, system.max_x})
        for (const double y : {system.min_y, system.y_center + 0.1, system.max_y}) {
            // Both conversions overwrite these, so the starting point is kept in x and y for the
            // comparison.
            double xBack = x, yBack = y;
            ASSERT_EQ(way.up(&xBack, &yBack), 0);
            ASSERT_EQ(way.down(&xBack, &yBack), 0);
            EXPECT_NEAR(xBack, x, 1e-9);
            EXPECT_NEAR(yBack, y, 1e-9);
        }
}

/// What the task says through the parameter library.
std::string& messages() {
    // Kept behind a function so that a message handler without captures can reach it.
    static std::string text;
    return text;
}

}  // namespace

TEST(Teldef, EachStepLeadsBackToWhereItStarted) {
    for (const Definition& definition :
         {ccdDefinition(), calorimeterDefinition(), imagerDefinition(1), imagerDefinition(2)}) {
        const Teldef teldef = read(definition);
        // The attitude in Way has a z axis with z component 1 - 2 * (0.01² + 0.02²) = 0.999, less
        // than 3 degrees from the pole. A centre at declination 87 is near enough for a tangent
        // projection, which can't show directions 90 degrees or more away.
        setSkyCoordCenterInTelDef2(teldef.get(), 2, 87, 0);
        for (int system = 0; system < std::ssize(teldef->steps); ++system) {
            const COORDDEF& low = teldef->systems[system];
            // Multisegment steps are left out here because a row of property values selects their
            // transform, not a segment number. The loop after this one takes them row by row: for
            // the CCDs, 8 rows in the first step and 4 in the second.
            for (int segment = 0; segment < low.segments; ++segment)
                if (teldef->trtypes[system] != trMultiseg)
                    expectWayBack({teldef.get(), system, low.first_segment + segment});
            for (const std::vector<int>& row : teldef->steps[system].multiseg.rows)
                expectWayBack({teldef.get(), system, 0, row});
        }
    }
}

// Expected positions are those of two TAN images in astropy 5.2, with CROTA2 = -roll.
TEST(Teldef, SkyImagesAreTangentProjections) {
    const Teldef teldef = read(ccdDefinition());
    // The name is in lower case on purpose of the check: the definition has FOC, and the search
    // must not mind.
    const int foc = getCoordSystemNumberFromName(teldef.get(), "foc");
    ASSERT_EQ(foc, 3);
    const struct {
        // Where the telescope points and where the image is centred, each as right ascension,
        // declination and roll in degrees. In the first case they agree, so the position comes out
        // as it went in.
        POINTING pointing, nominal;
        double x, y, xSky, ySky;
    } cases[] = {
        {{83.6, 22, 0}, {83.6, 22, 0}, 1, 1600, 1, 1600},
        {{83.7, 22.1, 65}, {83.6, 22, 0}, 800.5, 800.5, 619.38465663, 996.03653817},
        {{83.7, 22.1, 65}, {83.6, 22, 0}, 1200, 300, 1241.92443574, 1146.17696409},
        {{266.4, -28.9, 350}, {266.5, -29, 0}, 1, 1600, 323.88916584, 1922.64619939},
        {{10.3, 89.9, 120}, {20, 89.95, 40}, 1200, 300, 1267.28457722, 1103.47058042},
    };
    for (const auto& [pointing, nominal, x, y, xSky, ySky] : cases) {
        SCOPED_TRACE(testing::Message() << pointing.ra << " " << pointing.dec);
        QUAT q;
        // The step's alignment is part of the conversion, so that q is the attitude of the
        // satellite and not of the focal plane.
        convertPointingToQuat(&q, &pointing, &teldef->steps[foc].skyatt.align);
        // Must come before the conversions, which place the pointing relative to this centre.
        setSkyCoordCenterInTelDef2(teldef.get(), nominal.ra, nominal.dec, nominal.roll);
        double xOut, yOut;
        ASSERT_EQ(
            convertToHigherCoordSkyAtt(teldef.get(), &xOut, &yOut, foc, &q, noDirection, x, y, 0),
            0);
        EXPECT_NEAR(xOut, xSky, 1e-7);
        EXPECT_NEAR(yOut, ySky, 1e-7);

        convertDetectorToSkyUsingTeldef(teldef.get(), &xOut, &yOut, &q, noDirection, 800.5, 800.5,
                                        0);
        double xLinear, yLinear;
        // det_to_sky is linear and a tangent projection is not. At the point given to the
        // conversion, the image centre, both must agree; elsewhere in the image 0.1 pixel is
        // allowed.
        applyXform2dToContinuousCoords(&teldef->det_to_sky, &xLinear, &yLinear, 800.5, 800.5);
        EXPECT_NEAR(xLinear, xOut, 1e-9);
        EXPECT_NEAR(yLinear, yOut, 1e-9);
        applyXform2dToContinuousCoords(&teldef->det_to_sky, &xLinear, &yLinear, x, y);
        EXPECT_NEAR(xLinear, xSky, 0.1);
        EXPECT_NEAR(yLinear, ySky, 0.1);

        // Callers may build the same transform from the step's parts.
        const TRSKYATT& step = teldef->steps[foc].skyatt;
        XFORM2D built;
        // First the attitude becomes that of the focal plane, then the turn from the nominal
        // pointing to it. Both results overwrite q, so this has to stay behind the conversions
        // that need the satellite's attitude.
        productOfQuats(&q, &q, &step.align.quat);
        getQuatOfChange(&q, &step.nominal, &q);
        convertQuatToXform2d(&built, &q, 800.5, 800.5, 800.5, 800.5, step.pixels_per_radian);
        EXPECT_NEAR(built.rot[0][1], teldef->det_to_sky.rot[0][1], 1e-12);
        EXPECT_NEAR(built.xshift, teldef->det_to_sky.xshift, 1e-9);
    }
    // North is up and east is left: degrees a pixel, for a sky image's keywords.
    EXPECT_NEAR(teldef->systems.back().x_scale, 0.05 / 5600 * 180 / std::numbers::pi, 1e-18);
    // pixel_scales keeps the width in mm, whereas x_scale of SKY is an angle: 0.05 / 5600 radians,
    // about 0.000512 degrees.
    EXPECT_EQ(teldef->pixel_scales.back(), 0.05);
}

// The alignment follows the attitude, and counts in the attitude but not in SKY's own frame.
TEST(Teldef, AlignmentTurnsTheFocalPlaneAgainstTheSatellite) {
    const double angle = 0.001;  // about y
    const Teldef teldef = read(ccdDefinition(), [&](FitsTable& keys) {
        keys.key("ALIGNM11", std::cos(angle)).key("ALIGNM13", -std::sin(angle));
        keys.key("ALIGNM31", std::sin(angle)).key("ALIGNM33", std::cos(angle));
    });
    // The satellite looks at (0, 0) with its x axis towards the south; the focal plane's centre
    // lies 0.001 that way.
    const QUAT q{{0, std::sqrt(0.5), 0, std::sqrt(0.5)}};
    double ra, dec, roll, x, y;
    convertQuatToRADecRoll(&teldef->steps.back().skyatt.align, &ra, &dec, &roll, &q);
    // Rounding may put the angle just below 360 instead of just above 0; the remainder maps both
    // close to 0.
    EXPECT_NEAR(std::remainder(ra, 360), 0, 1e-12);
    // 0.001 radians are about 0.0573 degrees, to the south.
    EXPECT_NEAR(dec, -angle * 180 / std::numbers::pi, 1e-12);
    // The centre is the pointing just computed with the alignment, so the middle of FOC must fall
    // on the middle of SKY. If the alignment were counted in one of the two places and not in the
    // other, the positions would differ.
    setSkyCoordCenterInTelDef2(teldef.get(), ra, dec, roll);
    convertToHigherCoordSkyAtt(teldef.get(), &x, &y, 3, &q, noDirection, 800.5, 800.5, 0);
    EXPECT_NEAR(x, 800.5, 1e-8);
    EXPECT_NEAR(y, 800.5, 1e-8);
}

// A shift of the image that the optical bench makes becomes an attitude that undoes it.
TEST(Teldef, TurnsWithinTheInstrumentShiftTheImage) {
    const Teldef teldef = read(imagerDefinition(1));
    const COORDDEF &raw = teldef->systems[0], &act = teldef->systems[1];
    // Both lengths are in mm, so the quotient is the number of pixels that a turn of one radian
    // spans near the axis.
    const double pixelsPerRadian = teldef->steps[0].skyatt.focal_length / teldef->pixel_scales[0];
    XFORM2D shift;
    setXform2dToTranslation(&shift, -3, 5);
    QUAT q;
    convertXform2dToQuat(&q, &shift, raw.x_center, raw.y_center, raw.x_center, raw.y_center,
                         pixelsPerRadian);
    double x, y;
    // The first step of this instrument takes an attitude, although it leads from RAW to ACT. RAW
    // counts from 0 to 127 and ACT from 1 to 256, so the centre 63.5 would go to 128.5 without the
    // shift, and goes to (125.5, 133.5) with it.
    ASSERT_EQ(convertToHigherCoordSkyAtt(teldef.get(), &x, &y, 0, &q, noDirection, raw.x_center,
                                         raw.y_center, 0),
              0);
    EXPECT_NEAR(x, act.x_center - 3, 1e-9);
    EXPECT_NEAR(y, act.y_center + 5, 1e-9);

    // With no turn the step must equal its fixed transform, also away from the centre.
    setQuatToIdentity(&q);
    ASSERT_EQ(convertToHigherCoordSkyAtt(teldef.get(), &x, &y, 0, &q, noDirection, 20, 30, 0), 0);
    double xStraight, yStraight;
    applyXform2dToContinuousCoords(&teldef->steps[0].xforms[0], &xStraight, &yStraight, 20, 30);
    EXPECT_NEAR(xStraight, x, 1e-9);
    EXPECT_NEAR(yStraight, y, 1e-9);
}

TEST(Teldef, DetectorsMayLieInQuarterTurns) {
    // From the centre 320.5 the pixel lies at (-310.5, -220.5). For 90 degrees, a counterclockwise
    // turn gives (220.5, -310.5) and the flip of y gives (220.5, 310.5), which is pixel (541,
    // 631).
    const struct {
        double rotation, x, y;  // where ACT (10, 100) of 640 x 640 pixels lies in DET
    } cases[] = {{0, 10, 541}, {90, 541, 631}, {-90, 100, 10}, {180, 631, 100}};
    for (const auto& [rotation, x, y] : cases) {
        const Teldef teldef = read(imagerDefinition(1), [&](FitsTable& keys) {
            for (const char* key : {"ACT_XSIZ", "ACT_YSIZ", "DET_XSIZ", "DET_YSIZ"})
                keys.key(key, 640);
            keys.key("DET_ROTD", rotation);
        });
        double xOut, yOut;
        ASSERT_EQ(convertToHigherCoordBasic(teldef.get(), &xOut, &yOut, 1, 10, 100), 0);
        // Compared without a tolerance: whole pixels must stay whole after quarter turns.
        EXPECT_EQ(xOut, x) << rotation;
        EXPECT_EQ(yOut, y) << rotation;
    }
}

TEST(Teldef, OffsetsCountInPixelsOfTheLowerSystemAndTurnWithIt) {
    const Teldef teldef = read(calorimeterDefinition(), [](FitsTable& keys) {
        keys.key("FOC_XOFF", 1.0).key("FOC_YOFF", 0.5).key("FOC_ROTD", 90.0);
    });
    double x, y;  // a DET pixel is 8 FOC pixels wide
    // From the DET centre 4.5 the point lies at (2, 0.5); less the offset that is (1, 0). The turn
    // makes it (0, 1), and 8 FOC pixels from the centre 32.5 give (32.5, 40.5).
    ASSERT_EQ(convertToHigherCoordBasic(teldef.get(), &x, &y, 2, 6.5, 5), 0);
    EXPECT_NEAR(x, 32.5, 1e-12);
    EXPECT_NEAR(y, 40.5, 1e-12);
}

TEST(Teldef, RawPixelsAndSegmentsLieWhereTheDefinitionPutsThem) {
    double x = 1, y = 1;
    const Teldef calorimeter = read(calorimeterDefinition());
    // The definition brings a PIXEL_MAP table, which is read as variant 1.
    EXPECT_EQ(calorimeter->steps[0].rawtodet.variant, 1);
    // Pixel 7 is the second in the second row, with its centre at -1.2 mm on both axes. Divided by
    // 0.8 mm and added to the ACT centre 4.5, that is 3. The single RAW pixel has its centre at 1,
    // so 1.5 means half a pixel further.
    ASSERT_EQ(convertToHigherCoordRawtodet(calorimeter.get(), &x, &y, 0, 7, 1, 1), 0);
    EXPECT_NEAR(x, 3, 1e-12);
    EXPECT_NEAR(y, 3, 1e-12);
    ASSERT_EQ(convertToHigherCoordRawtodet(calorimeter.get(), &x, &y, 0, 7, 1.5, 0.5), 0);
    EXPECT_NEAR(x, 3.5, 1e-12);
    EXPECT_NEAR(y, 2.5, 1e-12);
    // Pixels run from 0 to 35. The last number would become 0, a valid pixel, if it were cut down
    // to 32 bits.
    for (const long long pixel : {-1LL, 36LL, 1LL << 32})
        EXPECT_NE(convertToHigherCoordRawtodet(calorimeter.get(), &x, &y, 0, pixel, 1, 1), 0);
    // The refused conversions must not have touched the result.
    EXPECT_NEAR(x, 3.5, 1e-12);

    const Teldef segments = read(imagerDefinition(1), [](FitsTable& keys) {
        keys.key("STEP0", "RAWTODET").key("SEG_COL", "SEGMENT").key("SEG_NUM", 2);
        // The digit is the segment; A is the constant, B the factor of the raw x and C that of the
        // raw y. For segment 1, raw (10, 7) gives x = 511 - 10 = 501 and y = 7.
        for (const char* key :
             {"COE_X0_A", "COE_X0_C", "COE_X1_C", "COE_Y0_A", "COE_Y0_B", "COE_Y1_A", "COE_Y1_B"})
            keys.key(key, 0.0);
        keys.key("COE_X0_B", 1.0).key("COE_X1_A", 511.0).key("COE_X1_B", -1.0);
        keys.key("COE_Y0_C", 1.0).key("COE_Y1_C", 1.0);
    });
    ASSERT_EQ(convertToHigherCoordRawtodet(segments.get(), &x, &y, 0, 1, 10, 7), 0);
    EXPECT_EQ(x, 501);
    EXPECT_EQ(y, 7);
}

TEST(Teldef, MultisegRowsAreFoundByTheirProperties) {
    const Teldef teldef = read(ccdDefinition());
    const TRMULTISEG& step = teldef->steps[0].multiseg;
    // An index of -1 says that the window offset along x depends on no property; along y it
    // belongs to the first one, CCD_ID.
    EXPECT_EQ(step.x_window_property, -1);
    ASSERT_EQ(step.y_window_property, 0);
    EXPECT_EQ(step.properties[0].max, 3);
    double x, y;
    // The CCD, then its segment. No row has segment 2, so the second pair must be refused in both
    // directions.
    const int properties[2] = {2, 1}, unknown[2] = {2, 2};
    // Segment 1 is read from the far side: x = 640 - 99 = 541. Along y the window offset is added:
    // 1 + 199 + 80 = 280.
    ASSERT_EQ(convertToHigherCoordMultiseg(teldef.get(), &x, &y, 0, properties, 0, 99, 199, 80), 0);
    EXPECT_EQ(x, 541);
    EXPECT_EQ(y, 280);
    EXPECT_NE(convertToHigherCoordMultiseg(teldef.get(), &x, &y, 0, unknown, 0, 99, 199, 80), 0);
    EXPECT_NE(convertToLowerCoordMultiseg(teldef.get(), &x, &y, 0, unknown, 0, 99, 199, 80), 0);
}

TEST(Teldef, TelescopeAxesAreFlippedThenTurnedBack) {
    const Teldef teldef = read(
        ccdDefinition(), [](FitsTable& keys) { keys.key("OPTXFLIP", -1).key("OPT_ROTD", 90.0); });
    const TRTELESCOPE& telescope = teldef->telescope;
    ASSERT_EQ(telescope.optcoord_sysnum, 2);
    // The transform is allocated for the caller, who has to destroy it.
    const std::unique_ptr<XFORM2D, decltype(&destroyXform2d)> xform(
        getXform2dFromTrTelescopeParameters(&teldef->systems[2], &telescope), destroyXform2d);
    double x, y;
    applyXform2dToContinuousCoords(xform.get(), &x, &y, 652.5,
                                   650.5);  // 2 pixels right of the axis
    // Two pixels of 0.05 mm are 0.1 mm. The flip turns (0.1, 0) into (-0.1, 0), and a clockwise
    // quarter turn brings that to (0, 0.1).
    EXPECT_NEAR(x, 0, 1e-12);
    EXPECT_NEAR(y, 0.1, 1e-12);
}

TEST(Teldef, OldFilesDoWithoutStepTypes) {
    const ScratchFolder folder;
    writeDefinitions(folder.path());
    EXPECT_EQ(getTelDefFormatVersion((folder / "zrp.teldef").c_str()), 0.2);

    fitsfile* file = nullptr;
    int status = 0;
    fits_open_diskfile(&file, (folder / "qmv.teldef").c_str(), READWRITE, &status);
    // STEP0 is the one step keyword in this definition, so without it the file looks like the
    // older format.
    fits_delete_key(file, "STEP0", &status);
    fits_close_file(file, &status);
    // CFITSIO carries an error in status through the calls that follow, so one check is enough for
    // all three.
    ASSERT_EQ(status, 0);
    EXPECT_EQ(getTelDefFormatVersion((folder / "qmv.teldef").c_str()), 0.1);
    // The older reader returns the structure itself, and the path may carry an extension in
    // brackets.
    const Teldef teldef(readTelDef((folder / "qmv.teldef[1]").c_str()));
    ASSERT_TRUE(teldef);
    // With no step keywords left, the types have to come from the rest of the file: segments at
    // the start, a sky step at the end.
    EXPECT_THAT(teldef->trtypes, testing::ElementsAre(trRawToDet, trBasic, trBasic, trSkyAtt));
    EXPECT_EQ(teldef->rand_coordsys, 0);
    EXPECT_LT(getCoordSystemNumberFromName(teldef.get(), "PPU"), 0);
}

TEST(Teldef, FaultsAreNamedWithTheFile) {
    const ScratchFolder folder;
    const std::string path = folder / "broken.teldef";
    vuq_msg_set_err_handler([](const char* text) { messages() += text; });
    // A failed read must report failure, leave the pointer null, and name both the cause and the
    // file.
    const auto expectMessage = [&](const std::string& part) {
        messages().clear();
        TELDEF2* teldef = nullptr;
        EXPECT_NE(readTelDef2(path.c_str(), &teldef), 0);
        EXPECT_EQ(teldef, nullptr);
        EXPECT_THAT(messages(), testing::AllOf(HasSubstr(part), HasSubstr("broken.teldef")));
    };
    // Nothing has been written to the path yet, so this is the case of a file that doesn't exist.
    expectMessage("");
    for (const char* key :
         {"TELESCOP", "COORD3", "ACT_XSIZ", "DETYFLIP", "DET_ROTD", "FOC_YOFF", "SEG_NUM",
          "INT_XCEN", "ACT_SCAL", "FOCALLEN", "ALIGNM23", "OPTAXISY"}) {
        // Written anew in each round, so that one keyword at a time is missing.
        writeFits(path, calorimeterDefinition());
        fitsfile* file = nullptr;
        int status = 0;
        fits_open_diskfile(&file, path.c_str(), READWRITE, &status);
        fits_delete_key(file, key, &status);
        fits_close_file(file, &status);
        ASSERT_EQ(status, 0) << key;
        expectMessage(key);
    }
    // Here the keywords exist but their values don't fit. Where the value is the clue, the message
    // must quote it, as with JUMP and TEL. For the pixels, SEG_NUM says 35 while the table has 36
    // rows.
    const struct {
        const char* fault;
        std::function<void(FitsTable&)> change;
        const char* message;
    } cases[] = {
        {"no size", [](FitsTable& keys) { keys.key("ACT_XSIZ", 0); }, "ACT_XSIZ"},
        {"no scale", [](FitsTable& keys) { keys.key("FOC_XSCL", 0.0); }, "FOC_XSCL"},
        {"flip", [](FitsTable& keys) { keys.key("DETXFLIP", 0); }, "DETXFLIP"},
        {"step type", [](FitsTable& keys) { keys.key("STEP1", "JUMP"); }, "JUMP"},
        {"sky step", [](FitsTable& keys) { keys.key("STEP3", "BASIC"); }, "SKYATT"},
        {"pixels", [](FitsTable& keys) { keys.key("SEG_NUM", 35); }, "PIXEL_MAP"},
        {"axis", [](FitsTable& keys) { keys.key("OPTCOORD", "TEL"); }, "TEL"},
    };
    for (const auto& [fault, change, message] : cases) {
        SCOPED_TRACE(fault);
        Definition definition = calorimeterDefinition();
        change(definition.front());
        writeFits(path, definition);
        expectMessage(message);
    }
    Definition lacking = ccdDefinition();
    // Just the constant term is NaN. The linear part has determinant 1 * 1 - 0 * 0 = 1, so a look
    // at the determinant alone would not find the fault. Table 1 of the definition is the step
    // from RAW to ACT.
    lacking[1].row({4, 0, std::vector<double>{NAN, 1, 0}, std::vector<double>{1, 0, 1}});
    writeFits(path, lacking);
    expectMessage("from RAW to ACT can't be inverted");
}
