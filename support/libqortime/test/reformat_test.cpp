/*
 * Checks the arithmetic between calendar times, MJD, JD, days and seconds, which takes no account
 * of leap seconds: a day has 86400 s throughout. Most inputs are binary fractions such as 0.25 or
 * 0.5, so the results are exact and EXPECT_EQ can compare doubles. The conversions to a number
 * both return it and store it in their last argument. The last test splits an interval into
 * calendar pieces, where the length of the months matters.
 */
#include <array>
#include <gmock/gmock.h>

#include "qortime.h"

using namespace qortime;
using testing::EndsWith;
using testing::ThrowsMessage;

TEST(Interval, KeepsItsFractionBelowOne) {
    // In the second case the seconds differ by 1 and the fractions by -0.25, so one second is
    // borrowed: 0 whole and 0.75 left. The three years include the leap seconds of 2015 and 2017,
    // which must not show up in the sum.
    const struct {
        const char *from, *to;
        long whole;
        double fraction;
    } cases[] = {
        {"2016-01-01T00:00:00.5", "2016-01-01T00:00:01.5", 1, 0},
        {"2016-01-01T00:00:00.75", "2016-01-01T00:00:01.5", 0, 0.75},
        {"2015-12-31T23:59:59", "2016-01-01T00:00:00.25", 1, 0.25},
        {"2015-01-01T00:00:00", "2018-01-01T00:00:00", (365 + 366 + 365) * 86400, 0},
        {"2016-01-01T00:00:00", "2016-01-01T00:00:00", 0, 0},
    };
    for (const auto& [from, to, whole, fraction] : cases) {
        // Starts at a value that can't result, so a fraction that is never written fails even
        // where 0 is expected.
        double rest = -1;
        EXPECT_EQ(numSecInInterval(QorDateTime(from), QorDateTime(to), &rest), whole) << from;
        EXPECT_EQ(rest, fraction) << from;
    }
    double rest = -1;
    // From 57000.75 to 57001.5 is 0.75 of a day, 64800 s, although the fraction of the end is the
    // smaller one.
    EXPECT_EQ(numSecInInterval(QorMJDTime(57000, 0.75), QorMJDTime(57001, 0.5), &rest), 64800);
    EXPECT_EQ(rest, 0);
    EXPECT_THAT([] { numSecInInterval(QorMJDTime(2.0), QorMJDTime(1.0), nullptr); },
                ThrowsMessage<std::runtime_error>(EndsWith("first time is larger than second")));
    EXPECT_THAT(
        [] { numSecInInterval(QorDateTime("1980-01-06T00:00:01"), QorDateTime(), nullptr); },
        ThrowsMessage<std::runtime_error>(EndsWith("first time is larger than second")));
}

TEST(Reformat, ConvertsBetweenItsForms) {
    const QorDateTime epoch("2000-01-01T12:00:00");
    QorDateTime t;
    QorMJDTime mjd;
    double value = 0;
    // Julian days start at noon, so the whole number 2451545 is 12:00 and not midnight.
    reformatJDAsDateTime(2451545, t);
    EXPECT_EQ(t.compare(epoch), 0);
    EXPECT_EQ(reformatDateTimeAsJD(t, value), 2451545);
    // 60 days lead over 29 February to noon on 1 March 2000, and the half day to the next
    // midnight.
    reformatDaysAsDateTime(60.5, epoch, t);
    EXPECT_EQ(t.getDateTimeAsStr(0), "2000-03-02T00:00:00");
    EXPECT_EQ(reformatDateTimeAsDays(t, epoch, value), 60.5);
    reformatSecondsAsDateTime(0.5, epoch, t);
    EXPECT_EQ(reformatDateTimeAsSeconds(t, epoch, value), 0.5);

    const QorMJDTime start(51544, 0.5);
    reformatDaysAsMJD(1.75, start, mjd);
    EXPECT_EQ(mjd.compare(QorMJDTime(51546, 0.25)), 0);
    EXPECT_EQ(reformatMJDAsDays(mjd, start, value), 1.75);
    // An MJD can be moved backwards by negative seconds, unlike a QorDateTime, whose conversion
    // from seconds refuses them.
    reformatSecondsAsMJD(-43200, start, mjd);
    EXPECT_EQ(mjd.compare(QorMJDTime(51544, 0)), 0);
    EXPECT_EQ(reformatMJDAsSeconds(mjd, start, value), -43200);
}

