/*
 * Checks the conversions between mission seconds, calendar dates and modified Julian days,
 * together with rounding and the day of the year. Seconds count from the start of 1993 and include
 * leap seconds. These come from a table that readLeapTable puts into global state, so the fixture
 * reads the proper one before each of its tests. The plain tests at the end read no table.
 */
#include "missiontime.h"

#include <gmock/gmock.h>

#include <array>
#include <cmath>
#include <limits>

#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::ElementsAre;
using testing::ExitedWithCode;

namespace {

class MissionTime : public testing::Test {
protected:
    // Reading it anew matters, because NeedsATable leaves behind a table that counts no leap
    // seconds.
    MissionTime() { readLeapTable(leapSecondFile().c_str()); }
};

// Leaves out the milliseconds, which are compared with a tolerance.
std::array<int, 6> fields(const AtTime& time) {
    return {time.year, time.month, time.day, time.hour, time.minute, time.second};
}

}  // namespace

TEST_F(MissionTime, ConvertsAsAstropyDoes) {
    // The first half of 1993 has 181 days, or 15638400 seconds. The leap second comes next, so
    // July begins at 15638401. The day number stands still at 49169 meanwhile and cannot be turned
    // back into a unique time there.
    const struct {
        AtTime time;
        double seconds, mjd;
    } cases[] = {{{1993, 6, 30, 23, 59, 60, 500}, 15638400.5, 49169},
                 {{1993, 7, 1, 0, 0, 0, 0}, 15638401, 49169},
                 {{1996, 2, 29, 12, 34, 56, 789}, 99750899.789, 50142.524268391},
                 {{1999, 1, 1, 0, 0, 0, 0}, 189302405, 51179},
                 {{2016, 12, 31, 23, 59, 60, 250}, 757382409.25, 57754},
                 {{2020, 3, 1, 7, 0, 0, 125}, 857199610.125, 58909.291668113}};
    for (const auto& [time, seconds, mjd] : cases) {
        EXPECT_NEAR(attime2volq(time), seconds, 2e-6);
        EXPECT_NEAR(volq2mjd(seconds), mjd, 1e-9);
        AtTime back{};
        volq2attime(seconds, &back);
        EXPECT_EQ(fields(back), fields(time));
        EXPECT_NEAR(back.msec, time.msec, 0.05);
    }
    // Nine decimals of a day are steps of 86 microseconds, hence the wider tolerance.
    EXPECT_NEAR(mjd2volq(50142.524268391), 99750899.789, 1e-4);
}

TEST_F(MissionTime, RoundsIntoTheNextMinute) {
    // Each time is 0.03 or 0.04 milliseconds short of a full second. The carry has to run through
    // minute, day and month, but at the end of June 1993 it stops at second 60.
    const struct {
        double seconds;
        std::array<int, 6> fields;
    } cases[] = {{15638400.99996, {1993, 7, 1, 0, 0, 0}},
                 {15638399.99997, {1993, 6, 30, 23, 59, 60}},
                 {59.99996, {1993, 1, 1, 0, 1, 0}},
                 {99792002.99996, {1996, 3, 1, 0, 0, 0}}};
    for (const auto& [seconds, expected] : cases) {
        AtTime time{};
        volq2attime(seconds, &time);
        EXPECT_EQ(fields(time), expected) << seconds;
    }
}

TEST_F(MissionTime, NeedsATable) {
    const ScratchFolder folder;
    const std::string path = folder / "leap.fits";
    EXPECT_EXIT(readLeapTable(path.c_str()), ExitedWithCode(1), "");
    writeFits(path, {FitsTable(), FitsTable("LEAP", {{"MJD", "1D"}}).row({49169})});
    EXPECT_EXIT(readLeapTable(path.c_str()), ExitedWithCode(1), "FITSIO status");
    promiseRows(path);
    EXPECT_EXIT(readLeapTable(path.c_str()), ExitedWithCode(1), "end of file");
    // One that ends before the mission counts none.
    writeFits(path, {FitsTable(),
                     FitsTable("LEAP",
                               {{"A", "1D"}, {"B", "1D"}, {"MJD", "1D"}, {"C", "1D"}, {"S", "1D"}})
                         .row({0, 0, 48804, 0, 1})});
    readLeapTable(path.c_str());
    // The 2191 days of six years make 189302400 seconds, 5 fewer than with the proper table.
    EXPECT_EQ(attime2volq({1999, 1, 1, 0, 0, 0, 0}), 189302400);
}

TEST(Rounding, IsThatOfTheCLibrary) {
    // Halves go away from zero; the last two lie beside a half, and beyond 32 bits.
    const struct {
        double value, rounded;
    } cases[] = {{2.5, 3},
                 {-2.5, -3},
                 {-0.4, -0.0},
                 {0.49999999999999994, 0},
                 {4503599627370495.5, 4503599627370496},
                 {-1e300, -1e300}};
    for (const auto& [value, rounded] : cases) {
        // Volatile keeps the compiler from working out the result itself, so that the linked
        // function is called.
        volatile double argument = value;
        EXPECT_EQ(round(argument), rounded);
        // Equality cannot tell -0.0 from 0, but the sign bit can.
        EXPECT_EQ(std::signbit(round(argument)), std::signbit(value));
    }
    EXPECT_TRUE(std::isnan(round(std::numeric_limits<double>::quiet_NaN())));
    EXPECT_TRUE(std::isinf(round(-std::numeric_limits<double>::infinity())));
}

TEST(CalendarDays, FollowLeapYears) {
    const struct {
        // The day of the year goes in and is overwritten with the day of the month. 1900 is no
        // leap year, so day 365 is already its last.
        int year, day, month, dayOfMonth;
    } cases[] = {{1996, 60, 2, 29},   {1997, 60, 3, 1},    {2004, 60, 2, 29},
                 {2004, 366, 12, 31}, {1900, 365, 12, 31}, {1993, 31, 1, 31}};
    for (const auto& [year, day, month, dayOfMonth] : cases) {
        int found = day, foundMonth = 0;
        day2month_(&year, &found, &foundMonth);
        EXPECT_THAT((std::array{foundMonth, found}), ElementsAre(month, dayOfMonth)) << year;
    }
}

TEST(UniversalTime, KnowsFiveLeapSeconds) {
    // No table is read here, so the leap seconds must come from the function. 31536000 is 365
    // days, but the leap second of June leaves it one second short of 1994.
    const struct {
        double seconds;
        std::array<int, 5> fields;  // day, month, year, hour, minute
        float second;
    } cases[] = {{0, {1, 1, 1993, 0, 0}, 0},
                 {2678400, {1, 2, 1993, 0, 0}, 0},
                 {31536000, {31, 12, 1993, 23, 59}, 59},
                 {15638401, {1, 7, 1993, 0, 0}, 0},
                 {189302405, {1, 1, 1999, 0, 0}, 0}};
    for (const auto& [seconds, expected, expectedSecond] : cases) {
        int day = 0, month = 0, year = 0, hour = 0, minute = 0;
        float second = 0;
        volq2ut_(&seconds, &day, &month, &year, &hour, &minute, &second);
        EXPECT_EQ((std::array{day, month, year, hour, minute}), expected) << seconds;
        EXPECT_EQ(second, expectedSecond);
    }
}
