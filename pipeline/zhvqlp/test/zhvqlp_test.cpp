/*
 * Runs the zhvqlp tool on small made-up files and checks its SVG pages, the sky image and the
 * messages. The fixture prepares a TELDEF file and events; tests replace them with writeFile() or
 * the FITS helpers, then call plot() with the parameters that differ. Pages and sky.fits stay in
 * the folder between runs, so a test that plots successfully more than once passes clobber=yes.
 */
#include <filesystem>
#include <regex>

#include "testdata/observation.h"
#include "testing/imagespot.h"
#include "testing/tooltest.h"

using testing::HasSubstr;
using testing::Not;

namespace {

/// The fixture's detector pixels are as large as a sky pixel.
class QuickLook : public ToolTest {
protected:
    QuickLook()
        : ToolTest("zhvqlp",
                   {"infile=events.fits", "gdevice=plot.svg/svg", "teldef_file=teldef.fits",
                    "outfits=yes", "outputFITS=sky.fits", "ImageBinning=2"}) {
        writeCalorimeter(folder / "teldef.fits");
        writeFile("");
    }
    // Static, because a default argument of writeFile() uses it, and those can't name members of
    // an object.
    static inline const EventValues event{
        {"PIXEL", 9}, {"X", 700}, {"Y", 800}, {"DETX", 2}, {"DETY", 5}};

    // Writes the events anew; an empty creator leaves the CREATOR keyword out. The sky has 1536
    // pixels a side with its centre at (1 + 1536) / 2 = 768.5, so the default row with X 1537 lies
    // one pixel beyond the edge, and the next one has no place at all.
    void writeFile(const std::string& creator,
                   const std::vector<EventValues>& rows = {event,
                                                           event,
                                                           {{"X", 1537}},
                                                           {{"X", null}, {"Y", null}},
                                                           {{"X", 900}, {"Y", 900}, {"PIXEL", 3}}},
                   double skyRotation = 0) const {
        FitsTable table = events(rows);
        if (!creator.empty()) table.key("CREATOR", creator);
        writeEventTable(folder / "events.fits", table.key("TCROT12", skyRotation)
                                                    .key("TCRPX11", 768.5)
                                                    .key("TCRPX12", 768.5)
                                                    .key("TCDLT11", -0.0003)
                                                    .key("TCDLT12", 0.0003)
                                                    .key("TCRVL11", 50.0)
                                                    .key("TCRVL12", 30.0));
    }
    /// The font library keeps its tables until the end.
    ProgramResult plot(const std::vector<std::string>& changes = {}) const {
        // Turns off only the search for leaks, and only for the tool's own process. In a build
        // with the address sanitizer a leak found at exit would change the status that the tests
        // check.
        return run(changes, {{"ASAN_OPTIONS", "detect_leaks=0"}});
    }
};

}  // namespace

TEST_F(QuickLook, ShowsTheEventsOfBothKindsOfFile) {
    for (const char* creator : {"", "zhvsim 1.0"}) {
        writeFile(creator);
        const ProgramResult result = plot({"clobber=yes", "logscale=yes", "ImageBinning=1"});
        ASSERT_EQ(result.status, 0) << creator << result.err;
        EXPECT_TRUE(std::filesystem::exists(folder / "plot_0003.svg")) << creator;
    }
    EXPECT_THAT(readText(folder / "plot_0001.svg"), HasSubstr("<path"));
}

TEST_F(QuickLook, TheCalibrationPixelNeedsNoCorners) {
    writeFile("", {event, {{"PIXEL", 31}, {"X", 700}, {"Y", 800}}});
    Keywords keywords = calorimeterKeywords();
    // The order matters: 30 must fail first, while no page exists. After the run with 31 succeeds,
    // plot_0003.svg stays in the folder, and a check for its absence would fail.
    for (const int calibrationPixel : {30, 31}) {
        keywords["CALPIXEL"] = calibrationPixel;
        writeFits(folder / "teldef.fits", {headerOf(keywords), pixelMapWithoutCornersOf31()});
        const ProgramResult result = plot();
        EXPECT_EQ(result.status, calibrationPixel == 31 ? 0 : 1);
        EXPECT_EQ(std::filesystem::exists(folder / "plot_0003.svg"), calibrationPixel == 31);
    }
}

TEST_F(QuickLook, ShowsASingleEvent) {
    writeFile("", {event});
    const ProgramResult result = plot({"gdevice=plot.2/svg"});
    EXPECT_EQ(result.status, 0);
    // Such errors leave the status at 0, so the text has to be searched as well.
    EXPECT_THAT(result.err, Not(HasSubstr("ERROR")));  // which the plot package only tells
    // The name's own dot is kept: the page number follows all of "plot.2", and the device type
    // becomes the extension.
    EXPECT_TRUE(std::filesystem::exists(folder / "plot.2_0003.svg"));
}

