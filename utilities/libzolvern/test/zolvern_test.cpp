/*
 * Tests loading lists of bad pixels from FITS tables and marking them in images. The fixture
 * writes the tables to a file and loads it into one list, which it releases at the end. The
 * marking tests compare pixels after runs that cross a window's borders, are longer than the image
 * or meet a binning of 0; the last test goes through files that can't be used.
 */
#include "zolvern.h"

#include <gmock/gmock.h>

#include <array>
#include <vector>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::internal::CaptureStderr;
using testing::internal::GetCapturedStderr;

namespace {

// The name of the length column can be changed to make a table without YLENGTH.
FitsTable table(const std::string& lengthColumn = "YLENGTH") {
    return FitsTable(
        "BADPIX",
        {{"RAWX", "1I"}, {"RAWY", "1I"}, {lengthColumn, "1I"}, {"QUALITY", "1J"}, {"TIME", "1D"}});
}

struct BadPixels : testing::Test {
    ~BadPixels() override { release_bad_pixel_list(&list); }
    int load(const std::vector<FitsTable>& tables) {
        writeFits(folder / "bad.fits", tables);
        return load_bad_pixel_list(&list, (folder / "bad.fits").c_str());
    }
    const ScratchFolder folder;
    // Has to start zeroed, as loading first releases what the list holds.
    BadPixelList list{};
};

}  // namespace

TEST_F(BadPixels, MarkTheirRunsFromTheirTimesOn) {
    ASSERT_EQ(load({table()
                        .row({11, 21, 3, 4, 100})
                        .row({10, 20, 1, 8, 150})
                        .row({9, 20, 1, 16, 0})      // just left of the window
                        .row({13, 19, 2, 32, 0})}),  // down to just below it
              0);
    // Two columns and two rows of 2 x 2 RAW pixels from (10, 19) on.
    std::array<uint16_t, 4> pixels{1, 0, 0, 0};
    SImage image{10, 19, 2, 2, 0, 0, 2, 2, pixels.data()};
    // The time 100 equals that of the first entry, which counts, while the entry of time 150 is
    // left out.
    EXPECT_EQ(apply_bad_pixel_list(&list, &image, 100), 0);
    // The first run covers RAW rows 19 to 21 at RAWX 11, hence column 0 and both rows, and keeps
    // the 1 already there. The last covers 18 and 19 at RAWX 13, of which only 19 lies in the
    // window, in column 1 of row 0.
    EXPECT_THAT(pixels, ElementsAre(1 | 4, 32, 4, 0));
}

TEST_F(BadPixels, MarkRunsOfAnyLength) {
    ASSERT_EQ(load({table().row({0, 2999, 3000, 4, 0}).row({0, 5000, 5000, 8, 0})}), 0);
    std::vector<uint16_t> pixels(3000);
    SImage image{0, 0, 1, 1, 0, 0, 1, 3000, pixels.data()};
    apply_bad_pixel_list(&list, &image, 0);
    EXPECT_EQ(pixels.front(), 4);  // the other one ends above
    EXPECT_EQ(pixels.back(), 4 | 8);
}

TEST_F(BadPixels, CompleteAMissingBinning) {
    ASSERT_EQ(load({table().row({0, 0, 1, 4, 0})}), 0);
    uint16_t pixel = 0;
    // Both binnings are 0 and reportOutside is 1; marking has to replace the former and put the
    // latter back.
    SImage image{0, 0, 0, 0, 1, 0, 1, 1, &pixel};
    apply_bad_pixel_list(&list, &image, 0);
    EXPECT_EQ(pixel, 4);
    EXPECT_EQ(image.binx, 1);
    EXPECT_EQ(image.reportOutside, 1);
}

TEST_F(BadPixels, SayWhatIsWrongWithTheirFile) {
    const struct {
        std::vector<FitsTable> tables;
        int status;
        const char* message;
    } cases[] = {
        {{FitsTable(), FitsTable::image("PICTURE", {{1}})}, 1, "list HDU is not a table"},
        {{FitsTable::image("", {{1}})}, END_OF_FILE, "unable to move to second HDU [107]"},
        {{table("LENGTH").row({1, 1, 1, 1, 1})}, COL_NOT_FOUND, "unable to read YLENGTH data"},
    };
    for (const auto& [tables, status, message] : cases) {
        CaptureStderr();
        EXPECT_EQ(load(tables), status);
        EXPECT_THAT(GetCapturedStderr(), HasSubstr(message));
        // In the last case RAWX and RAWY were already read when YLENGTH failed; they must be
        // released too.
        EXPECT_EQ(list.rawx, nullptr);
    }
    writeFits(folder / "short.fits", {table()});
    promiseRows(folder / "short.fits");
    EXPECT_EQ(load_bad_pixel_list(&list, (folder / "short.fits").c_str()), END_OF_FILE);
    CaptureStderr();
    // An entry beyond the RAW range is only warned of; the loading succeeds.
    EXPECT_EQ(load({table().row({2048, 5, 1, 1, 0})}), 0);
    EXPECT_THAT(GetCapturedStderr(), HasSubstr("invalid bad pixel list entry 0 x=2048 yTop=5"));
    EXPECT_EQ(load_bad_pixel_list(&list, std::string(1024, 'a').c_str()), URL_PARSE_ERROR);
}
