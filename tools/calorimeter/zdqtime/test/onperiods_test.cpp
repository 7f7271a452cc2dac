/*
 * Runs LedHistory through small made-up tables and checks the periods it finds, the times it
 * refuses and the pulses that periodBetween and periodBefore lay out. The helper follow plays the
 * part of the table's reader: it derives the switch flags from changes between rows and marks the
 * last row. Expected values are worked out by hand from a spacing of 2 s in most cases.
 */
#include "onperiods.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace zdqtime;

namespace {

/// When the LED was last switched, as the rows of a table from 0 to 100 s tell.
struct Times {
    double on, off;
};

// The first row is compared with itself and so reports no switch; it only supplies the last on
// time. A NaN differs from any value, so the rows with and after one count as switched.
LedHistory follow(const std::vector<Times>& rows, Corrections corrections = {},
                  PulseSettings settings = {0.5, 2}) {
    LedHistory history(1, 0, 100, corrections);
    Times before = rows[0];
    for (size_t i = 0; i < rows.size(); ++i) {
        const auto [on, off] = rows[i];
        history.follow({on != before.on, off != before.off, on, off, settings}, i + 1,
                       i + 1 == rows.size());
        before = rows[i];
    }
    return history;
}

}  // namespace

TEST(LedHistory, TurnsSwitchesIntoPeriods) {
    // The final row is often a repeat, because a period still open there would end at 100 s
    // instead of its own off time. An LED lit from the start and switched off at 7 has floor(3.5)
    // + 1 = 4 pulses, hence the start at 7 - 8 = -1. In the story with 20 and 7, the off time then
    // falls back to 0, which closes the second period before its start.
    const struct {
        const char* story;
        std::vector<Times> rows;
        std::vector<Times> periods;
    } cases[] = {
        {"never switched", {{0, 0}, {0, 0}}, {}},
        {"on, off", {{0, 0}, {10, 0}, {10, 15}, {10, 15}}, {{10, 15}}},
        {"on and off between two rows", {{0, 0}, {10, 15}, {10, 15}, {10, 15}}, {{10, 15}}},
        {"on twice", {{0, 0}, {10, 0}, {12, 0}, {12, 15}, {12, 15}}, {{10, 15}}},
        {"off twice", {{0, 0}, {10, 0}, {10, 15}, {10, 17}, {10, 17}}, {{10, 15}}},
        {"still on at the end", {{0, 0}, {10, 0}, {10, 0}}, {{10, 100}}},
        {"on from the start, pulses counted back", {{0, 0}, {0, 7}, {0, 7}}, {{-1, 7}}},
        {"on since long before the table", {{-1e9, 0}, {-1e9, 7}, {-1e9, 7}}, {{-1, 7}}},
        {"off and on again between two rows",
         {{0, 0}, {20, 7}, {20, 0}, {20, 30}, {20, 30}},
         {{-1, 7}, {20, 0}}},
        {"a missing time tells nothing",
         {{0, 0}, {NAN, 0}, {10, 0}, {10, 15}, {10, 15}},
         {{10, 15}}},
    };
    for (const auto& [story, rows, periods] : cases) {
        // Pairs can be compared and printed by EXPECT_EQ, which the plain structs don't offer.
        std::vector<std::pair<double, double>> found, expected;
        const LedHistory history = follow(rows);
        for (const OnPeriod& period : history.periods())
            found.push_back({period.start, period.stop});
        for (const auto& [on, off] : periods) expected.push_back({on, off});
        EXPECT_EQ(found, expected) << story;
    }
}

TEST(LedHistory, GoesOnFromThePulseBeforeTheTable) {
    LedHistory history(1, 0, 100, {});
    // The start at -70 lies more than reportDelay before the table and passes only because the
    // spacing is 80. Until 15 s that makes 85 / 80, rounded up to 2 pulses, at -70 and 10.
    history.beginLit(-70, {0.5, 80});
    history.follow({false, true, -70, 15, {}}, 2, false);
    ASSERT_EQ(history.periods().size(), 1u);
    EXPECT_EQ(history.periods()[0].start, -70);
    EXPECT_EQ(history.periods()[0].pulses.count, 2);
}

TEST(LedHistory, RefusesTimesFarOutsideTheTable) {
    // In the last table the LED is lit from the start, so its on time of -500 is raised to 0 and
    // the off time is what gets refused.
    const std::vector<Times> wrong[] = {
        {{0, 0}, {10, 0}, {10, 1e9}, {10, 1e9}},
        {{0, 0}, {-1e9, 0}, {-1e9, 15}, {-1e9, 15}},
        {{0, 0}, {10, 0}, {10, INFINITY}, {10, INFINITY}},
        {{-500, 0}, {-500, 1e9}, {-500, 1e9}},
    };
    for (const std::vector<Times>& rows : wrong)
        EXPECT_THAT([&] { follow(rows); },
                    testing::ThrowsMessage<std::runtime_error>(
                        testing::HasSubstr("the table lasts from 0 to 100 s")));
    // No table bounds the times here; the limit on the number of pulses has to stop it.
    EXPECT_THROW(periodBetween(0, 1e300, {0.5, 2}, {}), std::runtime_error);
}

TEST(OnPeriods, HoldTheirPulses) {
    const struct {
        const char* what;
        bool startIsKnown;
        PulseSettings settings;
        Corrections corrections;
        double start, length;
        long long count;
    } cases[] = {
        // From 10 to 17 s.
        {"a pulse each 2 s", true, {0.5, 2}, {0, 0}, 10, 0.5, 4},
        {"moved as a whole", true, {0.5, 2}, {3, 0}, 13, 0.5, 4},
        {"with afterglow", true, {0.5, 2}, {0, 1}, 10, 1.5, 4},
        {"afterglow fills the gaps", true, {0.5, 2}, {0, 3}, 10, 10, 1},
        {"no spacing", true, {0.5, 0}, {0, 0.25}, 10, 7.25, 1},
        {"counted back", false, {0.5, 2}, {0, 0}, 9, 0.5, 4},
        {"counted back and moved", false, {0.5, 2}, {-3, 0}, 6, 0.5, 4},
        {"counted back, no gaps", false, {0.5, 2}, {0, 3}, 9, 9.5, 1},
        {"counted back, no spacing", false, {0.5, -1}, {0, 0.25}, 10, 7.25, 1},
    };
    for (const auto& [what, startIsKnown, settings, corrections, start, length, count] : cases) {
        // The two functions take their times in opposite order: periodBefore wants the end first.
        const PulseTrain pulses = startIsKnown ? periodBetween(10, 17, settings, corrections).pulses
                                               : periodBefore(17, 10, settings, corrections).pulses;
        // Exact comparison works because these times and lengths are multiples of a quarter, which
        // a double holds without rounding.
        EXPECT_EQ(pulses.start, start) << what;
        EXPECT_EQ(pulses.length, length) << what;
        EXPECT_EQ(pulses.count, count) << what;
    }
}
