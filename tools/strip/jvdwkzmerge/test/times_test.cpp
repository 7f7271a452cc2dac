#include "times.h"

#include <gmock/gmock.h>

using intervals::Interval;
using jvdwkzmerge::Times;
using Intervals = std::vector<Interval>;

namespace {

Times timesOf(const char* dates, std::optional<Interval> span, Intervals good, double live) {
    Times times;
    times.startDate = times.stopDate = dates;
    times.span = span;
    times.onTime = intervals::length(good);
    times.good = std::move(good);
    times.liveShares = {{"LIVETIME", live}, {"EXPOSURE", 1}};
    return times;
}

Times countedFrom(double date, double goodDate, Times times) {
    times.epoch.date = date;
    times.goodEpoch.date = goodDate;
    return times;
}

}  // namespace

TEST(Join, TellsTheTimesOfBoth) {
    const Times first = timesOf("first", Interval{100, 200}, {{100, 140}, {160, 200}}, 0.9),
                later = timesOf("later", Interval{200, 300}, {{220, 300}}, 0.7),
                within = timesOf("within", Interval{120, 180}, {{120, 200}}, 0.7),
                empty = timesOf("", {}, {}, 1);
    const Intervals each{{100, 140}, {160, 200}, {220, 300}},
        nextDay{{100, 140}, {160, 200}, {86520, 86600}};
    const struct {
        const char* what;
        Times one, other;
        Interval span;
        const char* dates;
        Intervals good;
        double live;
    } cases[] = {
        {"one after the other", first, later, {100, 300}, "first to later", each, 0.8},
        {"the later one first", later, first, {100, 300}, "first to later", each, 0.8},
        {"what both saw", first, within, {100, 200}, "first to first", {{100, 200}}, 0.8},
        {"only the first saw anything",
         first,
         empty,
         {100, 200},
         "first to first",
         first.good,
         0.9},
        {"only the second did", empty, first, {100, 200}, "first to first", first.good, 0.9},
        {"from another date",
         countedFrom(5, 5, first),
         countedFrom(6, 6, within),
         {100, 86580},
         "first to within",
         nextDay,
         0.8},
        {"only the good times from another date",
         countedFrom(5, 5, first),
         countedFrom(5, 6, within),
         {100, 200},
         "first to first",
         nextDay,
         0.8},
    };
    for (const auto& [what, one, other, span, dates, good, live] : cases) {
        SCOPED_TRACE(what);
        const Times joined = join(one, other);
        EXPECT_EQ(joined.span, span);
        EXPECT_EQ(joined.startDate + " to " + joined.stopDate, dates);
        EXPECT_EQ(joined.good, good);
        EXPECT_EQ(joined.onTime, intervals::length(good));
        EXPECT_DOUBLE_EQ(joined.liveShares.at("LIVETIME"), live);
        EXPECT_EQ(joined.liveShares.at("EXPOSURE"), 1);
    }
}
