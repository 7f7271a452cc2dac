/*
 * Tests the operations on lists of intervals: union, intersection, separation, gaps and covered
 * length. The inputs are deliberately unsorted, overlapping, empty, reversed or NaN, since the
 * functions take lists in any state.
 */
#include "intervals.h"

#include <gmock/gmock.h>

#include <cmath>

using intervals::Interval;
using List = std::vector<Interval>;

namespace intervals {

// Test failures print intervals through this function. It is found by the argument's namespace, so
// it has to stay in intervals.
void PrintTo(const Interval& interval, std::ostream* out) {
    *out << interval.start << " to " << interval.stop;
}

}  // namespace intervals

// Touching intervals merge into one but have nothing in common. Empty, reversed and NaN intervals
// vanish. Each list may overlap itself: {8, 20} and {5, 15} count as {5, 20}, which shares {5, 10}
// with {0, 10}.
TEST(Intervals, AreMergedAndIntersected) {
    const struct {
        const char* name;
        List first, second, either, both;
    } cases[] = {
        {"touching", {{0, 10}}, {{10, 20}}, {{0, 20}}, {}},
        {"apart", {{5, 8}}, {{1, 4}}, {{1, 4}, {5, 8}}, {}},
        {"one inside the other", {{0, 10}}, {{2, 3}}, {{0, 10}}, {{2, 3}}},
        {"overlapping each other", {{0, 10}}, {{8, 20}, {5, 15}}, {{0, 20}}, {{5, 10}}},
        {"several pieces",
         {{20, 30}, {0, 10}},
         {{25, 40}, {5, 22}},
         {{0, 40}},
         {{5, 10}, {20, 22}, {25, 30}}},
        {"equal ends", {{0, 5}, {7, 9}}, {{3, 5}, {7, 9}}, {{0, 5}, {7, 9}}, {{3, 5}, {7, 9}}},
        {"no intervals", {{4, 4}, {6, 3}, {NAN, 9}}, {{1, NAN}, {0, 10}}, {{0, 10}}, {}},
        {"nothing", {}, {}, {}, {}},
    };
    for (const auto& [name, first, second, either, both] : cases) {
        List all = first;
        all.insert(all.end(), second.begin(), second.end());
        EXPECT_EQ(intervals::merged(all), either) << name;
        EXPECT_EQ(intervals::common(first, second), both) << name;
        EXPECT_EQ(intervals::common(second, first), both) << name;
    }
}

// A later interval loses what earlier ones cover: {20, 35} shrinks to {30, 35} behind {10, 30},
// and {45, 48} disappears inside {40, 50}. Touching ones stay separate and, unlike in a merge, the
// empty {60, 60} survives.
TEST(Intervals, CanStayApartWithoutOverlaps) {
    EXPECT_EQ(intervals::withoutOverlaps(
                  {{40, 50}, {10, 30}, {45, 48}, {20, 35}, {35, 40}, {60, 60}, {NAN, 5}}),
              (List{{10, 30}, {30, 35}, {35, 40}, {40, 50}, {60, 60}}));
}

// An interval without length still divides a gap, so {5, 5} leaves two pieces. What sticks out of
// the span is cut off.
TEST(Intervals, LeaveGapsInASpan) {
    const struct {
        const char* name;
        List list;
        Interval span;
        List expected;
    } cases[] = {
        {"nothing covered", {}, {1, 2}, {{1, 2}}},
        {"before, between and behind",
         {{300, 400}, {100, 200}},
         {0, 500},
         {{0, 100}, {200, 300}, {400, 500}}},
        {"overlapping", {{1, 8}, {2, 3}, {6, 9}}, {0, 10}, {{0, 1}, {9, 10}}},
        {"beyond the span", {{-5, 1}, {2, 20}, {30, 40}}, {0, 10}, {{1, 2}}},
        {"all behind it", {{30, 40}}, {0, 10}, {{0, 10}}},
        {"a moment", {{5, 5}}, {0, 10}, {{0, 5}, {5, 10}}},
        {"all covered", {{0, 10}}, {0, 10}, {}},
    };
    for (const auto& [name, list, span, expected] : cases)
        EXPECT_EQ(intervals::gaps(list, span), expected) << name;
}

// Overlapping intervals count once: from 12 to 45 the list covers 3 + 12 + 5 = 20. A reversed span
// gives 0.
TEST(Intervals, CoverPartOfASpan) {
    const List list{{10, 15}, {20, 30}, {25, 32}, {26, 27}, {40, 50}};
    const struct {
        Interval span;
        double covered;
    } cases[] = {{{11, 14}, 3},  {{14, 21}, 2}, {{12, 45}, 20}, {{26, 31}, 5},
                 {{0, 100}, 27}, {{33, 40}, 0}, {{15, 10}, 0}};
    for (const auto& [span, covered] : cases)
        EXPECT_EQ(intervals::overlap(list, span), covered) << span.start << " to " << span.stop;
}
