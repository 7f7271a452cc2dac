/*
 * Checks assemble() on events whose pulse heights are numbered in a row, so each output element
 * shows where it came from. The table covers the four outcomes, with the values, null flags and
 * status flags expected of each; a second test looks at flags set beforehand.
 */
#include "assembly.h"

#include <gmock/gmock.h>

#include <numeric>

using namespace zrpphaslib;
using testing::Each;
using testing::ElementsAreArray;

namespace {

// They differ, so that a null copied without translation would show.
constexpr short inputNull = -1, outputNull = -999;

/// Pulse heights 1 to 25, of which the given numbers are null at the end of both blocks.
Event eventWithNulls(int innerNulls, int ringNulls) {
    // The inner block gets 1 to 9 and the ring 10 to 25, so element i of a complete PHASALL is i +
    // 1.
    Event event;
    std::iota(event.inner.values, std::end(event.inner.values), short{1});
    std::iota(event.ring.values, std::end(event.ring.values), short{10});
    for (int i = innerPixels - innerNulls; i < innerPixels; ++i) {
        event.inner.values[i] = inputNull;
        event.inner.nulls[i] = 1;
    }
    for (int i = ringPixels - ringNulls; i < ringPixels; ++i) {
        event.ring.values[i] = inputNull;
        event.ring.nulls[i] = 1;
    }
    // What an earlier row left behind.
    std::fill_n(event.phas.values, innerPixels, short{77});
    // Elements that assemble() failed to write would keep the 77 or the null flag.
    std::fill_n(event.phasall.nulls, allPixels, char{1});
    return event;
}

}  // namespace

TEST(Assemble, CopiesWhatIsThere) {
    const struct {
        const char* name;
        int innerNulls, ringNulls;
        bool processable;
        Outcome outcome;
        bool innerWritten;
        int flag;
    } cases[] = {
        {"complete", 0, 0, true, Outcome::complete, true, 0},
        {"one of each left", 8, 15, true, Outcome::complete, true, 0},
        {"no ring", 3, 16, true, Outcome::innerOnly, true, 24},
        {"ring alone", 9, 0, true, Outcome::missing, false, 25},
        {"nothing", 9, 16, true, Outcome::missing, false, 25},
        {"rejected", 0, 0, false, Outcome::rejected, false, 0},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        Event event = eventWithNulls(test.innerNulls, test.ringNulls);
        EXPECT_EQ(assemble(event, test.processable, outputNull), test.outcome);

        // With 8 and 15 nulls one pulse is left in either block: elements 0 and 9, with the values
        // 1 and 10. A missing or rejected event has none.
        const int inner = test.innerWritten ? innerPixels - test.innerNulls : 0;
        const int ring = test.innerWritten ? ringPixels - test.ringNulls : 0;
        for (int i = 0; i < allPixels; ++i) {
            const bool there = i < innerPixels ? i < inner : i - innerPixels < ring;
            EXPECT_EQ(event.phasall.values[i], there ? i + 1 : outputNull) << i;
            EXPECT_EQ(event.phasall.nulls[i], there ? 0 : 1) << i;
            if (i >= innerPixels) continue;
            EXPECT_EQ(event.phas.values[i], event.phasall.values[i]) << i;
            EXPECT_EQ(event.phas.nulls[i], event.phasall.nulls[i]) << i;
        }
        // Flags count from 1, so a case with flag 0 expects none to be set.
        for (int flag = 1; flag <= ccdstatus::flagCount; ++flag)
            EXPECT_EQ(event.status.bits[flag - 1], flag == test.flag) << flag;
    }
}

// A complete event sets no flag itself, so flag 25 can only be the one set before; assemble() must
// not clear it.
TEST(Assemble, KeepsFlagsThatWereSet) {
    Event event = eventWithNulls(0, 0);
    event.status.set(ccdstatus::innerBlockMissing);
    assemble(event, true, outputNull);
    EXPECT_TRUE(event.status.has(ccdstatus::innerBlockMissing));
}
