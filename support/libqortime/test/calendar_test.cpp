/*
 * Tests the calendar arithmetic, the reading and writing of time texts, and the carries of both
 * time classes. Day counts are checked against ERFA, the rest against written-out values. Most
 * date-time results are compared as text, which shows every field at once, including a second 60
 * that hasn't been carried. Several tests reuse one object across failing calls and then check
 * that it kept its value.
 */
#include <erfa.h>

#include <cmath>
#include <gmock/gmock.h>

#include "qortime.h"

using namespace qortime;
using testing::EndsWith;
using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(Calendar, CountsDaysAsERFADoes) {
    // MJD 41317 is 1 January 1972, the first date that set accepts.
    for (long day = 41317; day < 100000; ++day) {
        QorDateTime date;
        // 0.75 is exact in binary and makes 64800 whole seconds, so the way back can be tested for
        // equality.
        reformatMJDAsDateTime(QorMJDTime(day, 0.75), date);
        double zero = 0, mjd = 0;
        // ERFA returns 0 for a valid date and gives the MJD in the last argument; the one before
        // it receives the constant JD of MJD zero. ASSERT stops at the first wrong day instead of
        // reporting thousands.
        ASSERT_EQ(eraCal2jd(static_cast<int>(date.year()), static_cast<int>(date.month()),
                            static_cast<int>(date.day()), &zero, &mjd),
                  0);
        ASSERT_EQ(mjd, day);
        ASSERT_EQ(date.getTimeAsStr(0), "18:00:00");
        QorMJDTime back;
        reformatDateTimeAsMJD(date, back);
        ASSERT_EQ(back.compare(QorMJDTime(day, 0.75)), 0);
    }
}

TEST(Calendar, ConvertsDayNumbers) {
    long month = 0, day = 0, number = 0;
    // 1900 is no leap year although divisible by 4, 2000 is one as it is divisible by 400; 2015
    // and 2016 are the ordinary cases.
    for (const long year : {1900, 2000, 2015, 2016})
        for (long expected = 1; expected <= (isLeapYear(year) ? 366 : 365); ++expected) {
            convertDayNumberIntoMonthAndDay(expected, year, month, day);
            EXPECT_LE(day, daysInMonth(month, year));
            EXPECT_EQ(convertMonthAndDayIntoDayNumber(month, day, year, number), expected);
            EXPECT_EQ(number, expected);
        }
    // Left over from the last pass, day 366 of 2016.
    EXPECT_EQ(month, 12);
    EXPECT_EQ(day, 31);
}

TEST(TimeText, TakesTheFormsItKnows) {
    // Day 060 of 2016 is 31 + 29, so 29 February. 30 February, hour 24 and second 60 come back as
    // given, since setting a time doesn't carry. The Z at the end has no effect on the value.
    const struct {
        const char *text, *value;
    } cases[] = {
        {"2016-02-29T12:34:56", "2016-02-29T12:34:56.0000"},
        {"2016-02-29 12:34:56.25", "2016-02-29T12:34:56.2500"},
        {"2016-060T12:00:00", "2016-02-29T12:00:00.0000"},
        {"2016:060:12:00:00.5", "2016-02-29T12:00:00.5000"},
        {"2016/02/29-12x34y56", "2016-02-29T12:34:56.0000"},
        {"2016-12-31T23:59:60", "2016-12-31T23:59:60.0000"},
        {"2016-12-31T24:00:00", "2016-12-31T24:00:00.0000"},
        {"2016-02-30T00:00:00Z", "2016-02-30T00:00:00.0000"},
    };
    for (const auto& [text, value] : cases)
        EXPECT_EQ(QorDateTime(text).getDateTimeAsStr(4), value) << text;
    EXPECT_EQ(QorDateTime("2016-061", "01:02:03").getDateTimeAsStr(0), "2016-03-01T01:02:03");
    // The time 01:02:03 has to be written 10203, as a leading 0 would make the literal octal.
    EXPECT_EQ(QorDateTime(20160301, 10203, 0.5).getDateTimeAsStr(1), "2016-03-01T01:02:03.5");
    EXPECT_EQ(QorDateTime().getDateTimeAsStr(0), "1980-01-06T00:00:00");
}

