/*
 * Feeds handmade tables to computeRows and checks the rows it returns, without any files. Each
 * test fills only the tables it is about; the others stay empty, which leaves their results at 0.
 * ephemAt supplies rows that differ only in time, so a test that needs another place or latitude
 * changes the row afterwards. Aspect tables end with a spare row, because the last one never
 * counts.
 */
#include "quantities.h"

#include <gmock/gmock.h>

using namespace dravel;
using testing::ElementsAre;

namespace {

constexpr int day = 48100;

// The position is the same at each time, so the satellite seems to stand still unless a test moves
// it.
EphemRow ephemAt(double seconds) {
    return {seconds, day, {1, 2, 3}, {-1, 1, 0.5}, 10, 5, {7000, -100, 500}, 100, 5e5};
}

/// The angles come from astropy.
TEST(FilterRows, TellAnglesOnTheSky) {
    Tables tables;
    tables.ephem = {ephemAt(0), ephemAt(60)};
    // The move gives the second row a direction of motion.
    tables.ephem[1].position = {6990, 300, 700};
    tables.aspect = {{0, 83, 22}, {60, 83, 22}, {200, 0, 0}};
    const std::vector<FilterRow> rows = computeRows(tables);
    constexpr double close = 1e-8;
    EXPECT_NEAR(rows[0].pointingToZenith, 23.81180038690162, close);
    EXPECT_NEAR(rows[0].aToZenith, 71.57530024242804, close);
    EXPECT_NEAR(rows[0].pointingToB, 130.31325783019165, close);
    EXPECT_NEAR(rows[0].pointingToA, 66.89443302852526, close);
    EXPECT_NEAR(rows[0].satelliteRa, 99.18154453831139, close);
    EXPECT_NEAR(rows[0].satelliteDec, 4.085201355457765, close);
    // There is no earlier place to compare the first row with, so this is exactly 0.
    EXPECT_EQ(rows[0].pointingToMotion, 0);
    EXPECT_NEAR(rows[1].pointingToMotion, 96.94365538199968, close);
}

/// Near the geomagnetic pole the field points down; above the dipole's equator L is the distance.
TEST(FilterRows, TellTheMagneticField) {
    Tables tables;
    tables.ephem = {ephemAt(0), ephemAt(60)};
    // Latitude and longitude enter only the field model; the place on the sky still comes from the
    // position. The first pointing is that place, rounded, so a field that points down lies almost
    // 180 degrees from it.
    tables.ephem[0].latitude = 80;
    tables.ephem[0].longitude = -72;
    tables.aspect = {{0, 99.18, 4.08}, {60, 0, 0}, {999, 0, 0}};
    tables.ephem[1].latitude = 10;
    tables.ephem[1].longitude = 75;
    const std::vector<FilterRow> rows = computeRows(tables);
    EXPECT_NEAR(rows[0].pointingToZenith, 0, 0.1);
    EXPECT_GT(rows[0].pointingToField, 174);
    // At a height of 500 km the distance is about 1 + 500 / 6371 = 1.08 Earth radii.
    EXPECT_NEAR(rows[1].lValue, 1.08, 0.1);
}

TEST(FilterRows, TakeTheNearestPointing) {
    Tables tables;
    for (const double seconds : {0, 60, 700, 760, 820, 5000})
        tables.ephem.push_back(ephemAt(seconds));
    for (const double seconds : {5, 61, 705, 765, 825, 5000})
        tables.aspect.push_back({seconds, seconds, 0});
    std::vector<double> pointings, isMatched;
    for (const FilterRow& row : computeRows(tables)) {
        pointings.push_back(row.ra);
        // The field is computed only with a pointing near enough, so an L of 0 marks a repeated
        // one.
        isMatched.push_back(row.lValue != 0);
    }
    EXPECT_THAT(pointings, ElementsAre(5, 61, 705, 765, 825, 825));
    EXPECT_THAT(isMatched, ElementsAre(1, 1, 1, 1, 1, 0));  // the last aspect never counts
}

/// Rows a minute apart, then a gap of 70 minutes.
TEST(FilterRows, AverageTheRatesOfAMinute) {
    Tables tables;
    // The row at 120 has a first rate of 0 and so counts for sa alone. The last row has a third
    // rate too high for a live share.
    for (const double seconds : {0, 60, 120, 4320, 4380})
        tables.evrate.push_back({seconds, seconds == 120 ? 0 : seconds + 1, 30,
                                 seconds == 4380 ? 5000. : 100, seconds, 7, 8, 9});
    tables.evrate.back().a1ah = NAN;
    for (const double seconds : {60, 145, 4000, 4320, 4380})
        tables.ephem.push_back(ephemAt(seconds));
    const std::vector<FilterRow> rows = computeRows(tables);
    std::vector<double> first, sa;
    for (const FilterRow& row : rows) {
        first.push_back(row.first);
        sa.push_back(row.sa);
    }
    // The time 145 averages the rows at 60 and 120 to 90. At 4000 no row is near, and at 4320 the
    // row before is too old to join.
    EXPECT_THAT(sa, ElementsAre(30, 90, 0, 4320, 4350));
    // At 145 the row at 120 isn't valid, which leaves 61 from the row at 60.
    EXPECT_THAT(first, ElementsAre(31, 61, 0, 4321, 4351));
    EXPECT_DOUBLE_EQ(rows[0].ratio, -0.3);
    // The last row's value is undefined, so the average rests on the row at 4320 alone.
    EXPECT_EQ(rows[4].a1ah, 9);
    EXPECT_DOUBLE_EQ(rows[0].liveShare.value(), 1 - 234e-6 * 100);
    EXPECT_EQ(rows[2].liveShare, 0);
    tables.evrate = {{0, 1, 0, 5000, 0, 0, 0, 0}};
    tables.ephem = {ephemAt(0)};
    // 1 - 234e-6 * 5000 is below 0, so there is no share.
    EXPECT_FALSE(computeRows(tables)[0].liveShare);
}

TEST(FilterRows, FindTheHousekeepingThatFollows) {
    Tables tables;
    // One time is rounded.
    for (const double seconds : {0., 16., 30.00001, 4000., 9000.})
        tables.ephem.push_back(ephemAt(seconds));
    tables.hkpTimes = {0, 30, 60, 4000};
    std::vector<long long> places;
    for (const FilterRow& row : computeRows(tables)) places.push_back(row.hkpRow);
    // 16 goes on to the row at 30, and so does 30.00001 despite lying just behind it. 9000 is past
    // the end and keeps the last row.
    EXPECT_THAT(places, ElementsAre(1, 2, 2, 4, 4));
}

}  // namespace
