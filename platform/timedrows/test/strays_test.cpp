/*
 * Puts wrong times into tables of steady seconds and checks which rows are passed over, what the
 * warning says and how the other rows are sorted. Several cases lie just beyond what counts as a
 * stray: more than ten rows side by side, or more than one row in ten.
 */
#include "strays.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <stdexcept>

#include "testing/captured.h"

using testing::ElementsAre;

namespace {

using Rows = std::vector<std::size_t>;

std::vector<double> secondsFrom(double start, int count) {
    std::vector<double> times(count);
    std::iota(times.begin(), times.end(), start);
    return times;
}

std::vector<double> joined(std::vector<double> times, const std::vector<double>& others) {
    times.insert(times.end(), others.begin(), others.end());
    return times;
}

Rows straysOf(const std::vector<double>& times) {
    const std::vector<bool> isStray = timedrows::findStrays(times, "table.fits");
    Rows strays;
    for (std::size_t row = 0; row < isStray.size(); ++row)
        if (isStray[row]) strays.push_back(row);
    return strays;
}

}  // namespace

TEST(FindStrays, FindsWrongTimes) {
    const struct {
        const char* damage;
        std::map<int, double> times;  ///< by row, counted from 0, in place of a second a row
        Rows strays;
    } cases[] = {
        {"none", {}, {}},
        {"a counter of 0", {{500, 0}}, {500}},
        {"a flipped bit", {{500, 1e7}}, {500}},
        {"one sent again", {{500, 495}}, {500}},
        {"equal times", {{500, 499}}, {}},
        {"both ends", {{0, 1e7}, {1, 1e8}, {998, 0}, {999, 0}}, {0, 1, 998, 999}},
        {"beside a missing time", {{500, 0}, {501, NAN}, {502, 0}}, {500, 502}},
    };
    for (const auto& [damage, wrong, strays] : cases) {
        std::vector<double> times = secondsFrom(0, 1000);
        for (const auto& [row, time] : wrong) times[row] = time;
        EXPECT_EQ(straysOf(times), strays) << damage;
    }
    std::vector<double> times = secondsFrom(0, 1000);
    // Leaving out either of the two restores the order, so only the number of strays is checked.
    std::swap(times[500], times[501]);
    EXPECT_EQ(straysOf(times).size(), 1) << "two rows exchanged";
}

TEST(FindStrays, LeavesRowsThatMayBeRight) {
    // The longest rise skips the 50 rows at the end, which are too many side by side to be damage.
    EXPECT_THAT(
        straysOf(joined(joined(secondsFrom(0, 500), secondsFrom(550, 450)), secondsFrom(500, 50))),
        ElementsAre())
        << "a part that came late";
    // Row 3 alone is out of order, but one stray in 7 rows is too many.
    EXPECT_THAT(straysOf({1, 2, 3, 0, 4, 5, 6}), ElementsAre()) << "more than one in ten";
}

TEST(FindStrays, TellsTheFirst) {
    std::vector<double> times = secondsFrom(1, 100);
    const auto warning = [&] { return errorsOf([&] { timedrows::findStrays(times, "hk.fits"); }); };
    // The other times are 1 or later, so 0 is out of order. The warning counts rows from 1.
    times[50] = 0;
    EXPECT_THAT(warning(), testing::HasSubstr("hk.fits: row 51 is left out, as its time is out of "
                                              "the order of all others\n"));
    times[60] = 0;
    EXPECT_THAT(warning(), testing::HasSubstr("others (the first of 2 such rows)\n"));
}

TEST(SortRows, TakesPartsInTheOrderOfTheirTimes) {
    // Rows 0 to 39 have the times 40 to 79, rows 40 to 99 the times 0 to 59. Without the stray row
    // 90 and row 20, which gets no time, 98 rows are left with a single fall, from row 39 to row
    // 40, so they are sorted.
    std::vector<double> times = joined(secondsFrom(40, 40), secondsFrom(0, 60));
    times[90] = 1e7;
    times[20] = NAN;
    const Rows rows = timedrows::sortRows(times, "table.fits");
    ASSERT_EQ(rows.size(), 98);
    EXPECT_EQ(rows[0], 40);
    EXPECT_EQ(rows[97], 39);
    EXPECT_TRUE(std::ranges::is_sorted(rows, {}, [&](std::size_t row) { return times[row]; }));
}

TEST(SortRows, RefusesTimesWithoutOrder) {
    std::vector<double> times = secondsFrom(0, 100);
    // The longest rise is now a single row, and the 99 others side by side aren't strays. So all
    // 99 falls remain, far more than one in ten rows.
    std::ranges::reverse(times);
    try {
        timedrows::sortRows(times, "table.fits", "S_TIME");
        ADD_FAILURE();
    } catch (const std::runtime_error& error) {
        EXPECT_STREQ(error.what(), "table.fits: the rows aren't in the order of S_TIME");
    }
}
