/*
 * Runs the zhvimage tool on small made-up files and checks the image, the keywords or the messages
 * that come out. The fixture writes a TELDEF file and an event table into its folder; a test may
 * write either anew before it calls run() with the parameters that differ. Tests that run the tool
 * again over an existing image.fits pass clobber=yes.
 */
#include <cmath>
#include <filesystem>

#include "testdata/observation.h"
#include "testing/checksums.h"
#include "testing/imagespot.h"
#include "testing/tooltest.h"

using testing::HasSubstr;

namespace {

/// Events carry whole sky pixels; this is how the analysis chain leaves them.
class Image : public ToolTest {
protected:
    Image()
        : ToolTest("zhvimage", {"image_type=SKY", "eventfile=events.fits", "teldef=teldef.fits",
                                "outfile=image.fits"}) {
        writeCalorimeter(folder / "teldef.fits");
        // The event stands twice in the table, so what it adds to the image comes in twos, which
        // the test of the sum relies on. The expected places are the pair's alone, not that of the
        // third event at 1, 1.
        const EventValues event{{"PIXEL", 9}, {"X", 20}, {"Y", 40}, {"ROLL", 30}};
        writeEventTable(folder / "events.fits",
                        events({event, event, {{"PIXEL", 77}, {"X", 1}, {"Y", 1}}})
                            .key("TCDLT11", -0.00763943726841));
        // Checksums come last, as a later change to the file would make them wrong.
        addChecksums(folder / "events.fits");
    }
};

}  // namespace

TEST_F(Image, ShowsEventsWhereTheyAre) {
    const struct {
        const char* type;
        double x, y;
    } cases[] = {{"sky", 20, 40}, {"DET", 2, 5}, {"FOC", 26.487, 31.915}};
    for (const auto& [type, x, y] : cases) {
        const ProgramResult result = run({std::string("image_type=") + type, "clobber=yes"});
        ASSERT_EQ(result.status, 0) << type << result.err;
        const ImageSpot spot(readPixelRows(folder / "image.fits", ""));
        EXPECT_NEAR(spot.x, x, 0.5) << type;
        EXPECT_NEAR(spot.y, y, 0.5) << type;
        EXPECT_EQ(std::fmod(spot.sum, 2), 0) << type;  // two events on each pixel they cover
    }
}

/// X and Y may be turned as the telescope was; then pixels lie in them as in the focal plane.
TEST_F(Image, TurnsPixelsAgainstTheSkyOfTheColumns) {
    Keywords keywords = calorimeterKeywords();
    keywords["DET_SCAL"] = 0.1;  // so that a pixel covers several of the image's
    writeFits(folder / "teldef.fits", {headerOf(keywords), pixelMap()});
    const auto imageOf = [&](double roll, double skyRotation) {
        const FitsTable table = events({{{"PIXEL", 9}, {"X", 20}, {"Y", 40}, {"ROLL", roll}}});
        writeEventTable(folder / "events.fits", FitsTable(table).key("TCROT12", skyRotation));
        EXPECT_EQ(run({"clobber=yes"}).status, 0);
        EXPECT_EQ(std::stod(*readKey(folder / "image.fits", "", "CROTA2")), skyRotation);
        return readPixelRows(folder / "image.fits", "");
    };
    const auto straight = imageOf(0, 0);
    // The two angles cancel: 30 - 30 = 0 must give the image of 0 + 0. The next check, with 30 +
    // 0, fails a tool that leaves the roll out.
    EXPECT_TRUE(imageOf(30, -30) == straight);
    EXPECT_FALSE(imageOf(30, 0) == straight);
}

TEST_F(Image, LeavesOutEventsWithoutAPlaceOnTheSky) {
    Keywords keywords = calorimeterKeywords();
    keywords["DET_SCAL"] = 0.1;  // so that pixels reach the image from 0, 0
    writeFits(folder / "teldef.fits", {headerOf(keywords), pixelMap()});
    // One missing coordinate is enough to leave an event out, as in the third row. Such events are
    // no error, so the status stays 0.
    writeEvents(folder / "events.fits",
                {{{"X", 0}, {"Y", 0}}, {{"X", null}, {"Y", null}}, {{"X", null}, {"Y", 30}}});
    ASSERT_EQ(run().status, 0);
    EXPECT_EQ(ImageSpot(readPixelRows(folder / "image.fits", "")).sum, 0);
}

TEST_F(Image, DescribesTheSky) {
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.err, HasSubstr("Warning INSTRUME=UNKNOWN in events.fits but =ZHV"));
    const std::string image = folder / "image.fits";
    EXPECT_EQ(readKey(image, "", "CTYPE1"), "RA---TAN");
    // The scale must be the TCDLT11 that the fixture gave the event column. Compared as numbers,
    // so that the way the keyword is written doesn't matter.
    EXPECT_EQ(std::stod(*readKey(image, "", "CDELT1")), -0.00763943726841);
    EXPECT_EQ(readKey(image, "", "RA_NOM"), "50.05");
    expectValidChecksums(image);
    EXPECT_EQ(countRows(image, "GTI"), 1);
}

TEST_F(Image, RefusesWhatItCantUse) {
    const struct {
        std::vector<std::string> changes;
        int status;
        const char* message;
    } cases[] = {
        {{"image_type=RAW"}, 1, "Unknown image type RAW requested, not DET, FOC or SKY"},
        {{"teldef=events.fits"}, 1, "Cannot allocate TELDEF struct"},
        {{"eventfile=none.fits"}, 104, "Error while opening event file none.fits"},
        {{"outfile=!events.fits"}, 105, "events.fits"},
    };
    for (const auto& [changes, status, message] : cases) {
        const ProgramResult result = run(changes);
        EXPECT_EQ(result.status, status) << message;
        EXPECT_THAT(result.err, HasSubstr(message));
        EXPECT_FALSE(std::filesystem::exists(folder / "image.fits"));
    }
    // The last case names the input as the output, with the ! that asks for overwriting; the three
    // events must still be there.
    EXPECT_EQ(countRows(folder / "events.fits", "EVENTS"), 3);
}
