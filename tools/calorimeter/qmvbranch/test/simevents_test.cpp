/*
 * Checks the steps that simulated events go through, each by itself and with numbers small enough
 * to follow by hand: finding the pixel, merging, adding cross-talk and grading. The classes of
 * real events by their status bits are tested here, too. A test sets only the parameters that its
 * step reads, with times in seconds. Merged events come in no order, so they are sorted before
 * they are compared.
 */
#include "simevents.h"

#include <gmock/gmock.h>

#include "eventpass.h"
#include "libqorgen_1.0/qorrandom.h"
#include "skypixel.h"

using namespace branchlib;
using testing::ElementsAre;

namespace {

std::vector<double> timesOf(const simevents& events) {
    std::vector<double> times;
    for (const SimulatedEvent& event : events) times.push_back(event.m_time);
    return times;
}

}  // namespace

TEST(SimulatedEvents, MergeWhatAPixelCannotTellApart) {
    Par par;
    par.dtmerge = 1;
    par.dtmax = 2;
    const struct {
        const char* kind;
        // Must be in time order, as mergeNone expects. Both limits are exclusive: an interval of 1
        // doesn't merge. In the longest span, the event at 2 is only 0.5 after the one before but
        // 2 after the first, so it starts a new group. An event of another pixel in between
        // doesn't end a group.
        std::vector<std::pair<double, int>> events;  // time, pixel
        std::vector<double> merged;
        std::vector<int> pileup;
    } cases[] = {
        {"close to each other", {{0, 3}, {0.8, 3}, {1.6, 3}, {5, 3}}, {0, 5}, {1, 0}},
        {"the longest interval", {{0, 3}, {1, 3}}, {0, 1}, {0, 0}},
        {"the longest span", {{0, 3}, {0.75, 3}, {1.5, 3}, {2, 3}, {2.5, 3}}, {0, 2}, {1, 1}},
        {"two pixels", {{0, 3}, {0.1, 4}, {0.2, 3}}, {0, 0.1}, {1, 0}},
        {"groups that end late", {{0, 35}, {0.1, 0}}, {0, 0.1}, {0, 0}},
    };
    for (const auto& [kind, input, times, pileup] : cases) {
        simevents events;
        for (const auto& [time, pixel] : input)
            events.push_back({.m_time = time, .m_pixel = pixel});
        simevents merged = mergeNone(par, events);
        sortSim(merged);
        EXPECT_EQ(timesOf(merged), times) << kind;
        for (size_t i = 0; i < merged.size(); ++i) EXPECT_EQ(merged[i].m_pileup, pileup[i]) << kind;
    }
}

TEST(SimulatedEvents, MergeEnergiesInTimeOrder) {
    Par par;
    par.filetype = "SIM";
    par.dtmerge = 1;
    par.dtmax = 5;
    par.debin = 0.5;
    par.maxenergy = 10;  // 20000 channels
    // Out of time order on purpose, as rows of a file may be.
    simevents events;
    const auto add = [&](double time, long long x, long long pi) {
        events.push_back({.m_time = time, .m_x = x, .m_y = -x, .m_pi = pi});
    };
    add(10.5, 4, 12000);
    add(10, 3, 7999);
    // These add up to exactly 20000 channels and are left out, as is the single event at 30.
    add(20, 1, 10000);
    add(20.5, 1, 10000);
    add(30, 1, 20000);
    add(5, 7, 19999);
    events.back().m_pileup = 1;
    simevents merged = mergeSim(par, events);
    sortSim(merged);
    ASSERT_THAT(timesOf(merged), ElementsAre(5, 10));
    EXPECT_EQ(merged[0].m_pileup, 1);
    // The mean of 3 and 4 is cut to 3, and that of -3 and -4 to -3, so towards zero.
    EXPECT_EQ(merged[1].m_x, 3);
    EXPECT_EQ(merged[1].m_y, -3);
    // 7999 + 12000, one channel below the limit.
    EXPECT_EQ(merged[1].m_pi, 19999);
}

