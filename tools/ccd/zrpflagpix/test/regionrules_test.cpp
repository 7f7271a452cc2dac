/*
 * Checks the rules that mark regions of the CCDs in a pixel status map. Every test applies one
 * rule to a fresh map and reads the result back through flagsAt(), flaggedRows() or placesWith().
 * Coordinates run from 1 to ccdSize, and many cases sit at the chip's edge or at the limits of
 * int, where a rule must clip.
 */
#include "regionrules.h"

#include <gmock/gmock.h>

#include <map>
#include <set>

using namespace zrpflagpixlib;
using namespace ccdstatus;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

using Flags = std::set<int>;

// Flag n is held in bit n - 1: a status of 0x21 gives the flags 1 and 6.
Flags flagsAt(const PixelStatusMap& map, int ccd, int x, int y) {
    Flags flags;
    for (int flag = 1; flag <= flagCount; ++flag)
        if (map.at(ccd, x, y) >> (flag - 1) & 1) flags.insert(flag);
    return flags;
}

/// The flags of every row that has any, where they are the same along the whole row.
std::map<int, Flags> flaggedRows(const PixelStatusMap& map, int ccd) {
    // Rows without flags get no entry, so comparing the whole map also shows that the other rows
    // are empty in the sampled columns 1, 320 and 640.
    std::map<int, Flags> rows;
    for (int y = 1; y <= ccdSize; ++y) {
        const Flags flags = flagsAt(map, ccd, 1, y);
        for (int x : {320, 640}) EXPECT_EQ(flagsAt(map, ccd, x, y), flags) << "row " << y;
        if (!flags.empty()) rows[y] = flags;
    }
    return rows;
}

struct Place {
    int x, y;
    // Orders a std::set by x, then y, so the first place within a single column is the one with
    // the lowest y.
    auto operator<=>(const Place&) const = default;
};
std::ostream& operator<<(std::ostream& out, const Place& place) {
    return out << place.x << "," << place.y;
}

std::set<Place> placesWith(const PixelStatusMap& map, int ccd, Flag flag) {
    std::set<Place> places;
    for (int x = 1; x <= ccdSize; ++x)
        for (int y = 1; y <= ccdSize; ++y)
            if (map.at(ccd, x, y) & bitOf(flag)) places.insert({x, y});
    return places;
}

PixArray pixelAt(int ccd, int x, int y, int extent = 1) { return {{ccd}, {x}, {y}, {extent}, 1}; }

}  // namespace

// Only the side away from the boundary is flagged, to a depth of 2: 320 flags 319 and 318, 322
// flags 323 and 324. The pixel at 321 and the one in the corner flag nothing.
TEST(FlagBoundaryNeighbours, PointsAwayFromTheBoundary) {
    const struct {
        const char* name;
        int x, y;
        std::set<Place> outer, segment;
    } cases[] = {
        {"left edge", 1, 100, {{2, 100}, {3, 100}}, {}},
        {"right edge", 640, 100, {{639, 100}, {638, 100}}, {}},
        {"bottom edge", 320, 1, {{320, 2}, {320, 3}}, {}},
        {"top edge", 50, 640, {{50, 639}, {50, 638}}, {}},
        {"corner", 640, 1, {}, {}},
        {"left of the segment boundary", 320, 100, {}, {{319, 100}, {318, 100}}},
        {"on the segment boundary", 321, 100, {}, {}},
        {"right of the segment boundary", 322, 100, {}, {{323, 100}, {324, 100}}},
    };
    for (const auto& test : cases) {
        PixelStatusMap map;
        flagBoundaryNeighbours(map, 1, test.x, test.y, 2);
        EXPECT_EQ(placesWith(map, 1, nearOuterBoundary), test.outer) << test.name;
        EXPECT_EQ(placesWith(map, 1, nearSegmentBoundary), test.segment) << test.name;
    }
}