TEST(TimeText, RefusesOthers) {
    // Day 366 of 2015 is turned into day 1 of month 13 and only then refused by the range check.
    // Day 400 lies more than 31 days past the end of the year, so the conversion itself already
    // fails.
    const struct {
        const char *text, *message;
    } cases[] = {
        {"", "date/time format not understood"},
        {"2016-02-29", "date/time format not understood"},
        {"2016-02-29T12:34", "date/time format not understood"},
        {"2016-02-29T12:34:5a", "date/time format not understood"},
        {"2016-02-29T12:34:56.12x", "date/time format not understood"},
        {"2015-400T00:00:00", "too many days in year"},
        {"2015-366T00:00:00", "month value out of range: 13"},
        {"2015-000T00:00:00", "day value out of range: 0"},
        {"2016-13-01T00:00:00", "month value out of range: 13"},
        {"2016-01-32T00:00:00", "day value out of range: 32"},
        {"2016-01-01T25:00:00", "hour value out of range: 25"},
        {"2016-01-01T00:61:00", "minute value out of range: 61"},
        {"2016-01-01T00:00:61", "second value out of range: 61"},
        {"1971-12-31T00:00:00", "times before 1972-1-1 not supported"},
    };
    // Shared by all the failing calls, so that the check further down shows that none of them
    // changed a field.
    QorDateTime t("2016-01-02T03:04:05.5");
    for (const auto& wrong : cases)
        EXPECT_THAT([&] { t.set(wrong.text); },
                    ThrowsMessage<std::runtime_error>(EndsWith(wrong.message)))
            << wrong.text;
    // The subsecond has to stay below 1; a whole second isn't carried here.
    EXPECT_THAT([&] { t.set(2016, 1, 1, 0, 0, 0, 1); },
                ThrowsMessage<std::runtime_error>(EndsWith("subsecond value out of range: 1")));
    EXPECT_EQ(t.getDateTimeAsStr(1), "2016-01-02T03:04:05.5");

    // Left without values because the call must throw before anything reads them.
    long hour, minute;
    double second;
    EXPECT_THAT([&] { parseTimeString("1:02:03", hour, minute, second); },
                ThrowsMessage<std::runtime_error>(
                    EndsWith("qortime::parseTimeString() -> time format not understood")));
    EXPECT_THAT([&] { t.set("2016-1-1", "00:00:00"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("date format not understood")));
}

TEST(Subseconds, NeverRoundUpIntoTheNextSecond) {
    // With three digits 0.9996 would round to 1000 thousandths, so 999 is expected. 0.0046 becomes
    // 005, which shows that other values are rounded and not cut off.
    const QorDateTime t(2016, 1, 1, 10, 0, 0, 0.9996);
    EXPECT_EQ(t.getTimeAsStr(3), "10:00:00.999");
    EXPECT_EQ(t.getTimeAsStr(4), "10:00:00.9996");
    EXPECT_EQ(t.getTimeAsStr(0), "10:00:00");
    EXPECT_EQ(QorDateTime(2016, 1, 1, 10, 0, 0, 0.0046).getTimeAsStr(3), "10:00:00.005");

    EXPECT_EQ(catTimeSubseconds("x", 0.9999996, 6), "x.999999");
    EXPECT_EQ(catTimeSubseconds("x", 0.0125, 6), "x.012500");
    EXPECT_EQ(catTimeSubseconds("x", 0.5, 0), "x");
    std::string text;
    double subsecond = 0;
    EXPECT_TRUE(uncatTimeSubseconds("12:00:00.25", text, subsecond));
    EXPECT_EQ(text, "12:00:00");
    EXPECT_EQ(subsecond, 0.25);
    // Without a "." the outputs are still written: the text is copied and the 0.25 from the call
    // before is replaced by 0.
    EXPECT_FALSE(uncatTimeSubseconds("12:00:01", text, subsecond));
    EXPECT_EQ(text, "12:00:01");
    EXPECT_EQ(subsecond, 0);
}

TEST(DateTime, CarriesThroughTheCalendar) {
    // Adding nothing still carries: 30 February 2016 becomes 1 March, and 23:59:60 the next day.
    // Taking 0.5 from 23:59:60.75 stays inside the leap second. From 24:60:60 the carries give
    // 01:01:00 on the next day, before the 59 s are added. A result may lie in 1971, though such a
    // date can't be set.
    const struct {
        const char* start;
        long seconds;
        double fraction;
        const char* end;
    } cases[] = {
        {"2015-12-31T23:59:59.5", 0, 0.5, "2016-01-01T00:00:00.000"},
        {"2016-02-28T12:00:00", 86400, 0, "2016-02-29T12:00:00.000"},
        {"2015-02-28T12:00:00", 86400, 0, "2015-03-01T12:00:00.000"},
        {"2016-02-30T00:00:00", 0, 0, "2016-03-01T00:00:00.000"},
        {"2016-02-30T00:00:00", 86400, 0, "2016-03-02T00:00:00.000"},
        {"2016-12-31T23:59:60", 0, 0, "2017-01-01T00:00:00.000"},
        {"2016-12-31T24:60:60", 59, 0, "2017-01-01T01:01:59.000"},  // all three fields overflow
        {"2000-01-01T00:00:00", 1000000000, 0.25, "2031-09-09T01:46:40.250"},
        {"1972-01-01T00:00:00", -1, 0, "1971-12-31T23:59:59.000"},
        {"2016-03-01T00:00:00.25", 0, -0.5, "2016-02-29T23:59:59.750"},
        {"2016-12-31T23:59:60.75", 0, -0.5, "2016-12-31T23:59:60.250"},
        {"2031-09-09T01:46:40", -1000000000, 0, "2000-01-01T00:00:00.000"},
    };
    for (const auto& [start, seconds, fraction, end] : cases) {
        QorDateTime t(start);
        // The methods take amounts that aren't negative, so rows with a minus sign are turned
        // round. A fraction of 0 becomes -0.0, which doesn't compare as below 0.
        if (seconds < 0 || fraction < 0)
            t._subtractSeconds(-seconds, -fraction);
        else
            t._addSeconds(seconds, fraction);
        EXPECT_EQ(t.getDateTimeAsStr(3), end) << start;
    }
    QorDateTime t;
    EXPECT_THAT(
        [&] { t._addSeconds(-1, 0); },
        ThrowsMessage<std::runtime_error>(EndsWith("can only add positive seconds/subseconds")));
    EXPECT_THAT([&] { t._subtractSeconds(0, -0.1); },
                ThrowsMessage<std::runtime_error>(
                    EndsWith("can only subtract positive seconds/subseconds")));
    // 81 years of 366 days lead from 1980 to before 1900. The L is needed because the product,
    // 2,561,414,400, overflows a 32-bit int.
    EXPECT_THAT(
        [&] { t._subtractSeconds(81L * 366 * 86400, 0); },
        ThrowsMessage<std::runtime_error>(EndsWith("subtraction results in negative time")));
    // The three failures above must have left the default time in place.
    EXPECT_EQ(t.compare(QorDateTime()), 0);
}

TEST(DateTime, KnowsItsPlaceInTheYear) {
    const QorDateTime t("2016-02-10T01:00:00.25");
    // 31 + 10 = 41, and 366 - 41 = 325 days are left.
    EXPECT_EQ(t.daysInYear(), 41);
    EXPECT_EQ(t.daysLeftInYear(), 325);
    EXPECT_EQ(QorDateTime("2016-12-31T00:00:00").daysInYear(), 366);
    double fraction = 0;
    EXPECT_EQ(t._secIntoYear(&fraction), 40 * 86400 + 3600);
    EXPECT_EQ(fraction, 0.25);
    // From 01:00:00.25 on 10 February 326 days less 3600.25 s remain, which is 3601 whole seconds
    // less and a fraction of 0.75.
    EXPECT_EQ(t._secLeftInYear(&fraction), 326 * 86400 - 3601);
    EXPECT_EQ(fraction, 0.75);
}

TEST(DateTime, ComparesFieldByField) {
    // From each entry to the next a larger unit grows while smaller ones are zero or fall back, so
    // a comparison that weighs the fields in the wrong order fails.
    const char* ascending[] = {"1999-12-31T23:59:59.9", "2000-01-01T00:00:00",
                               "2000-01-01T00:00:00.1", "2000-01-01T00:00:01",
                               "2000-01-01T00:01:00",   "2000-01-01T01:00:00",
                               "2000-01-02T00:00:00",   "2000-02-01T00:00:00"};
    // Each pair is taken both ways round, and each entry with itself, which must give 0.
    for (size_t i = 0; i < std::size(ascending); ++i)
        for (size_t j = 0; j < std::size(ascending); ++j)
            EXPECT_EQ(QorDateTime(ascending[i]).compare(QorDateTime(ascending[j])),
                      i < j ? -1 : i > j)
                << ascending[i] << ", " << ascending[j];
}

TEST(MJDTime, CarriesIntoTheDay) {
    QorMJDTime t(51544.75);
    EXPECT_EQ(t.mjdi(), 51544);
    EXPECT_EQ(t.mjdf(), 0.75);
    t.addSeconds(21600);
    EXPECT_EQ(t.compare(QorMJDTime(51545, 0)), 0);
    // Ten days and a quarter from 51545.0, which has to borrow a day for the fraction.
    t.subtractSeconds(10 * 86400 + 21600);
    EXPECT_EQ(t.compare(QorMJDTime(51534, 0.75)), 0);
    t.set(51544, 0);
    // The borrowed fraction, 1 less about 1e-25, rounds to 1 in a double. It must end as day 51544
    // with 0, not as day 51543 with a fraction of 1.
    t.subtractSeconds(1e-20);
    EXPECT_EQ(t.compare(QorMJDTime(51544, 0)), 0);
    // A billion seconds and a quarter microsecond: one double would lose the latter.
    t.addSeconds(1e9 + 0.25e-6);
    // 1e9 s are 11574 days and 6400 s, so the quarter microsecond is what remains. The tolerance
    // is about one step of a double near 1e9, as the argument itself is rounded to such a step.
    EXPECT_NEAR((t.mjdf() * 86400 - 6400) * 1e6, 0.25, 0.12);
    EXPECT_THROW(t.set(NAN), std::runtime_error);
}
