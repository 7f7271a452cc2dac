/*
 * Tests the grouping of events, the limits of the search parameters and the checks on the order of
 * events and files. Groups puts a recording callback in place of the fit, so a test adds events
 * one second apart and compares the time spans of the groups that would have been fitted.
 */
#include <gmock/gmock.h>

#include <limits>

#include "eventfiles.h"
#include "eventgroups.h"
#include "groupfitter.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

// Each case breaks one limit: 1e9 / 1 steps for the shift, and 10 / 1e-9 = 1e10 for the width,
// after a shift of 100 / 1 steps has passed.
TEST(FitParameters, RefusesSearchesWithoutAnEnd) {
    const struct {
        double maxShift, widthStep;
        const char* steps;
    } cases[] = {{1e9, 1, "maxdshift with searchstepshift would take 1e+09 steps"},
                 {100, 1e-9, "maxdwidth with searchstepwidth would take 1e+10 steps"}};
    for (const auto& [maxShift, widthStep, steps] : cases) {
        gaingroups::FitParameters search;
        search.fitWidth = true;
        search.shiftStep = search.shiftTolerance = search.widthTolerance = 1;
        search.maxWidthChange = 10;
        search.maxShift = maxShift;
        search.widthStep = widthStep;
        // The names may stay null, as check doesn't use them while uncertainties is false.
        EXPECT_THAT([&] { search.check({}); },
                    testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr(steps)));
    }
}

// Of 250 events, an overlap of 20 lets 80 percent go, which is 200. 99.5 is cut to 0 percent and
// 1e300 is held at 0, and both still let one event go.
TEST(GroupRules, KeepsAPercentageOfAGroup) {
    const struct {
        double overlap;
        int leaving;
    } cases[] = {{0, 250}, {20, 200}, {99.5, 1}, {100, 1}, {1e300, 1}, {-1, 250}};
    for (const auto& [overlap, leaving] : cases)
        EXPECT_EQ((gaingroups::GroupRules{250, 10, 0, overlap}.eventsLeaving()), leaving)
            << overlap;
}

namespace {

/// Groups events and notes, for each fit, the times of its first and last event.
class Groups {
public:
    // The callback keeps this, so a Groups object must stay where it was made.
    explicit Groups(gaingroups::GroupRules rules)
        : groups(rules, {"pixel", "npoints", "queues"}, [this](const auto& events, int count) {
              fits.emplace_back(events[0].time, events[count - 1].time);
          }) {}

    // Adds one event for each second, first and last included.
    void add(double first, double last, int splitValue = 0) {
        qorgain::EventData event;
        event.splitValue = splitValue;
        for (event.time = first; event.time <= last; ++event.time) groups.add(event);
    }

    std::vector<std::pair<double, double>> fits;
    gaingroups::EventGroups groups;
};

using Span = std::pair<double, double>;

}  // namespace

// The 16th event, one above 10 + 5, brings the first fit and leaves 11 to 16. The 26th makes it 16
// events again. The 6 from 21 on are enough for endData.
TEST(EventGroups, FitsWhenEnoughEventsAreWaiting) {
    Groups groups({10, 5, 0, 0});
    groups.add(1, 15);
    EXPECT_THAT(groups.fits, ElementsAre());
    groups.add(16, 26);
    EXPECT_THAT(groups.fits, ElementsAre(Span(1, 10), Span(11, 20)));
    groups.groups.endData();
    EXPECT_THAT(groups.fits, ElementsAre(Span(1, 10), Span(11, 20), Span(21, 26)));
}

// Twice the largest int doesn't fit an int; a sum wrapped to a negative number would have the
// first event fitted at once.
TEST(EventGroups, MayWaitForMoreEventsThanAnIntCounts) {
    const int all = std::numeric_limits<int>::max();
    Groups groups({all, all, 0, 0});
    groups.add(1, 3);
    EXPECT_THAT(groups.fits, ElementsAre());
}

// With fewest 0 the 11th event brings a fit, and half of the 10 leave. The queue then holds 6 to
// 11 and is full again at 16.
TEST(EventGroups, LetsGroupsOverlap) {
    Groups groups({10, 0, 0, 50});
    groups.add(1, 16);
    EXPECT_THAT(groups.fits, ElementsAre(Span(1, 10), Span(6, 15)));
}

