/*
 * Tests the way of area discrimination from header text to flagged pixels. Lists of numbers are
 * parsed, areas given in the readout columns of a segment are turned into ACTX and ACTY, and the
 * result is applied to an empty map whose pixels are then compared. Columns and rows of the input
 * count from 0, those of the map from 1.
 */
#include "areadiscrimination.h"

#include <gmock/gmock.h>

using namespace zrpflagpixlib;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {
// Four exclusions of four numbers each. The value -1 stands for a coordinate that isn't set, which
// is accepted while the area's switch is 0.
const std::vector<int> noExclusions(16, -1);
const std::vector<int> noInclusion(4, -1);
}  // namespace

// Brackets and spaces are skipped, "3x" counts as 3 and "x" as 0. Missing numbers, also an empty
// one after a comma, repeat the one before, surplus ones are dropped and one too large for an int
// becomes the largest int.
TEST(ParseIntegerList, RepeatsTheLastNumber) {
    const struct {
        const char* text;
        std::vector<int> numbers;
    } cases[] = {
        {"(10,20,0,639)", {10, 20, 0, 639}},
        {" ( (1, -2,3x,x ))\n", {1, -2, 3, 0}},
        {"1,2,)", {1, 2, 2, 2}},
        {"", {0, 0, 0, 0}},
        {"(1,2,3,4,5)", {1, 2, 3, 4}},
        {"99999999999,1,1,1", {2147483647, 1, 1, 1}},
    };
    for (const auto& [text, numbers] : cases) EXPECT_EQ(parseIntegerList(text, 4), numbers) << text;
}

// A segment has 320 columns. Where node and segment differ, ACTX falls as the column rises: column
// 0 of segment 0 is then 320 and column 319 is 1.
TEST(SegmentToActX, FollowsTheReadoutDirection) {
    const struct {
        int segment, readNode;
        long long first, last;
    } cases[] = {{0, 0, 1, 320}, {0, 1, 320, 1}, {1, 1, 321, 640}, {1, 0, 640, 321}};
    for (const auto& [segment, readNode, first, last] : cases) {
        EXPECT_EQ(segmentToActX(segment, readNode, 0), first) << segment << readNode;
        EXPECT_EQ(segmentToActX(segment, readNode, 319), last) << segment << readNode;
    }
}

// The outermost pixels of the inclusion are its boundary and don't count as outside. Rows 0 to 639
// are ACTY 1 to 640, so at ACTX 305 both ends of the column are boundary. ACTX 321 belongs to the
// other segment and must stay untouched.
TEST(AreaDiscrimination, FlagsOutsideTheInclusion) {
    // Read out against ACTX, columns 10 to 20 are ACTX 310 down to 300.
    const auto areas = transformAreaDiscrimToAct(0, 1, "C2S0ARON", {1, 0, 0, 0, 0},
                                                 {10, 20, 0, 639}, noExclusions);
    PixelStatusMap map;
    flagAreaDiscrimination(map, 2, 0, areas);
    const struct {
        int x, y;
        StatusWord flags;
    } cases[] = {
        {1, 1, bitOf(ccdstatus::outOfArea)},
        {299, 640, bitOf(ccdstatus::outOfArea)},
        {300, 100, bitOf(ccdstatus::areaBoundary)},
        {305, 1, bitOf(ccdstatus::areaBoundary)},
        {305, 100, 0},
        {305, 640, bitOf(ccdstatus::areaBoundary)},
        {310, 100, bitOf(ccdstatus::areaBoundary)},
        {311, 100, bitOf(ccdstatus::outOfArea)},
        {320, 100, bitOf(ccdstatus::outOfArea)},
        {321, 100, 0},
    };
    for (const auto& [x, y, flags] : cases) EXPECT_EQ(map.at(2, x, y), flags) << x << "," << y;
}

TEST(AreaDiscrimination, FlagsInsideExclusions) {
    std::vector<int> exclusions = noExclusions;
    // These are the numbers of the second exclusion, which the third switch turns on. Columns 0 to
    // 2 become ACTX 321 to 323, and rows 9 to 19 become ACTY 10 to 20.
    exclusions[4] = 0, exclusions[5] = 2, exclusions[6] = 9, exclusions[7] = 19;
    const auto areas =
        transformAreaDiscrimToAct(1, 1, "C0S1ARON", {0, 0, 1, 0, 0}, noInclusion, exclusions);
    PixelStatusMap map;
    flagAreaDiscrimination(map, 0, 1, areas);
    // The border of an exclusion is itself excluded and carries both flags, unlike that of an
    // inclusion.
    const StatusWord border = bitsOf(ccdstatus::outOfArea, ccdstatus::areaBoundary);
    const struct {
        int x, y;
        StatusWord flags;
    } cases[] = {
        {321, 15, border},       {322, 10, border},        {322, 15, bitOf(ccdstatus::outOfArea)},
        {323, 20, border},       {324, 15, StatusWord{0}}, {322, 9, StatusWord{0}},
        {320, 15, StatusWord{0}}};
    for (const auto& [x, y, flags] : cases) EXPECT_EQ(map.at(0, x, y), flags) << x << "," << y;
}

// A single -1 among the four numbers is enough to throw. The keyword's name is passed in so that
// the message can tell which area is meant.
TEST(AreaDiscrimination, NeedsTheAreasThatAreSwitchedOn) {
    EXPECT_THAT(
        [] {
            transformAreaDiscrimToAct(0, 0, "C1S0ARON", {1, 0, 0, 0, 0}, {0, 319, -1, 639},
                                      noExclusions);
        },
        ThrowsMessage<std::runtime_error>(HasSubstr("C1S0ARON keyword is set to on for inclusion "
                                                    "region, but coordinate is set to -1.")));
    EXPECT_THAT(
        [] {
            transformAreaDiscrimToAct(0, 0, "C1S0ARON", {0, 0, 0, 0, 1}, noInclusion, noExclusions);
        },
        ThrowsMessage<std::runtime_error>(HasSubstr("C1S0ARON keyword is set to on for exclusion "
                                                    "region, but coordinate is set to -1.")));
}
