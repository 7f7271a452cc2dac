/*
 * Tests how pixels are chosen by time from the rows of a table. badPixelsAt() takes the rows that
 * share one time as a list and picks the list in force, while pixelsBetween() takes each row
 * within an interval. Both check the position of the rows they take and ignore the rest.
 */
#include "pixarray.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace zrpflagpixlib;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::ThrowsMessage;

namespace {

/// Rows with ACTX 1, 2, 3 ... and YEXTEND 11, 12, 13 ...
std::vector<PixelRow> rowsAt(const std::vector<double>& times) {
    std::vector<PixelRow> rows;
    // The number i serves as row, ACTX and, with 10 added, YEXTEND, so a result shows which rows
    // were picked.
    for (int i = 1; double time : times) {
        rows.push_back({i, time, i, 100, 3, 10 + i});
        ++i;
    }
    return rows;
}

}  // namespace

// A list that starts exactly at tstart gives way to an older one: at 200 the list of 100 is taken.
// Only the first list is accepted at its own time. Row 5 has no valid time and belongs to no list.
TEST(BadPixelsAt, TakesTheLastOlderList) {
    const auto rows = rowsAt({100, 100, 200, 200, NAN, 300});
    const struct {
        double tstart;
        std::vector<int> actx;
    } cases[] = {{100, {1, 2}}, {150, {1, 2}}, {200, {1, 2}}, {250, {3, 4}}, {400, {6}}};
    for (const auto& [tstart, actx] : cases) {
        const PixArray pixels = badPixelsAt(tstart, rows, "bad.fits");
        EXPECT_EQ(pixels.actx, actx) << tstart;
        EXPECT_EQ(pixels.npixel, static_cast<int>(actx.size())) << tstart;
        EXPECT_EQ(pixels.yextend.front(), 10 + actx.front()) << tstart;
    }
}

// The two rows of time 200 aren't adjacent, yet form one list and keep their order in the table.
TEST(BadPixelsAt, KnowsListsInAnyOrder) {
    EXPECT_THAT(badPixelsAt(250, rowsAt({300, 200, 100, 200}), "bad.fits").actx, ElementsAre(2, 4));
}

// A table whose only time is NAN has no list at all and must throw as well.
TEST(BadPixelsAt, NeedsAListInForce) {
    EXPECT_THAT([] { badPixelsAt(99, rowsAt({100}), "bad.fits"); },
                ThrowsMessage<std::runtime_error>(HasSubstr(
                    "First time in bad.fits should not be greater than TSTART in event file")));
    EXPECT_THAT([] { badPixelsAt(99, rowsAt({NAN}), "bad.fits"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("bad.fits")));
}

// The times 99.9 and 200.1 lie just outside, and NAN is in no interval.
TEST(PixelsBetween, IncludesBothEnds) {
    const auto rows = rowsAt({299, 100, 99.9, 200, NAN, 200.1});
    EXPECT_THAT(pixelsBetween(100, 200, rows, "hot.fits").actx, ElementsAre(2, 4));
    EXPECT_THAT(pixelsBetween(1, 2, rows, "hot.fits").actx, IsEmpty());
}

// Where several values are wrong, the message names the first of CCD_ID, ACTX and ACTY. The row
// number is the one stored in the row, 7, and not its index.
TEST(PixelLists, RefuseSelectedPixelsOffTheCcds) {
    const struct {
        int ccdid, actx, acty;
        const char* column;
    } cases[] = {{4, 0, 0, "CCD_ID"}, {-1, 1, 1, "CCD_ID"}, {0, 0, 0, "ACTX"},
                 {0, 641, 1, "ACTX"}, {0, 1, 0, "ACTY"},    {0, 1, 641, "ACTY"}};
    for (const auto& [ccdid, actx, acty, column] : cases) {
        const std::vector<PixelRow> rows{{7, 100, actx, acty, ccdid, 1}};
        const std::string message =
            "Invalid value of " + std::string(column) + " in file hot.fits at row 7 Aborting...";
        EXPECT_THAT([&] { pixelsBetween(0, 200, rows, "hot.fits"); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)));
        EXPECT_THAT([&] { badPixelsAt(200, rows, "hot.fits"); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)));
        // The same row has time 100 and falls outside this interval, so its bad position causes no
        // error.
        EXPECT_EQ(pixelsBetween(0, 99, rows, "hot.fits").npixel, 0);
    }
}