TEST_F(QuickLook, LabelsDeclinationsWithinThePanel) {
    writeEventTable(
        folder / "events.fits",
        events({event}).key("MEAN_EA1", 100.0).key("MEAN_EA2", 70.0).key("MEAN_EA3", 0.0));
    ASSERT_EQ(plot().status, 0);
    const std::string picture = readText(folder / "plot_0001.svg");
    // Colours stand in a style or, from Cairo 1.18 on, in attributes.
    const std::regex letter(
        "<g [^>]*fill(?::|=\")rgb\\(50%, ?50%, ?100%\\)[^>]*>\\s*<use [^>]* y=\"([0-9.]+)\"");
    // Both the text and the pattern must outlive these iterators, which refer to them. A match
    // takes the height of the first letter in each group of the label colour.
    const std::sregex_iterator first(picture.begin(), picture.end(), letter), end;
    // Without a match the loop below would check nothing and the test would pass.
    ASSERT_NE(first, end);
    // SVG counts y downwards from the top, so a label within the panel has a y below 0.85 * 459 =
    // 390.15.
    constexpr double bottom = 0.85 * 459;
    for (auto at = first; at != end; ++at) EXPECT_LT(std::stod((*at)[1]), bottom);
}

TEST_F(QuickLook, WritesTheSkyImage) {
    ASSERT_EQ(plot({"gdevice=named.svg"}).status, 0);
    EXPECT_TRUE(std::filesystem::exists(folder / "named_0001.svg"));
    const std::vector<std::vector<double>> rows = readPixelRows(folder / "sky.fits", "");
    // Cells of two make 1536 / 2 = 768 rows. A sky pixel p lies at (p - 0.5) / 2 + 0.5 in them, as
    // pixel centres are whole numbers: 700 becomes 350.25, 800 becomes 400.25, and the reference
    // pixel 768.5 becomes 384.5. The scale doubles to -0.0006.
    ASSERT_EQ(rows.size(), 768u);
    const ImageSpot spot(rows);
    EXPECT_GT(spot.sum, 0);
    EXPECT_NEAR(spot.x, 350.25, 0.5);  // sky pixel 700 in cells of two
    EXPECT_NEAR(spot.y, 400.25, 0.5);
    EXPECT_EQ(std::stod(*readKey(folder / "sky.fits", "", "CRPIX1")), 384.5);
    EXPECT_EQ(std::stod(*readKey(folder / "sky.fits", "", "CDELT1")), -0.0006);
}

TEST_F(QuickLook, TurnsPixelsAgainstTheSkyOfTheColumns) {
    Keywords keywords = calorimeterKeywords();
    keywords["DET_XSCL"] = keywords["DET_YSCL"] = 0.1;  // pixels of 6 by 6 on the sky
    writeFits(folder / "teldef.fits", {headerOf(keywords), pixelMap()});
    const auto imageOf = [&](double roll, double skyRotation) {
        EventValues turned = event;
        // The shared event has no ROLL, so a copy of it gets one here.
        turned.emplace("ROLL", roll);
        writeFile("", {turned}, skyRotation);
        EXPECT_EQ(plot({"ImageBinning=1", "clobber=yes"}).status, 0);
        EXPECT_EQ(std::stod(*readKey(folder / "sky.fits", "", "CROTA2")), skyRotation);
        return readPixelRows(folder / "sky.fits", "");
    };
    const auto straight = imageOf(0, 0);
    // Roll and column rotation cancel, 30 - 30 = 0, so the image must equal the unturned one; with
    // the roll alone it must differ.
    EXPECT_TRUE(imageOf(30, -30) == straight);
    EXPECT_FALSE(imageOf(30, 0) == straight);
}

TEST_F(QuickLook, RefusesWhatItCantUse) {
    writeText(folder / "old.fits", "old");
    writeFits(folder / "odd.teldef",
              {headerOf(calorimeterKeywords()), pixelMap().key("TUNIT2", "deg")});
    Keywords flipped = calorimeterKeywords();
    flipped["DETXFLIP"] = "a text in place of a whole number";
    writeFits(folder / "flipped.teldef", {headerOf(flipped), pixelMap()});
    // Taken before the first run, so that the comparison at the end shows a change by any of the
    // cases, above all the one whose output is the event file itself.
    const std::string before = readText(folder / "events.fits");
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"SmoothWidth=2"}, "Error in SmoothWidth, must be odd number"},
        {{"ImageBinning=0"}, "Error in getting ImageBinning"},
        {{"infile=none.fits"}, "Error to open the input event file"},
        {{"teldef_file=none.fits"}, "none.fits"},
        {{"teldef_file=odd.teldef"}, "PIXELX must be in mm, not deg"},
        {{"teldef_file=flipped.teldef"}, "keyword value not double"},
        {{"outputFITS=old.fits"}, "will NOT be overwritten"},
        {{"outputFITS=!events.fits"}, "events.fits"},
    };
    for (const auto& [changes, message] : cases) {
        const ProgramResult result = plot(changes);
        EXPECT_EQ(result.status, 1) << message;
        EXPECT_THAT(result.err, HasSubstr(message));
        EXPECT_FALSE(std::filesystem::exists(folder / "sky.fits"));
    }
    EXPECT_EQ(readText(folder / "old.fits"), "old");
    EXPECT_EQ(readText(folder / "events.fits"), before);
}
