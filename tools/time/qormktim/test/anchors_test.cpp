/*
 * Checks where the anchors of a group without GPS are taken from and how its points are then
 * divided between them. A made-up group and made-up packets follow the same ideal clock, so the
 * counter expected at an anchor follows from its time alone. The clock wraps inside the group,
 * which makes each case test that packets before and after the wrap are brought to the group's
 * continued count.
 */
#include "anchors.h"

#include <gmock/gmock.h>

#include "missiontimes/clocktable.h"

using namespace qormktim;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

/// 30 points from 1000 s on, 4 s apart, the last one at 1116 s. The counter is 64 times the time,
/// and starts again at 1064 s. Only the named points are synchronised.
PruvekGroup groupWith(const std::vector<int>& synchronizedPoints) {
    PruvekGroup group;
    // The 64 s from 1000 to 1064 s at 64 ticks a second are 4096 ticks. Point 16 therefore has
    // exactly counterRound, and later ones count on past it, as after continueCounters.
    const double start = missiontimes::counterRound - 64 * 64;
    for (int i = 0; i < 30; ++i)
        group.points.push_back({start + 256 * i, 1000. + 4 * i, GpsMode::unsynchronized, i, {}});
    for (int i : synchronizedPoints) group.points[i].mode = GpsMode::synchronized;
    return group;
}

/// Packets at these times; the first and last of them are in the keywords too.
AnchorData packetsAt(const std::vector<double>& times) {
    AnchorData packets;
    const auto counter = [](double time) {
        // Unlike those of the group, these counters wrap: 990 s gives counterRound - 4736, while
        // 1075 s gives 704.
        return (time - 1064) * 64 + (time < 1064 ? missiontimes::counterRound : 0);
    };
    for (double time : times) {
        packets.sTimes.push_back(time);
        packets.l32tis.push_back(counter(time));
    }
    // front() and back() need an element; without packets the keyword fields stay at their
    // defaults.
    if (times.empty()) return packets;
    packets.tstart = times.front();
    packets.ltistart = counter(packets.tstart);
    packets.tstop = times.back();
    packets.ltistop = counter(packets.tstop);
    return packets;
}

/// For a counter of 0 at 1064 s, as far as whole rounds don't matter.
constexpr long long gpsOffset = -1064;

}  // namespace

TEST(FindAnchors, TakesTheBestSourceForEach) {
    using Times = std::vector<double>;
    // The spacing decides whether anchors are wanted between the ends: 1000 s is longer than the
    // whole group, 30 s isn't.
    const struct {
        const char* name;
        std::vector<int> synchronizedPoints;
        Times packets;
        double spacing;
        Times anchors;
    } cases[] = {
        {"ends of the group", {}, {}, 1000, {1000, 1116}},
        {"points of the group", {}, {}, 30, {1000, 1032, 1068, 1116}},
        {"packets around it", {}, {900, 990, 1010, 1120}, 1000, {990, 1120}},
        {"packets within it", {}, {990, 1035, 1075, 1120}, 30, {990, 1035, 1075, 1120}},
        {"first packet for want of one before", {}, {1050, 1120}, 1000, {1050, 1120}},
        {"last packet for want of one behind", {}, {990, 1080}, 1000, {990, 1080}},
        {"synchronised points before packets", {0, 29}, {990, 1120}, 1000, {1000, 1116}},
        {"no packet beyond the synchronised end", {0, 29}, {990, 1120}, 30, {1000, 1116}},
    };
    for (const auto& [name, synchronizedPoints, packets, spacing, expected] : cases) {
        const std::vector<Anchor> anchors =
            findAnchors(groupWith(synchronizedPoints), packetsAt(packets), spacing, gpsOffset);
        Times times;
        for (const Anchor& anchor : anchors) {
            times.push_back(anchor.time);
            // Holds for packets as well as points: a packet at 1120 s with counter 3584 must come
            // out as counterRound + 3584.
            EXPECT_EQ(anchor.counter, missiontimes::counterRound + (anchor.time - 1064) * 64)
                << name;
            EXPECT_FALSE(anchor.skipTrailing) << name;
        }
        EXPECT_EQ(times, expected) << name;
    }
}

TEST(FindAnchors, PassesOverIllegalPoints) {
    PruvekGroup group = groupWith({});
    group.endsTable = true;
    // The first and the last two points are made illegal and get a senseless counter, which would
    // show in the anchors if one were used.
    for (int i : {0, 28, 29}) {
        setIllegalFlag(group.points[i].status);
        group.points[i].counter = 5;
    }
    const std::vector<Anchor> anchors = findAnchors(group, {}, 1000, gpsOffset);
    ASSERT_EQ(anchors.size(), 2u);
    // Point 1 at 1004 s and point 27 at 1108 s are the outermost legal ones left.
    EXPECT_EQ(anchors[0].time, 1004);
    EXPECT_EQ(anchors[1].time, 1108);
    EXPECT_TRUE(anchors[1].skipTrailing);

    // Point 29 is illegal already, so now no legal point is left.
    for (int i = 0; i < 29; ++i) setIllegalFlag(group.points[i].status);
    EXPECT_THAT([&] { findAnchors(group, {}, 1000, gpsOffset); },
                ThrowsMessage<std::runtime_error>(
                    HasSubstr("could not find valid starting point for region")));
}

TEST(CutAtAnchors, GivesTheRestToTheLastRegion) {
    const PruvekGroup group = groupWith({});
    const auto ends = [&](const std::vector<Anchor>& anchors) {
        std::vector<size_t> result;
        for (const Region& region : cutAtAnchors(group.points, anchors)) {
            result.push_back(region.begin);
            result.push_back(region.end);
        }
        return result;
    };
    // Three anchors make two regions. Points 0 to 2, up to 1008 s, lie before 1010 s; the second
    // region runs to the end although its anchor is at 1080 s.
    EXPECT_THAT(ends({{990, 0}, {1010, 0}, {1080, 0}}), ElementsAre(0, 3, 3, 30));
    // No point lies before 995 s, yet the first region gets one.
    EXPECT_THAT(ends({{990, 0}, {995, 0}, {1080, 0}}), ElementsAre(0, 1, 1, 30));
    // All points lie before the second anchor, which leaves the last region empty.
    EXPECT_THAT(ends({{990, 0}, {2000, 0}, {2010, 0}}), ElementsAre(0, 30, 30, 30));
}
