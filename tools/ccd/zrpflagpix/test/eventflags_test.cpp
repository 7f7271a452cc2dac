/*
 * Tests how an event gets its flags from the map: those of its own pixel go into its status and
 * the totals, and bad surrounding pixels are marked in phasMask. The tests put flags into a map on
 * CCD 2, pass an event there to flagEvent() and compare what it has changed. The limits for column
 * values and the choice of pixels to list are tested on their own.
 */
#include "eventflags.h"

#include <algorithm>

#include <gmock/gmock.h>

using namespace zrpflagpixlib;
using namespace ccdstatus;
using testing::ElementsAre;
using testing::ElementsAreArray;

namespace {

// The default segment and node make a readout that isn't mirrored.
Event eventAt(int x, int y, int segment = 0, int readnode = 0) {
    Event event;
    event.ccdid = 2;
    event.actx = x;
    event.acty = y;
    event.segment = segment;
    event.readnode = readnode;
    return event;
}

// Bit 0 holds flag 1. The numbers come out in rising order, so they can be compared with a written
// list.
std::vector<int> flagsOf(const Event& event) {
    std::vector<int> flags;
    for (int flag = 1; flag <= flagCount; ++flag)
        if (event.status.bits[flag - 1]) flags.push_back(flag);
    return flags;
}

}  // namespace

// The null value lies within the range here, so a test of the range alone would allow it.
TEST(ColumnLimits, TreatNullAsIllegalWhereverItLies) {
    const ColumnLimits limits{.null = 2, .lowest = 0, .highest = 3};
    const struct {
        int value;
        bool allowed;
    } cases[] = {{-1, false}, {0, true}, {2, false}, {3, true}, {4, false}, {255, false}};
    for (const auto& [value, allowed] : cases) EXPECT_EQ(limits.allow(value), allowed) << value;
}

// The event gets flag 1 on top if one of the pixel's flags is in the mask. The masks try a flag on
// either side of bit 32.
TEST(FlagEvent, SetsAndCountsThePixelsFlags) {
    PixelStatusMap map;
    map.at(2, 100, 200) = bitsOf(hotPixel, thirdPrecedingRow);
    FlagTotals totals{};
    const struct {
        const char* name;
        StatusWord badStatusMask;
        std::vector<int> flags;
    } cases[] = {
        {"no bad flag", bitOf(badPixel), {9, 36}},
        {"bad low flag", bitOf(hotPixel), {1, 9, 36}},
        {"bad high flag", bitOf(thirdPrecedingRow), {1, 9, 36}},
    };
    for (const auto& [name, badStatusMask, flags] : cases) {
        Event event = eventAt(100, 200);
        flagEvent(map, {.badStatusMask = badStatusMask}, event, totals);
        EXPECT_EQ(flagsOf(event), flags) << name;
    }
    // The totals run on over the three events: two of them got flag 1, and all three got 9 and 36.
    // Flag n is counted at index n - 1.
    EXPECT_EQ(totals[0], 2);
    EXPECT_EQ(totals[8], 3);
    EXPECT_EQ(totals[35], 3);
}

// Flag 7 comes from the map in both cases. A reset clears 5, 23, 31 and 48 from before but keeps
// 24 and 30, which the event must not lose. It clears phasMask too; without it, old marks stay.
TEST(FlagEvent, ResetsOnlyItsOwnFlags) {
    PixelStatusMap map;
    map.at(2, 100, 200) = bitOf(badPixel);
    const struct {
        bool reset;
        std::vector<int> flags;
        int mask;
    } cases[] = {{false, {5, 7, 23, 24, 30, 31, 48}, 1}, {true, {7, 24, 30}, 0}};
    for (const auto& [reset, flags, mask] : cases) {
        Event event = eventAt(100, 200);
        for (int flag : {5, 23, 24, 30, 31, 48}) event.status.bits[flag - 1] = 1;
        event.phasMask[0] = event.phasMask[8] = 1;
        FlagTotals totals{};
        flagEvent(map, {.resetFlags = reset}, event, totals);
        EXPECT_EQ(flagsOf(event), flags);
        EXPECT_THAT(event.phasMask, ElementsAre(mask, 0, 0, 0, 0, 0, 0, 0, mask));
        // Flag 5 was on the event beforehand and isn't set by the map, so it must not be counted.
        EXPECT_EQ(totals[4], 0);
    }
}

