/*
 * Calls the two functions as their old callers would, with padded texts and pointers to numbers.
 * The keyword tests start from known values in cvalues_ and in two text fields, so that what was
 * replaced can be told from what was left. The limits are checked on one list of values for
 * several pixel types.
 */
#include "dremsko.h"

#include <gmock/gmock.h>

#include <vector>

#include "imagevalues/imagevalues.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

struct ImageKeywords : testing::Test {
    ImageKeywords() {
        // The block is global and would otherwise carry values from one test into the next.
        cvalues_ = {{1, 1}, {1, 1}, {7, 7}};
        FitsTable image = FitsTable::image("", {{1, 2}});
        // Each pair of coordinates gets a keyword for one axis only, so the other axis shows that
        // a missing one changes nothing.
        writeFits(folder / "in.fits", {image.key("XCOLNAME", std::string("DETX"))
                                           .key("CRVAL1", 10.5)
                                           .key("CDELT2", -0.25)
                                           .key("CRPIX1", 128),
                                       FitsTable("ROWS", {{"A", "1J"}})});
    }

    int read(const std::string& name) {
        int status = 0;
        gimgkey_(name.data(), x.data(), y.data(), &status, static_cast<int>(name.size()),
                 static_cast<int>(x.size()), static_cast<int>(y.size()));
        return status;
    }

    const ScratchFolder folder;
    // Padded with spaces to six characters: DETX has to come back with two spaces behind it.
    std::string x = "OLD   ", y = "OLD   ";
};

}  // namespace

TEST_F(ImageKeywords, ReplaceWhatTheHeaderHas) {
    EXPECT_EQ(read(folder / "in.fits"), 0);
    EXPECT_EQ(x, "DETX  ");
    EXPECT_EQ(y, "OLD   ");
    EXPECT_THAT(cvalues_.crval, ElementsAre(10.5, 1));
    EXPECT_THAT(cvalues_.cdelt, ElementsAre(1, -0.25));
    EXPECT_THAT(cvalues_.crpix, ElementsAre(128, 7));
    // Both sections begin at the second column, so the reference pixel moves from 128 to 127.
    for (const char* section : {"[2:2,1:1]", "[0][2:2,*]"}) {
        EXPECT_EQ(read(folder / "in.fits" + section), 0);
        EXPECT_EQ(cvalues_.crpix[0], 127) << section;
    }
}

TEST_F(ImageKeywords, StayWithoutAnImage) {
    const struct {
        std::string name;
        // The file has two HDUs, so [5], which is HDU 6, fails with 107, CFITSIO's end of file. A
        // missing file and a table leave the status 0.
        int status;
        const char* message;
    } cases[] = {
        {"-", 0, ""},
        {"   ", 0, ""},
        {folder / "none.fits", 0, "Cannot open image file - using hidden parameters"},
        {folder / "in.fits[1]", 0, "Requested extension is not an image"},
        {folder / "in.fits[5]", 107, "Error moving to requested extension"},
    };
    for (const auto& [name, status, message] : cases) {
        testing::internal::CaptureStdout();
        testing::internal::CaptureStderr();
        EXPECT_EQ(read(name), status) << name;
        const std::string out = testing::internal::GetCapturedStdout();
        // A message may go to either stream, so the two are searched as one text.
        EXPECT_THAT(out + testing::internal::GetCapturedStderr(), HasSubstr(message));
        // The 7 of the fixture shows that the header wasn't read.
        EXPECT_EQ(cvalues_.crpix[0], 7);
    }
}

TEST(PixelLimits, DependOnTheType) {
    const struct {
        int bitpix;
        // The last value is marked as null and stays 1e20 whatever the type; 5 is within the
        // limits of all of them.
        std::vector<double> limited;
    } cases[] = {{8, {0, 255, 5, 1e20}},
                 {16, {-32767, 32767, 5, 1e20}},
                 {32, {-2147483647, 2147483647, 5, 1e20}},
                 {-32, {-1e20, 1e20, 5, 1e20}}};
    for (const auto& [bitpix, limited] : cases) {
        std::vector<double> values{-1e20, 1e20, 5, 1e20};
        const int nulls[] = {0, 0, 0, 1}, count = 4;
        ouflow_(values.data(), nulls, &count, &bitpix);
        EXPECT_EQ(values, limited) << bitpix;
    }
}