TEST(Crosstalk, StaysWithinTheQuadrant) {
    PixelNumbers quadrant;
    // Nine pixels in a row make a quadrant.
    for (int pixel = 0; pixel < 36; ++pixel) quadrant[pixel] = pixel / 9;
    const struct {
        double share1, share2;
        int pixel, pi;
        // In the order in which they are found: one place up, one down, two up, two down.
        std::vector<int> neighbours;
    } cases[] = {
        {0.5, 0.1, 4, 1000, {5, 3, 6, 2}}, {0.5, 0.1, 0, 1000, {1, 2}},
        {0.5, 0.1, 35, 1000, {34, 33}},    {0.5, 0.1, 7, 1000, {8, 6, 5}},
        {0.5, 0.1, 9, 1000, {10, 11}},     {0, 0, 4, 1000, {}},
        {0.5, 0.1, 4, 200, {5, 3}},        {0.5, 0.1, 4, 40, {}},
    };
    for (const auto& [share1, share2, pixel, pi, neighbours] : cases) {
        Par par;
        par.filetype = "SIM";
        par.debin = 0.5;
        // 200 channels are 100 eV, whose second share of 0.1 gives just 10; for 40 channels the
        // first share of 0.5 does.
        par.enrgthr = 10;  // reached, not exceeded, by 200 and 40 channels
        par.ctphafrac1 = share1;
        par.ctphafrac2 = share2;
        std::vector<int> found;
        for (const PixelEvent& event :
             addCrosstalk(par, quadrant, {{.m_pixel = pixel, .m_pi = pi}}))
            if (event.isCrosstalk) found.push_back(event.pixel);
        EXPECT_EQ(found, neighbours) << pixel << ", " << pi;
    }
}

TEST(Grades, FollowTheTimesInEachPixel) {
    Par par;
    par.dtprimarySec = 20;
    par.dtmidhighSec = 10;
    par.dtlowmidSec = 2;
    const struct {
        double time;
        // The grade depends on the interval before and after. At 105 both are 5, between dtlowmid
        // and dtmidhigh, which gives 2. At 131 the 20 since 111 just suffice as quiet time, but
        // the next event follows after 1, which gives 3.
        int pixel, grade;
    } cases[] = {
        {100, 1, 1},  // the first one has had quiet time; the next one comes after 5
        {105, 1, 2}, {110, 1, 4}, {111, 1, 4}, {1, 2, 0},
        {101, 2, 0}, {131, 1, 3}, {132, 1, 4},  // the last one
        {90, 3, 0},  {50, 3, 0},  {112, 3, 0},
    };
    std::vector<PixelEvent> events;
    // Grading reorders the events, so each carries the place of its case.
    for (int i = 0; i < int(std::size(cases)); ++i)
        events.push_back({cases[i].time, i, cases[i].pixel, false});
    grade(par, events);
    ASSERT_EQ(events.size(), std::size(cases));
    for (const PixelEvent& event : events)
        EXPECT_EQ(event.itype, cases[event.original].grade) << event.time;
}

TEST(StatusFlags, TellGoodEventsFromOthers) {
    // Bits count from 0. Bit 6 alone is cross-talk, but bit 7 makes the event good again; bit 10
    // spoils it in any case.
    const std::pair<std::vector<int>, EventClass> cases[] = {
        {{}, EventClass::good},     {{0, 1}, EventClass::good}, {{6}, EventClass::crosstalk},
        {{6, 7}, EventClass::good}, {{7}, EventClass::good},    {{6, 10}, EventClass::bad},
        {{2}, EventClass::bad},     {{11}, EventClass::bad},    {{12, 13}, EventClass::good},
    };
    for (const auto& [set, kind] : cases) {
        char status[qorqmv::statusBits] = {};
        for (const int bit : set) status[bit] = 1;
        EXPECT_EQ(classifyStatus(status), kind) << testing::PrintToString(set);
    }
}

TEST(SkyPosition, LeadsToAPixel) {
    qorgen::seedRandom(1);
    const struct {
        // Relative to the optical axis. 43 and 9 sky pixels are 2.48 and 0.52 pixels, close to the
        // middle of a pixel, so the random spread of half a sky pixel can't change the result.
        double x, y, roll;
        int pixel;
    } cases[] = {
        {43, -43, 0, 5},    {-43, -43, 0, 12}, {9, 9, 0, 35},   {-9, 9, 0, 18}, {-43, -43, 90, 23},
        {-43, -43, -90, 5}, {43, 9, 180, 9},   {69, -69, 0, 5},  // up to a pixel outside
        {-60, 60, 0, 23},
    };
    for (const auto& [x, y, roll, pixel] : cases)
        EXPECT_EQ(convertSkyXYtoPIXEL(100 + x, 200 + y, roll, 100, 200), pixel)
            << x << ", " << y << ", " << roll;
    // 72 sky pixels are 4.15 pixels, more than one beyond the edge at 3. The huge values must be
    // refused before they are converted to int.
    for (const double far : {72., -90., 1e30, -1e30})
        EXPECT_THROW(convertSkyXYtoPIXEL(100 - far, 200, 0, 100, 200), std::runtime_error) << far;
}