TEST(Reformat, MeetsTheLimitsOfADay) {
    QorMJDTime mjd;
    // An MJD has no place for second 60, so the whole leap second falls on the next midnight and
    // its fraction is dropped. 24:00:00 is accepted as the same instant; anything later is
    // refused.
    for (const char* midnight : {"2016-12-31T23:59:60.5", "2016-12-31T24:00:00"}) {
        reformatDateTimeAsMJD(QorDateTime(midnight), mjd);
        EXPECT_EQ(mjd.compare(QorMJDTime(57754, 0)), 0) << midnight;
    }
    EXPECT_THAT([&] { reformatDateTimeAsMJD(QorDateTime("2016-12-31T24:00:01"), mjd); },
                ThrowsMessage<std::runtime_error>(EndsWith("invalid time given: 24:00:01")));
    QorDateTime t;
    // 41317 is 1972-01-01, so 41316.5 misses the limit by half a day. The huge values here and
    // below must be refused too, and not overflow on the way to a calendar date.
    for (const double early : {41316.5, -1e9})
        EXPECT_THAT(
            [&] { reformatMJDAsDateTime(QorMJDTime(early), t); },
            ThrowsMessage<std::runtime_error>(EndsWith("times before 1972-1-1 not supported")));
    EXPECT_THROW(reformatMJDAsDateTime(QorMJDTime(1e9), t), std::runtime_error);
}

TEST(CalendarDifference, BorrowsTheRightMonths) {
    // The pieces are years, months, days, hours, minutes and seconds. Whole months are counted
    // from the start, and only if the day exists: 2015-01-31 has no 31 February to go to, so 1
    // March is 29 days away. From 2014-12-31 one month leads to 31 January, and the same 29 days
    // remain.
    const struct {
        const char *start, *stop;
        std::array<int, 6> pieces;
        double fraction;
    } cases[] = {
        {"2015-01-31T00:00:00", "2015-03-01T00:00:00", {0, 0, 29, 0, 0, 0}, 0},
        {"2016-01-31T00:00:00", "2016-03-01T00:00:00", {0, 0, 30, 0, 0, 0}, 0},
        {"2015-01-20T00:00:00", "2016-01-10T00:00:00", {0, 11, 21, 0, 0, 0}, 0},
        {"2014-12-31T00:00:00", "2015-03-01T00:00:00", {0, 1, 29, 0, 0, 0}, 0},
        {"2014-12-31T00:00:00", "2016-03-01T00:00:00", {1, 1, 30, 0, 0, 0}, 0},
        {"2014-12-20T00:00:00", "2015-03-10T00:00:00", {0, 2, 18, 0, 0, 0}, 0},
        {"2015-12-31T23:59:59.75", "2016-01-01T00:00:00.5", {0, 0, 0, 0, 0, 0}, 0.75},
        {"2015-02-28T10:20:30", "2017-03-01T09:10:05", {2, 0, 0, 22, 49, 35}, 0},
        {"2015-02-28T10:20:30", "2015-02-28T10:20:30", {0, 0, 0, 0, 0, 0}, 0},
    };
    for (const auto& [start, stop, expected, fraction] : cases) {
        std::array<int, 6> found{};
        double rest = -1;
        getDeltaCalPieces(QorDateTime(start), QorDateTime(stop), found[0], found[1], found[2],
                          found[3], found[4], found[5], rest);
        EXPECT_EQ(found, expected) << start << " to " << stop;
        EXPECT_EQ(rest, fraction) << start;
    }
    int piece = 0;
    double rest = 0;
    // This is a logic_error, while the interval functions throw a runtime_error for the same
    // mistake, so a handler for one doesn't catch the other.
    EXPECT_THAT(
        [&] {
            getDeltaCalPieces(QorDateTime("2016-01-01T00:00:00"), QorDateTime(), piece, piece,
                              piece, piece, piece, piece, rest);
        },
        ThrowsMessage<std::logic_error>(
            EndsWith("qortime::getDeltaCalPieces() -> cannot decompose difference between calendar "
                     "times; start <= stop")));
}