TEST(FlagWindow, FlagsWhatLiesOutsideAndTheBoundaryRows) {
    PixelStatusMap map;
    flagWindow(map, 161, 160, 1);
    for (int ccd : {0, 1}) {
        const auto rows = flaggedRows(map, ccd);
        // The window ends at row 161 + 160 - 1 = 320. Outside it lie 160 rows below and 320 above;
        // the 4 more are 161, 162, 319 and 320.
        EXPECT_EQ(rows.size(), 160 + 320 + 4u);
        EXPECT_EQ(rows.at(1), Flags{4});
        EXPECT_EQ(rows.at(160), (Flags{4, 22}));
        EXPECT_EQ(rows.at(161), Flags{12});
        EXPECT_EQ(rows.at(162), Flags{22});
        EXPECT_EQ(rows.at(319), Flags{22});
        EXPECT_EQ(rows.at(320), Flags{12});
        EXPECT_EQ(rows.at(321), (Flags{4, 22}));
        EXPECT_EQ(rows.at(640), Flags{4});
    }
    EXPECT_TRUE(flaggedRows(map, 2).empty());
}

// A window from -5 to 1994 has both boundary rows off the chip. One of size 1 has a single row as
// first and last, and one of size 0 leaves all 640 rows outside. Where start and size are both
// 2147483647, their sum exceeds an int.
TEST(FlagWindow, StaysOnTheCcd) {
    const struct {
        int start, size;
        int outside, onBoundary;
    } cases[] = {{1, 640, 0, 2},
                 {-5, 2000, 0, 0},
                 {2147483647, 2147483647, 640, 0},
                 {100, 1, 639, 1},
                 {100, 0, 640, 0}};
    for (const auto& test : cases) {
        PixelStatusMap map;
        flagWindow(map, test.start, test.size, 2147483647);
        int outside = 0, onBoundary = 0;
        for (int y = 1; y <= ccdSize; ++y) {
            outside += flagsAt(map, 0, 1, y).count(outOfWindow);
            onBoundary += flagsAt(map, 0, 1, y).count(windowBoundary);
        }
        EXPECT_EQ(outside, test.outside) << test.start;
        EXPECT_EQ(onBoundary, test.onBoundary) << test.start;
    }
}

TEST(FlagChargeInjectionRows, FlagsEachRowAndThoseAround) {
    PixelStatusMap map;
    flagChargeInjectionRows(map, {.period = 300, .offset = 4, .first = 6}, 1, 2);
    std::map<int, Flags> expected;
    // The first row is offset + first, 4 + 6 = 10; the period adds 300 until the chip ends.
    for (int row : {10, 310, 610}) {
        // Flags 31 to 36 tell the distance, up to three rows, whatever the arguments are. Flags 16
        // and 17 reach only as far as those ask: one row after, two before.
        expected[row - 3] = {36};
        expected[row - 2] = {17, 34};
        expected[row - 1] = {17, 32};
        expected[row] = {6};
        expected[row + 1] = {16, 31};
        expected[row + 2] = {33};
        expected[row + 3] = {35};
    }
    for (int ccd = 0; ccd < ccdCount; ++ccd) EXPECT_EQ(flaggedRows(map, ccd), expected) << ccd;
}

// Period 638 gives the rows 2 and 640, which keep those neighbours that are on the chip. A first
// row of 641 flags nothing, not even row 640 before it. From -1999999999 one period leads to row
// 1, so rows below the chip must be stepped over rather than end the search.
TEST(FlagChargeInjectionRows, SkipsOnlyWhatLiesOffTheChip) {
    const struct {
        const char* name;
        ChargeInjection injection;
        std::map<int, Flags> rows;
    } cases[] = {
        {"first row at the edge",
         {638, 0, 2},
         {{1, {32}},
          {2, {6}},
          {3, {31}},
          {4, {33}},
          {5, {35}},
          {637, {36}},
          {638, {34}},
          {639, {32}},
          {640, {6}}}},
        {"no period", {0, 0, 640}, {{637, {36}}, {638, {34}}, {639, {32}}, {640, {6}}}},
        {"first row above the chip", {10, 640, 1}, {}},
        {"first row far below the chip",
         {2000000000, -2000000000, 1},
         {{1, {6}}, {2, {31}}, {3, {33}}, {4, {35}}}},
    };
    for (const auto& [name, injection, rows] : cases) {
        PixelStatusMap map;
        flagChargeInjectionRows(map, injection, 0, 0);
        EXPECT_EQ(flaggedRows(map, 3), rows) << name;
    }
}