// Elements 1 to 8 run from below left to above right, and 0 is the pixel itself. Mirroring swaps
// left and right, so 1 trades places with 3, 4 with 5 and 6 with 8, while 2 and 7 stay.
TEST(FlagEvent, MarksBadNeighboursInReadoutOrder) {
    const struct {
        const char* name;
        int badX, badY, element, mirroredElement;
    } cases[] = {
        {"below left", 99, 199, 1, 3},
        {"below", 100, 199, 2, 2},
        {"below right", 101, 199, 3, 1},
        {"left", 99, 200, 4, 5},
        {"right", 101, 200, 5, 4},
        {"above left", 99, 201, 6, 8},
        {"above", 100, 201, 7, 7},
        {"above right", 101, 201, 8, 6},
        {"the pixel itself", 100, 200, -1, -1},
    };
    // Segment and node that differ mean a mirrored readout, but only for nodes 0 and 1: node 2 is
    // treated as not mirrored.
    const struct {
        int segment, readnode;
        bool mirrored;
    } readouts[] = {{0, 0, false}, {0, 1, true}, {1, 0, true}, {1, 1, false}, {0, 2, false}};
    for (const auto& test : cases) {
        PixelStatusMap map;
        map.at(2, test.badX, test.badY) = bitOf(flickeringPixel);
        for (const auto& [segment, readnode, mirrored] : readouts) {
            Event event = eventAt(100, 200, segment, readnode);
            FlagTotals totals{};
            flagEvent(map, {}, event, totals);
            int expected[9] = {};
            const int element = mirrored ? test.mirroredElement : test.element;
            // The event's own pixel has -1, so no element is expected: its flags don't reach
            // phasMask.
            if (element > 0) expected[element] = 1;
            EXPECT_THAT(event.phasMask, ElementsAreArray(expected))
                << test.name << ", segment " << segment << ", node " << readnode;
        }
    }
}

// With the whole CCD bad, a 0 shows a neighbour that wasn't examined. Those at ACTX or ACTY 1 are
// passed over like those off the CCD, so the event at 1, 1 keeps only element 8, the pixel at 2,
// 2. Neighbours at 640 do count.
TEST(FlagEvent, ExaminesNoNeighboursAtTheCcdsStart) {
    PixelStatusMap map;
    map.mark(2, wholeCcd, bitOf(badPixel));
    const struct {
        const char* name;
        int x, y;
        std::vector<int> mask;
    } cases[] = {
        {"first corner", 1, 1, {0, 0, 0, 0, 0, 0, 0, 0, 1}},
        {"second column", 2, 100, {0, 0, 1, 1, 0, 1, 0, 1, 1}},
        {"last corner", 640, 640, {0, 1, 1, 0, 1, 0, 0, 0, 0}},
    };
    for (const auto& [name, x, y, mask] : cases) {
        Event event = eventAt(x, y);
        FlagTotals totals{};
        flagEvent(map, {}, event, totals);
        EXPECT_THAT(event.phasMask, ElementsAreArray(mask)) << name;
    }
}

// Without copyPhas the pulse heights stay at 0. With it, the null of the inner block, -1, turns
// into that of phas, -999, and isn't copied as a number.
TEST(FlagEvent, CopiesPulseHeightsAndKeepsNullsNull) {
    const PixelStatusMap map;
    Event event = eventAt(100, 200);
    const int inner[9] = {10, -1, 12, 13, 14, 15, 16, 17, -1};
    std::copy_n(inner, 9, event.phasInner);
    FlagTotals totals{};
    flagEvent(map, {}, event, totals);
    EXPECT_EQ(event.phas[0], 0);
    flagEvent(map, {.copyPhas = true, .innerNull = -1, .phasNull = -999}, event, totals);
    EXPECT_THAT(event.phas, ElementsAre(10, -999, 12, 13, 14, 15, 16, 17, -999));
}

// Tries each flag alone up to 36, so flags that aren't listed are checked as well.
TEST(IsListed, SelectsByThePixelsFlags) {
    const std::vector<int> listed{1, 7, 8, 9, 10, 12, 13, 15, 16, 17, 18, 19, 21, 22, 23};
    std::vector<int> found;
    for (int flag = 1; flag <= thirdPrecedingRow; ++flag)
        if (isListed(bitOf(static_cast<Flag>(flag)))) found.push_back(flag);
    EXPECT_EQ(found, listed);
}
