/*
 * Checks unit codes, their conversion to days and the text form of day counts against tables of
 * expected results.
 */
#include <gmock/gmock.h>

#include "tumvel.h"

TEST(TimeUnits, AreKnownByTheirBeginnings) {
    const struct {
        const char* text;
        int unit;
        double days;  // of 1
    } cases[] = {
        {"s", 1, 1. / 86400},
        {"SECONDS", 1, 1. / 86400},
        {"d", 2, 1},
        {"mjd", 2, 1},
        {"HJD (UTC)", 2, 1},
        {"msec", 3, 1. / 86400e3},
        {"Micro", 4, 1. / 86400e6},
        {"us", 4, 1. / 86400e6},
        {"hr", 5, 1. / 24},
        {"year", 6, 365.25},
    };
    for (const auto& [text, unit, days] : cases) {
        EXPECT_EQ(qydectun(text), unit) << text;
        double converted = 0;
        int status = 0;
        qycnvtun(1, unit, 2, &converted, &status);
        // The tolerance is relative, so a microsecond of about 1e-11 days is checked as strictly
        // as a year.
        EXPECT_NEAR(converted, days, 1e-15 * days) << text;
    }
    for (const char* text : {"min", "", "century"}) EXPECT_EQ(qydectun(text), -1) << text;
    double unchanged = 7;
    int status = 0;
    // A conversion that fails must leave the result as it was.
    EXPECT_EQ(qycnvtun(1, -1, 2, &unchanged, &status), -1);
    EXPECT_EQ(unchanged, 7);
}

TEST(DayText, CarriesWhatItRoundsUp) {
    const struct {
        double days;
        const char* text;
    } cases[] = {
        {12.75, "12 18:00:00.000"}, {12.99999999999, "13 00:00:00.000"}, {0, "0 00:00:00.000"}};
    // 12.99999999999 days are 8.64e-7 s short of 13, less than half a millisecond, so the carry
    // has to reach the day.
    for (const auto& [days, expected] : cases) {
        char text[81];
        int status = 0;
        EXPECT_EQ(qydaytostr(days, 3, text, &status), 0);
        EXPECT_STREQ(text, expected);
    }
}
