/*
 * Tests the way from nine pixels to a grade and a PHA: the lookup of the hit pattern, the split
 * threshold and the mask for bad pixels. A pattern has one bit for each pixel at or above the
 * threshold, and the table turns it into a preliminary grade that selects the rule for the sum.
 * Charge in the outer ring of the 5x5 pixels can change the final grade but doesn't enter the sum.
 * Most tests fill just the table entries they need, and patterns without an entry have grade 0.
 */
#include "grading.h"

#include <cmath>
#include <gmock/gmock.h>

using namespace vendasklib;

namespace {

// Pixel n is bit n, so hits({0, 2}) is 1 + 4 = 5.
constexpr unsigned hits(std::initializer_list<int> pixels) {
    unsigned pattern = 0;
    for (const int pixel : pixels) pattern |= 1u << pixel;
    return pattern;
}

/// Outer pixels are numbered from 9 to 24.
constexpr unsigned outer(int pixel) { return 1u << (24 - pixel); }

}  // namespace

TEST(GradeWithThreshold, FollowsThePatternTable) {
    GradeData grades;
    grades.m_grade[hits({0})] = 1;
    grades.m_grade[hits({0, 2})] = 2;
    grades.m_grade[hits({0, 4})] = 3;
    grades.m_grade[hits({0, 1, 2, 4})] = grades.m_grade[hits({0, 2, 3, 5})] =
        grades.m_grade[hits({0, 2, 3, 4, 5})] = 6;
    grades.m_grade[hits({0, 7, 8, 5})] = 8;
    grades.m_grade[hits({0, 1, 8})] = 7;
    grades.m_grade[hits({0, 6})] = 12;

    // The threshold is 10. In the case with the first two sides, the sum takes sides 2 and 4 and
    // the corner 1 between them, even though that is below the threshold: 100 + 20 + 25 - 1 = 144.
    // Pixels 3 and 5 are hit but left out.
    const struct {
        const char* name;
        Phas phas;
        unsigned outerMost;
        int grade;
        double pha;
    } cases[] = {
        {"centre alone", {100, 9, 9, 9, 9, 9, 9, 9, 9}, 0, 1, 100},
        {"pattern not in the table", {100, 9, 10, 9, 9, 9, 9, 10, 9}, 0, 0, 100},
        {"centre below threshold", {5}, 0, 0, 5},
        {"side at the threshold", {100, 9, 10, 9}, 0, 2, 110},
        {"side below another", {100, 0, 0, 0, 20}, 0, 3, 120},
        {"charge beyond the side", {100, 0, 20}, outer(11), 10, 120},
        {"charge beyond, not next to it", {100, 0, 20}, outer(9) | outer(12), 2, 120},
        {"two sides and their corner", {100, 15, 20, 0, 30}, 0, 6, 165},
        {"charge beyond the corner", {100, 15, 20, 0, 30}, outer(14), 10, 165},
        {"corner above its sides", {100, 0, 20, 40, 0, 30}, outer(12), 11, 190},
        {"sum with the first two sides", {100, -1, 20, 40, 25, 30}, 0, 11, 144},
        {"corner below zero", {100, 0, 0, 0, 0, 20, 0, 20, 15}, 0, 6, 155},
        {"scattered, nothing beyond", {100, 20, 0, 0, 0, 0, 0, 0, 30}, 0, 9, 150},
        {"scattered corners don't go on", {100, 20, 0, 0, 0, 0, 0, 0, 30}, outer(10), 9, 150},
        {"grade without a rule", {100, 0, 0, 0, 0, 0, 20}, 0, -1, 0},
        {"more than the last channel", {4000, 0, 200}, 0, 2, 4095},
    };
    for (const auto& [name, phas, outerMost, grade, pha] : cases) {
        const Grading found = gradeWithThreshold(phas, outerMost, grades, 10);
        EXPECT_EQ(found.grade, grade) << name;
        EXPECT_EQ(found.pha, pha) << name;
    }
}

// Tries the 16 outer pixels one at a time. Charge goes on only where an outer pixel shares an edge
// with one of the inner pixels, so the corners 9, 13, 20 and 24 must leave the grade at 2.
TEST(GradeWithThreshold, SeesChargeGoOnNextToEachPixel) {
    // Rows of the 5x5 pixels.
    const int places[5][5] = {{9, 10, 11, 12, 13},
                              {14, 1, 2, 3, 15},
                              {16, 4, 0, 5, 17},
                              {18, 6, 7, 8, 19},
                              {20, 21, 22, 23, 24}};
    const Phas allHit{100, 90, 90, 90, 90, 90, 90, 90, 90};
    GradeData grades;
    // Any pattern has grade 2, so that a 10 can only come from the outer pixel.
    grades.m_grade.fill(2);
    const auto touches = [&](int row, int column, int pixel) {
        const int steps[][2] = {{-1, 0}, {1, 0}, {0, -1}, {0, 1}};
        for (const auto& [down, right] : steps) {
            // Steps off the grid are skipped before places is read.
            const int r = row + down, c = column + right;
            if (r >= 0 && r < 5 && c >= 0 && c < 5 && places[r][c] == pixel) return true;
        }
        return false;
    };
    for (int row = 0; row < 5; ++row)
        for (int column = 0; column < 5; ++column) {
            const int pixel = places[row][column];
            if (pixel < 9) continue;
            bool next = false;
            // The centre is left out because it touches no outer pixel.
            for (int inner = 1; inner < 9; ++inner) next |= touches(row, column, inner);
            EXPECT_EQ(gradeWithThreshold(allHit, outer(pixel), grades, 10).grade, next ? 10 : 2)
                << pixel;
        }
}

