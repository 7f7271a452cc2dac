/*
 * Tests the carrying of calendar fields, the conversion between dates and Modified Julian Dates,
 * the time texts and sidereal time. Dates are checked against tables and by walking day by day,
 * where two independent routes to the next date must agree. Sidereal time is compared with the
 * ERFA library.
 */
#include <erfa.h>

#include <cmath>

#include "records.h"

namespace {

TEST(Calendar, CarriesFieldsOutOfRange) {
    // Month 0 of 2001 is December 2000, and its day 0 is the last of November. 400 years have
    // 146097 days, so day 146098 of January 2000 opens the year 2400. Second 60 carries like the
    // other fields, with no leap seconds. For -1e-20 the borrowed fraction rounds to 1 and must
    // not be left so. An endless fraction becomes NaN, with the other fields unchanged.
    const struct {
        const char* name;
        AtTimeD given, normal;
    } cases[] = {
        {"no leap year", {1900, 2, 29, 0, 0, 0, 0}, {1900, 3, 1, 0, 0, 0, 0}},
        {"a leap year", {2000, 2, 29, 0, 0, 0, 0}, {2000, 2, 29, 0, 0, 0, 0}},
        {"a leap year before 0", {-4, 2, 29, 0, 0, 0, 0}, {-4, 2, 29, 0, 0, 0, 0}},
        {"second 60", {2005, 12, 31, 23, 59, 60, 0}, {2006, 1, 1, 0, 0, 0, 0}},
        {"negative fraction", {2000, 1, 1, 0, 0, 0, -0.25}, {1999, 12, 31, 23, 59, 59, 0.75}},
        {"a whole second less", {2000, 1, 1, 0, 0, 0, -1}, {1999, 12, 31, 23, 59, 59, 0}},
        {"barely less", {2000, 1, 1, 0, 0, 0, -1e-20}, {2000, 1, 1, 0, 0, 0, 0}},
        {"fraction above 1", {2000, 1, 1, 0, 0, 58, 2.5}, {2000, 1, 1, 0, 1, 0, 0.5}},
        {"month 0, day 0", {2001, 0, 0, 0, 0, 0, 0}, {2000, 11, 30, 0, 0, 0, 0}},
        {"month 13", {2001, 13, 5, 0, 0, 0, 0}, {2002, 1, 5, 0, 0, 0, 0}},
        {"hour -1", {2001, 3, 1, -1, 61, 0, 0}, {2001, 3, 1, 0, 1, 0, 0}},
        {"minute -1", {2001, 3, 1, 0, -1, -60, 0}, {2001, 2, 28, 23, 58, 0, 0}},
        {"years of days", {2000, 1, 146098, 0, 0, 0, 0}, {2400, 1, 1, 0, 0, 0, 0}},
        {"endless", {2001, 1, 1, 0, 0, 0, 1e300}, {2001, 1, 1, 0, 0, 0, NAN}},
    };
    for (const auto& [name, given, normal] : cases) {
        // Reformatting works in place, so the constant case is copied first.
        AtTimeD time = given;
        EXPECT_EQ(atReformatAtTimeD(&time), 0);
        EXPECT_THAT(time, SameTime(normal)) << name;
    }
}

TEST(Calendar, DaysAndDatesAreInverse) {
    // Years are counted through 0, so the day before 1 January of year 0 is 31 December of year
    // -1.
    const struct {
        double mjd;
        AtTimeD time;
    } cases[] = {
        {0, {1858, 11, 17, 0, 0, 0, 0}},     {51544.5, {2000, 1, 1, 12, 0, 0, 0}},
        {51603, {2000, 2, 29, 0, 0, 0, 0}},  {-678941, {0, 1, 1, 0, 0, 0, 0}},
        {-678942, {-1, 12, 31, 0, 0, 0, 0}}, {-678942.25, {-1, 12, 30, 18, 0, 0, 0}},
        {-679306, {-1, 1, 1, 0, 0, 0, 0}},   {-679307, {-2, 12, 31, 0, 0, 0, 0}},
    };
    for (const auto& [mjd, expected] : cases) {
        AtTimeD time;
        double back = 0;
        EXPECT_EQ(atMJDateD(mjd, &time), 0);
        EXPECT_THAT(time, SameTime(expected)) << mjd;
        // Exact equality is fair because the fractions used are halves and quarters, which a
        // double holds exactly.
        EXPECT_EQ(atMJulianD(&expected, &back), 0);
        EXPECT_EQ(back, mjd);
    }
    // Each day follows the one before it, through all kinds of years.
    AtTimeD before;
    atMJDateD(-681001, &before);
    // The 151000 days cover more than the 146097 of a full leap year cycle, starting before year
    // 0. ASSERT ends the test at the first mismatch, which would otherwise repeat for the days
    // after it.
    for (int mjd = -681000; mjd < -530000; ++mjd) {
        AtTimeD time;
        double back = 0;
        atMJDateD(mjd, &time);
        ++before.day;
        atReformatAtTimeD(&before);
        ASSERT_THAT(time, SameTime(before));
        atMJulianD(&time, &back);
        ASSERT_EQ(back, mjd);
    }
}

TEST(Calendar, TimesThatNoRecordHoldsAreNaN) {
    AtTimeD time;
    atMJDateD(-1e-20, &time);
    EXPECT_THAT(time, SameTime(AtTimeD{1858, 11, 17, 0, 0, 0, 0}));
    // The last value is finite, but its year, some 27 billion back, is beyond a 32-bit int. NaN
    // must survive the way into the record and out again.
    for (const double mjd : {double{NAN}, double{INFINITY}, 1e300, -1e13}) {
        double back = 0;
        atMJDateD(mjd, &time);
        atMJulianD(&time, &back);
        EXPECT_TRUE(std::isnan(back)) << mjd;
    }
}

TEST(Calendar, MillisecondsAreFloats) {
    AtTime time;
    // Near 51544 neighbouring doubles are about 0.0006 milliseconds apart, hence the tolerance.
    atMJDate(51544 + 0.25 / 86400, &time);
    EXPECT_EQ(time.year, 2000);
    EXPECT_NEAR(time.msec, 250, 1e-3);
    // The sum rounds to just under 8 seconds, so the second stays 7, and narrowing the
    // milliseconds to float must not make them 1000.
    atMJDate(57000 + 8. / 86400, &time);
    EXPECT_EQ(time.second, 7);
    EXPECT_NEAR(time.msec, 1000, 1e-3);
    EXPECT_LT(time.msec, 1000);
    time = {2000, 1, 1, 0, 0, 59, 1500};
    atReformatAtTime(&time);
    EXPECT_EQ(time.minute, 1);
    EXPECT_EQ(time.msec, 500);
    double mjd = 0;
    atMJulian(&time, &mjd);
    EXPECT_DOUBLE_EQ(mjd, 51544 + 60.5 / 86400);
}

TEST(Calendar, Texts) {
    // Microseconds are cut, not rounded, and a fraction of 2 is held at .999999 without a carry.
    // Hour 123 makes the text one character too long, and the status is then its length, 25 or 27.
    const struct {
        AtTimeD time;
        const char *text, *longText;
        int status, longStatus;
    } cases[] = {
        {{2005, 3, 4, 5, 6, 7, 0.5},
         "05/03/04 05:06:07.500000",
         "2005/03/04 05:06:07.500000",
         0,
         0},
        {{1999, 3, 4, 5, 6, 7, 0.9999999},
         "99/03/04 05:06:07.999999",
         "1999/03/04 05:06:07.999999",
         0,
         0},
        {{2005, 3, 4, 123, 6, 7, 2},
         "05/03/04 123:06:07.999999",
         "2005/03/04 123:06:07.999999",
         25,
         27},
    };
    for (const auto& [time, expected, expectedLong, status, longStatus] : cases) {
        char text[40];
        EXPECT_EQ(atCTimeD(&time, text), status);
        EXPECT_STREQ(text, expected);
        EXPECT_EQ(atCTimeD2(&time, text), longStatus);
        EXPECT_STREQ(text, expectedLong);
    }
    const AtTime time{2005, 3, 4, 5, 6, 7, 250};
    char text[40];
    atCTime(&time, text);
    EXPECT_STREQ(text, "05/03/04 05:06:07.250000");
    atCTime2(&time, text);
    EXPECT_STREQ(text, "2005/03/04 05:06:07.250000");
}

TEST(SiderealTime, AgreesWithTheStandard) {
    double angle = 0;
    atSidereal(51544.5, &angle);
    EXPECT_DOUBLE_EQ(angle, 4.894961120614816);
    // The step is not a whole number of days, so the time of day varies along with the date.
    for (double mjd = 40952; mjd < 62137; mjd += 40.7) {
        atSidereal(mjd, &angle);
        // ERFA takes the date in two parts, here the offset of the Modified Julian Date and the
        // date itself. The tolerance is 0.04 arcseconds in radians.
        EXPECT_THAT(angle, AngleNear(eraGmst82(2400000.5, mjd), 0.04 / 3600 * M_PI / 180));
        ASSERT_TRUE(angle >= 0 && angle < 2 * M_PI);
    }
}

}  // namespace
