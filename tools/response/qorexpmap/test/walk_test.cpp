/*
 * Drives Preview and Walk over short lists of attitude rows and good times whose results can be
 * worked out by hand. The target is at 0, 0 and rowAt moves the axis away in declination alone, so
 * the off-axis angle is the number given. The helper walk() keeps the order of calls: add() for
 * row after row until it returns false, or else end() after the last one. Only then are angles,
 * wedges and means read.
 */
#include "walk.h"

#include <gmock/gmock.h>

using namespace qorexpmap;
using testing::DoubleNear, testing::ElementsAre, testing::Pair;

namespace {

constexpr Target target{0, 0};

/// With an off-axis angle in arcmin.
EHKrow rowAt(double time, double theta) {
    return {
        .m_time = time, .m_ra = 0, .m_dec = 0, .m_roll = 0, .m_ra_pnt = 0, .m_dec_pnt = theta / 60};
}

/// Passes the rows on until the pass has enough; returns how many it took.
template <typename Pass>
size_t walk(Pass& pass, const std::vector<EHKrow>& rows) {
    for (size_t i = 0; i < rows.size(); ++i)
        if (!pass.add(rows[i])) return i + 1;
    pass.end();
    return rows.size();
}

using Times = std::vector<std::pair<double, double>>;

struct WedgeTimes {
    long long wedge;
    Times intervals;
};

}  // namespace

TEST(Preview, TakesRowsInGoodTime) {
    const std::vector<Interval> goodTimes{{0, 100}, {200, 300}};
    Preview preview(goodTimes, target);
    EXPECT_FALSE(preview.hasGoodTime());
    // The rows at 150 and 350 lie outside good time, so their angles 9 and 0 do not count; 300
    // equals a stop and is still inside. At 350 no good time is left, add() returns false and the
    // sixth row is not taken.
    EXPECT_EQ(walk(preview, {rowAt(0, 2), rowAt(150, 9), rowAt(250, 1), rowAt(300, 1.5),
                             rowAt(350, 0), rowAt(400, 0)}),
              5);
    ASSERT_TRUE(preview.hasGoodTime());
    EXPECT_NEAR(preview.thetaMin(), 1, 1e-9);
    EXPECT_NEAR(preview.thetaMax(), 2, 1e-9);
}

TEST(Preview, TakesTheEarlierRowOfGoodTimeBetweenTwo) {
    const std::vector<Interval> goodTimes{{0, 5}, {20, 30}, {40, 50}, {80, 90}};
    Preview preview(goodTimes, target);
    // The good time from 20 to 30 takes the angle 3 of the row at 10, and that from 40 to 50 takes
    // 1 from the row at 35. No row precedes 0 to 5, so it adds nothing. The walk ends before 80 to
    // 90 is reached, so 9 and 0 stay out.
    walk(preview, {rowAt(10, 3), rowAt(35, 1), rowAt(55, 9), rowAt(60, 0)});
    EXPECT_NEAR(preview.thetaMin(), 1, 1e-9);
    EXPECT_NEAR(preview.thetaMax(), 3, 1e-9);
}

TEST(Walk, SortsGoodTimeIntoWedges) {
    const struct {
        const char* observation;
        std::vector<Interval> goodTimes;
        std::vector<EHKrow> rows;
        std::vector<WedgeTimes> wedges;
    } cases[] = {
        {"up to the end of the good time",
         {{100, 200}},
         {rowAt(120, .5), rowAt(150, .5), rowAt(250, .5)},
         {{0, {{100, 200}}}}},
        {"up to the last row", {{100, 200}}, {rowAt(120, .5), rowAt(150, .5)}, {{0, {{100, 150}}}}},
        {"from wedge to wedge and back",
         {{0, 100}},
         {rowAt(10, .5), rowAt(20, 1.5), rowAt(50, 1.5), rowAt(60, .5), rowAt(101, 9)},
         {{0, {{0, 20}, {60, 100}}}, {1, {{20, 60}}}}},
        {"good times between two rows have the earlier one's attitude",
         {{0, 10}, {20, 25}, {30, 35}, {40, 50}, {60, 65}, {80, 90}},
         {rowAt(5, .5), rowAt(15, 1.5), rowAt(45, .5), rowAt(55, 2.5), rowAt(70, .5),
          rowAt(100, .5)},
         {{0, {{0, 10}, {40, 50}, {80, 90}}}, {1, {{20, 25}, {30, 35}}}, {2, {{60, 65}}}}},
        {"before the first row and behind the last there is no attitude",
         {{0, 5}, {12, 18}, {25, 30}},
         {rowAt(10, .5), rowAt(20, .5)},
         {{0, {{12, 18}}}}},
        {"two good times without a gap",
         {{0, 10}, {10, 20}},
         {rowAt(10, .5), rowAt(15, .5), rowAt(20, .5), rowAt(21, .5)},
         {{0, {{0, 10}, {10, 20}}}}},
        {"a wedge met at the very end",
         {{0, 10}},
         {rowAt(5, .5), rowAt(10, 1.5)},
         {{0, {{0, 10}}}}},
    };
    for (const auto& [observation, goodTimes, rows, expected] : cases) {
        SCOPED_TRACE(observation);
        // With these values annuli 0, 1 and 2 begin at wedges 0, 1 and 2, which is where angles of
        // .5, 1.5 and 2.5 fall.
        Walk pass(goodTimes, target, {.delta = 1, .numphi = 1});
        walk(pass, rows);
        const Wedges wedges = pass.takeWedges();
        // The size matters in the last case: the row at 10 opens a stay of zero seconds in wedge
        // 1, which takeWedges() has to drop.
        ASSERT_EQ(wedges.size(), expected.size());
        double total = 0;
        for (const auto& [index, intervals] : expected) {
            ASSERT_TRUE(wedges.contains(index));
            Times times;
            double seconds = 0;
            for (const auto& [start, stop] : wedges.at(index).intervals) {
                times.emplace_back(start, stop);
                seconds += stop - start;
            }
            EXPECT_EQ(times, intervals);
            EXPECT_EQ(wedges.at(index).seconds(), seconds);
            total += seconds;
        }
        EXPECT_EQ(pass.exposure(), total);
    }
}

TEST(Walk, AveragesPointingsAcrossTheFullCircle) {
    const auto row = [](double time, double ra, double roll) {
        return EHKrow{
            .m_time = time, .m_ra = ra, .m_dec = 1, .m_roll = roll, .m_ra_pnt = ra, .m_dec_pnt = 0};
    };
    const std::vector<Interval> goodTimes{{0, 30}, {40, 50}};
    Walk pass(goodTimes, target, {.delta = 100, .numphi = 1});
    // Right ascensions 359.9 and 0.1 must average to 0 and not 180, and rolls 359 and 3 to 1.
    // Weighting by seconds then gives (0 * 30 + 0.4 * 10) / 40 = 0.1. The row at 60 only closes
    // the second good time.
    walk(pass, {row(10, 359.9, 359), row(20, 0.1, 3), row(45, 0.4, 1), row(60, 0, 0)});
    // 0 for 30 s, then 0.4 for 10 s.
    const Pointing mean = pass.meanPointing();
    EXPECT_NEAR(mean.ra_pnt, 0.1, 1e-9);
    EXPECT_NEAR(mean.roll, 1, 1e-9);
    EXPECT_NEAR(mean.dec, 1, 1e-9);
    EXPECT_EQ(pass.annulusCount(), 1);
    EXPECT_NEAR(pass.takeWedges().at(0).meanPointing().ra, 0.1, 1e-9);
}
