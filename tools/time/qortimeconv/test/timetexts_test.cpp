/*
 * Checks how times are read and written as text by comparing whole strings, so a change in
 * padding, separators or digits shows up as well as a wrong time. The cases stand in tables of
 * inputs and expected texts, and a loop runs through each table and names the case that failed.
 * Written times come first, then differences, then reading with its errors, and last the names of
 * the formats.
 */
#include "timetexts.h"

#include <gmock/gmock.h>

using namespace qortimeconv;
using qortime::QorDateTime;
using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(TimeTexts, CutsDecimalsButRoundsCalendarFractions) {
    // The time is 86400 + 36000 + 0.9996 = 122400.9996 s after the epoch. Rounding to 3 digits
    // would give 122401.000, so the expected .999 shows that digits are cut.
    const QorDateTime epoch("2015-02-01T00:00:00"), time("2015-02-02T10:00:00.9996");
    const struct {
        const char* format;
        int digits;
        const char* text;
    } cases[] = {
        {"s", 3, "122400.999"},
        {"s", 0, "122400"},
        {"d", 0, "1.416678"},
        {"c1", 3, "2015-02-02T10:00:00.999"},
        {"c1", 4, "2015-02-02T10:00:00.9996"},
        {"c1", 0, "2015-02-02T10:00:00"},
        {"c2", 4, "2015:033:10:00:00.9996"},
        {"j", 0, "2457055.916678"},
        {"m", 0, "57055.416678"},
    };
    for (const auto& [format, digits, text] : cases)
        EXPECT_EQ(reformatFromDateTime(time, &epoch, format, digits), text) << format;
    EXPECT_EQ(reformatFromDateTime(epoch, &epoch, "s", 3), "0");
    EXPECT_EQ(formatDecimal(3, 12.5), "12.500");
    EXPECT_EQ(formatDecimal(3, 12.0004), "12");
    // Of the 24 digits asked for, 18 are written: 10^18 times a fraction still fits a 64-bit long,
    // 10^24 times would not.
    EXPECT_EQ(formatDecimal(24, 0.5), "0.500000000000000000");
}

TEST(TimeTexts, CountsWholeDaysBeyondWholeYears) {
    // 2014 ends 364 days after its first day, the leap year 2016 after 365. From 2014-06-30 the
    // last anniversary is 2015-06-30, and 245 days lead from there to 2016-03-01. The last row
    // expects the missing date 2017-02-29 to count as 1 March, which leaves 0 days.
    const struct {
        const char *start, *stop, *cal1, *cal2;
    } cases[] = {
        {"2014-01-01T00:00:00", "2014-01-01T00:00:00", "0000-00-00T00:00:00", "0000:000:00:00:00"},
        {"2014-01-01T00:00:00", "2014-12-31T00:00:00", "0000-11-30T00:00:00", "0000:364:00:00:00"},
        {"2014-01-01T00:00:00", "2016-12-31T00:00:00", "0002-11-30T00:00:00", "0002:365:00:00:00"},
        {"2014-01-01T12:00:00", "2015-01-01T11:00:00", "0000-11-30T23:00:00", "0000:364:23:00:00"},
        {"2014-06-30T00:00:00", "2016-03-01T06:00:00", "0001-08-00T06:00:00", "0001:245:06:00:00"},
        {"2016-02-29T00:00:00", "2017-03-01T00:00:00", "0001-00-00T00:00:00", "0001:000:00:00:00"},
    };
    for (const auto& [start, stop, cal1, cal2] : cases) {
        EXPECT_EQ(formatDifference(QorDateTime(start), QorDateTime(stop), "c1", 3), cal1) << stop;
        EXPECT_EQ(formatDifference(QorDateTime(start), QorDateTime(stop), "c2", 3), cal2) << stop;
    }
    // 0.0625 is exact in binary, so .062 comes from cutting 62.5 to 62 and padding it to three
    // digits.
    EXPECT_EQ(formatDifference(QorDateTime("2014-01-01T00:00:00"),
                               QorDateTime("2014-01-01T00:00:00.0625"), "c1", 3),
              "0000-00-00T00:00:00.062");
}

TEST(TimeTexts, ReadsEveryForm) {
    const QorDateTime epoch("2015-01-01T00:00:00");
    // c1 and c2 each read the other's form here, as both hand the text to the same parser.
    const struct {
        const char *text, *format, *time;
    } cases[] = {
        {"123.5xyz", "s", "2015-01-01T00:02:03.5"},
        {" 31.5", "d", "2015-02-01T12:00:00.0"},
        {"2015:032:00:00:00", "c1", "2015-02-01T00:00:00.0"},
        {"2015-02-01T00:00:00.5", "c2", "2015-02-01T00:00:00.5"},
        {"2457054.75", "j", "2015-02-01T06:00:00.0"},
        {"57054.25", "m", "2015-02-01T06:00:00.0"},
    };
    for (const auto& [text, format, time] : cases)
        EXPECT_EQ(reformatToDateTime(text, format, &epoch).getDateTimeAsStr(1), time) << text;

    // Text without a number fails in readNumber, whereas -1 and nan are numbers to strtod and are
    // refused by the conversion that follows.
    const struct {
        const char *text, *format, *message;
    } broken[] = {
        {"xyz", "s", "invalid input time; cannot convert xyz into seconds"},
        {"", "m", " into MJD"},
        {"-1", "d", "can only add positive seconds/subseconds"},
        {"nan", "s", "out of range"},
        {"yesterday", "c1", "date/time format not understood"},
        {"2441000", "j", "times before 1972-1-1 not supported"},
    };
    for (const auto& [text, format, message] : broken)
        EXPECT_THAT([&] { reformatToDateTime(text, format, &epoch); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)))
            << text;
}

TEST(TimeTexts, KnowsFormatsByTheirFirstLetter) {
    // cal1 gives nothing although it begins with a c, because the calendar formats need their
    // whole name.
    const struct {
        const char *value, *format;
    } cases[] = {{"sec", "s"}, {"Days", "d"}, {"C1", "c1"}, {"cal1", ""},
                 {"JD", "j"},  {"mjd", "m"},  {"", ""},     {"x", ""}};
    for (const auto& [value, format] : cases) EXPECT_EQ(normalizeFormat(value), format) << value;
}