// Split value 1 pauses from 4 to 8, longer than 3, though split value 2 has events in between. The
// new group of 8 and 9 and the 9 events of the other queue stay unfitted.
TEST(EventGroups, EndsAGroupAtAGapOfItsOwn) {
    Groups groups({10, 5, 3, 0});
    groups.add(1, 4, 1);
    groups.add(1, 9, 2);
    groups.add(8, 9, 1);
    EXPECT_THAT(groups.fits, ElementsAre(Span(1, 4)));
}

// 4 events are below 5 and stay queued, so the last fit joins 1 to 4 with 21 and 22 across the end
// of the interval.
TEST(EventGroups, CarriesFewEventsIntoTheNextInterval) {
    Groups groups({10, 5, 0, 0});
    groups.add(1, 4, 1);
    groups.add(1, 6, 2);
    groups.groups.endInterval();
    EXPECT_THAT(groups.fits, ElementsAre(Span(1, 6)));
    groups.add(21, 22, 1);
    groups.groups.endData();
    EXPECT_THAT(groups.fits, ElementsAre(Span(1, 6), Span(1, 22)));
}

// With fewest 0 an empty queue is not too small to fit, so only the check for a count above zero
// stops the later calls. The second event has the first one fitted, and the first endInterval fits
// the second.
TEST(EventGroups, NeverFitsAnEmptyQueue) {
    Groups groups({1, 0, 0, 0});
    groups.add(1, 2);
    groups.groups.endInterval();
    groups.groups.endInterval();
    groups.groups.endData();
    EXPECT_THAT(groups.fits, ElementsAre(Span(1, 1), Span(2, 2)));
}

// Equal times already count as touching: late stops at 40, where the new file starts. The first
// three files are 1 apart and pass.
TEST(EventFiles, AreSortedByTimeAndMayNotTouch) {
    std::vector<gaingroups::EventFile> files = {
        {"late", 30, 40}, {"early", 1, 9}, {"middle", 10, 29}};
    gaingroups::sortByTime(files);
    EXPECT_EQ(files[0].name + files[1].name + files[2].name, "earlymiddlelate");
    files.push_back({"touching", 40, 50});
    EXPECT_THAT([&] { gaingroups::sortByTime(files); },
                ThrowsMessage<std::runtime_error>(
                    HasSubstr("late (TSTART 30, TSTOP 40) and touching (TSTART 40, TSTOP 50)")));
}

// With good times a file has to be in order as a whole, without them only within each split value.
// Equal times pass, and so does a second file that starts 0.001 before the last event of the
// first.
TEST(TimeSpan, RefusesEventsOutOfOrder) {
    const struct {
        const char* events;
        bool hasGoodTimes;
        std::vector<std::vector<std::pair<double, int>>> files;  // time, split value
        bool isSound;
    } cases[] = {
        {"in time order", true, {{{1, 0}, {2, 1}, {2, 0}}, {{3, 0}}}, true},
        {"in disorder", true, {{{2, 0}, {1, 0}}}, false},
        {"pixel by pixel", false, {{{2, 0}, {3, 0}, {1, 1}, {2, 1}}}, true},
        {"pixel by pixel, with good times", true, {{{2, 0}, {3, 0}, {1, 1}, {2, 1}}}, false},
        {"a pixel in disorder", false, {{{2, 0}, {3, 1}, {1, 0}}}, false},
        {"files that barely interleave", true, {{{1, 0}, {3.001, 0}}, {{3, 0}, {3.002, 0}}}, true},
    };
    for (const auto& [events, hasGoodTimes, files, isSound] : cases) {
        gaingroups::TimeSpan span(hasGoodTimes);
        const auto read = [&] {
            for (const auto& file : files) {
                span.beginFile("x.fits");
                for (const auto& [time, splitValue] : file)
                    span.include({.time = time, .splitValue = splitValue});
            }
        };
        if (isSound) {
            EXPECT_NO_THROW(read()) << events;
            // The sound file that goes pixel by pixel starts at 2, so this has to be the smallest
            // time and not that of the first row.
            EXPECT_EQ(span.first, 1) << events;
            EXPECT_GE(span.last, 3) << events;
        } else {
            EXPECT_THAT(read, ThrowsMessage<std::runtime_error>(
                                  HasSubstr("Event file x.fits is not sorted by TIME")))
                << events;
        }
    }
}