TEST(FlagPixelList, FlagsTheSquareAroundEachPixel) {
    PixelStatusMap map;
    // The pixels are (1, 640) and (3, 639) on CCD 2. Their squares share (2, 639) and (2, 640),
    // and neither pixel is its own neighbour, which leaves nine places.
    flagPixelList(map, {{2, 2}, {1, 3}, {640, 639}, {}, 2}, hotPixel, nearBadPixel, 1);
    EXPECT_EQ(placesWith(map, 2, hotPixel), (std::set<Place>{{1, 640}, {3, 639}}));
    EXPECT_EQ(placesWith(map, 2, nearBadPixel), (std::set<Place>{{1, 639},
                                                                 {2, 638},
                                                                 {2, 639},
                                                                 {2, 640},
                                                                 {3, 638},
                                                                 {3, 640},
                                                                 {4, 638},
                                                                 {4, 639},
                                                                 {4, 640}}));
    EXPECT_TRUE(placesWith(map, 1, nearBadPixel).empty());
}

// An extent of 41 from row 600 ends at 640: 41 bad rows, 599 for the rest. An extent of 1 marks no
// bad column, yet its pixel isn't in the rest either, hence 639.
TEST(MaskColumns, FlagsTheBadPartAndTheRestOfTheColumn) {
    const struct {
        const char* name;
        int y, extent;
        size_t badRows, restRows;
    } cases[] = {
        {"single pixel", 100, 1, 0, 639},
        {"up to the last row", 600, 41, 41, 599},
        {"whole column", 1, 640, 640, 0},
        {"no extent", 100, 0, 0, 640},
    };
    for (const auto& [name, y, extent, badRows, restRows] : cases) {
        PixelStatusMap map;
        maskColumns(map, pixelAt(0, 50, y, extent), 1);
        const auto bad = placesWith(map, 0, badColumn), rest = placesWith(map, 0, restOfBadColumn);
        EXPECT_EQ(bad.size(), badRows) << name;
        EXPECT_EQ(rest.size(), restRows) << name;
        if (badRows) {
            EXPECT_EQ(*bad.begin(), (Place{50, y})) << name;
        }
        EXPECT_EQ(placesWith(map, 0, nearBadPixel).size(), 2 * badRows) << name;
    }
}

// Rows 1 and 2 neighbour each other and so get the flag themselves, as does row 3, though it
// belongs to the bad part.
TEST(MaskColumns, FlagsNeighboursOfTheRestOfTheColumn) {
    PixelStatusMap map;
    maskColumns(map, pixelAt(0, 1, 3, 638), 1);
    EXPECT_EQ(placesWith(map, 0, restOfBadColumn), (std::set<Place>{{1, 1}, {1, 2}}));
    EXPECT_EQ(placesWith(map, 0, nearRestOfBadColumn),
              (std::set<Place>{{1, 1}, {1, 2}, {1, 3}, {2, 1}, {2, 2}, {2, 3}}));
}

TEST(MaskColumns, RefusesColumnsBeyondTheCcd) {
    // From row 600 on 41 rows remain, so 42 is the first extent too long. 600 + 2147483647 doesn't
    // fit an int, so the check can't rely on that sum.
    for (int extent : {-1, 42, 641, 2147483647, -2147483647}) {
        PixelStatusMap map;
        EXPECT_THAT([&] { maskColumns(map, pixelAt(0, 50, 600, extent), 1); },
                    ThrowsMessage<std::runtime_error>(HasSubstr("Illegal YEXTEND value")))
            << extent;
    }
}

// The pixels at x = 2 and x = 639 still flag all eight neighbours but not themselves; the one at x
// = 1 flags none.
TEST(FlagSurroundingBad, CountsInnerPixelsOnly) {
    const struct {
        const char* name;
        int x;
        Flag flag;
        size_t surrounding;
    } cases[] = {
        {"inner bad pixel", 2, badPixel, 8},
        {"bad pixel on the edge", 1, badPixel, 0},
        {"calibration source", 2, calibrationSource, 0},
        {"charge injection", 639, chargeInjectionPreceding, 8},
    };
    for (const auto& [name, x, flag, surrounding] : cases) {
        PixelStatusMap map;
        map.at(1, x, 100) = bitOf(flag);
        flagSurroundingBad(map);
        const auto places = placesWith(map, 1, badSurroundingPixel);
        EXPECT_EQ(places.size(), surrounding) << name;
        EXPECT_FALSE(places.contains({x, 100})) << name;
    }
}