TEST(GradePHA, TakesTheSplitThresholdFromParametersOrCalibration) {
    GradeData grades;
    grades.m_grade[hits({0})] = 1;
    grades.m_grade[hits({0, 2})] = 2;
    grades.m_grade[hits({0, 2, 4})] = 3;
    SpThData splitThresholds;
    splitThresholds.m_ccdid = splitThresholds.m_segment = splitThresholds.m_readnode = {1};
    splitThresholds.m_spthOffset = {20};
    splitThresholds.m_spthLinr = {0.5};
    const Phas phas{100, 0, 40, 0, 15};

    // The slope multiplies the first PHA. With the calibration, the first threshold of 20 drops
    // the 15 and gives 140. The second is 20 + 0.5 * 140 = 90, which drops the 40 too and leaves
    // 100. A CCD without a calibration row gets grade 0 and the centre alone.
    const struct {
        const char* name;
        bool iterate, fromCalibration;
        int ccdId;
        Grading first, final;
    } cases[] = {
        {"constant", false, false, 1, {3, 155}, {3, 155}},
        {"with a slope", true, false, 1, {3, 155}, {2, 140}},  // 10 + 0.1 * 155
        {"calibration", false, true, 1, {2, 140}, {2, 140}},
        {"calibration with slope", true, true, 1, {2, 140}, {1, 100}},
        {"CCD without calibration", true, true, 2, {0, 100}, {0, 100}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        Params par;
        par.spthoffset = 10;
        par.spthslope = 0.1;
        par.spthiter = test.iterate;
        par.spthquirn = test.fromCalibration;
        Event event;
        event.ccdId = test.ccdId;
        event.segment = event.readNode = 1;
        const auto [first, final] = gradePHA(phas, 0, event, par, grades, splitThresholds);
        EXPECT_EQ(first.grade, test.first.grade);
        EXPECT_EQ(first.pha, test.first.pha);
        EXPECT_EQ(final.grade, test.final.grade);
        EXPECT_EQ(final.pha, test.final.pha);
    }
}

TEST(GradePHA, NeedsTheEventsSplitThreshold) {
    SpThData splitThresholds;
    splitThresholds.m_ccdid = splitThresholds.m_segment = splitThresholds.m_readnode = {0};
    splitThresholds.m_spthOffset = {20};
    splitThresholds.m_spthLinr = {NAN};
    Params par;
    par.spthquirn = true;
    // The slope is undefined, but without iteration it isn't needed and doesn't matter.
    EXPECT_NO_THROW(gradePHA({}, 0, {}, par, {}, splitThresholds));
    par.spthiter = true;
    EXPECT_THROW(gradePHA({}, 0, {}, par, {}, splitThresholds), std::runtime_error);
}

TEST(ApplyMask, RejectsOrLeavesOutBadPixels) {
    // Sides 2 and 4 with corner 1 between them: 100 + 20 + 30 + 15 = 165. Without side 4 the
    // corner doesn't count either, which leaves 120.
    const Phas whole{100, 15, 20, 0, 30};
    const struct {
        const char* name;
        Phas phas;
        int masked, badpixopt;
        bool usable;
        double pha;
    } cases[] = {
        {"mask ignored", whole, 4, 1, true, 165},
        {"side left out", whole, 4, 2, true, 120},
        {"corner left out", whole, 1, 2, true, 150},
        {"centre left out", whole, 0, 2, false, 0},
        {"event rejected", whole, 4, 3, false, 0},
        {"centre below 0", {-0.1, 50}, 9, 1, false, 0},
        {"pixel not a number", {100, 0, NAN}, 9, 1, false, 0},
    };
    GradeData grades;
    // Grade 6 for any pattern, so that the sum depends on the pixels that applyMask() leaves.
    grades.m_grade.fill(6);
    for (const auto& test : cases) {
        // Index 9 is beyond the nine pixels, so the last two cases have none masked and fail
        // because of their values alone.
        int mask[10] = {};
        mask[test.masked] = 1;
        Phas phas = test.phas;
        EXPECT_EQ(applyMask(phas, mask, test.badpixopt), test.usable) << test.name;
        // The pixels of a rejected event aren't graded, so the PHA of 0 in those cases isn't
        // compared.
        if (!test.usable) continue;
        EXPECT_EQ(gradeWithThreshold(phas, 0, grades, 10).pha, test.pha) << test.name;
    }
}
