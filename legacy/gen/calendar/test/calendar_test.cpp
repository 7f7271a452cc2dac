/*
 * Checks the calendar functions through the same pointers and text lengths that their outside
 * callers use. Known dates and day numbers come first, then refused texts with their exact
 * messages, the int limit of dt2sc_ and the choice of a reference by fctofs_. Messages are
 * captured from stdout for dt2mjd_ and dt2sc_, and from stderr for fidate_ and fctofs_.
 */
#include "calendar/calendar.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

// The results of one fctofs_ call, made comparable as a whole. The offsets are compared exactly,
// without a tolerance.
struct Offsets {
    std::string date, time;
    double start, stop;
    bool operator==(const Offsets&) const = default;
};

Offsets offsets(const std::string& startDate, const std::string& startTime,
                const std::string& stopDate, const std::string& stopTime, int isMjd = 0) {
    // The question marks show whether an output was written at all.
    std::string date(10, '?'), time(8, '?');
    double start = 0, stop = 0;
    int status = 0;
    const auto length = [](const std::string& text) { return static_cast<int>(text.size()); };
    fctofs_(startDate.c_str(), startTime.c_str(), stopDate.c_str(), stopTime.c_str(), date.data(),
            time.data(), &start, &stop, &isMjd, &status, length(startDate), length(startTime),
            length(stopDate), length(stopTime), 10, 8);
    // A failure becomes empty texts and zeros, so a test can expect Offsets{} whatever the status
    // was.
    return status ? Offsets{} : Offsets{date, time, start, stop};
}

}  // namespace

TEST(Calendar, DatesBecomeDayNumbersAndBack) {
    // 1900-02-28 and 1900-03-01 are neighbours, 15078 and 15079, as 1900 has no leap day. The year
    // 70 stands for 1970. A day of 0 in January 2001 gives status 3 and the number of 2000-12-31.
    const struct {
        int year, month, day, status;
        double mjd;
    } cases[] = {
        {1858, 11, 17, 0, 0},      {2000, 2, 30, 3, 51604}, {1900, 2, 28, 0, 15078},
        {1900, 3, 1, 0, 15079},    {70, 1, 1, 0, 40587},    {2000, 12, 31, 0, 51909},
        {-4700, 1, 1, 1, -1},      {2000, 13, 1, 2, -1},    {2001, 1, 0, 3, 51909},
        {1582, 10, 4, 0, -100851},
    };
    for (const auto& [year, month, day, expected, mjd] : cases) {
        // Rows with status 1 or 2 expect this -1 back, because mjd isn't written for them.
        double found = -1;
        int status = 0;
        ccaldj_(&year, &month, &day, &found, &status);
        EXPECT_EQ(status, expected) << year;
        EXPECT_EQ(found, mjd) << year;
    }
    // Steps of 17 days are shorter than a month, so each month in the range is visited, on both
    // sides of day 0.
    for (int mjd = -100000; mjd < 100000; mjd += 17) {
        const quvels::Date date = quvels::dateOfDay(mjd);
        ASSERT_EQ(quvels::dayNumber(date), mjd);
        // dayNumber also takes days beyond the month, so the round trip alone would let a 32nd of
        // January pass.
        ASSERT_TRUE(date.day >= 1 && date.day <= quvels::daysInMonth(date.year, date.month));
    }
}

TEST(Calendar, LeapDaysBefore1970Count) {
    const int year = 1960, month = 3, day = 1, hour = 12, minute = 30;
    const double second = 36;
    double mjd = 0;
    int2mjd_(&year, &month, &day, &hour, &minute, &second, &mjd);
    // 12:30:36 is 0.52125 of a day.
    EXPECT_NEAR(mjd, 36994.52125, 1e-9);
    EXPECT_EQ(fccmtd_(&year, &month), 60);
}

TEST(Calendar, TextsThatArentDatesAreRefused) {
    const int quiet = 1, loud = 0;
    double mjd = 0;
    int status = 0;
    dt2mjd_("2000-01-01  ", &loud, &mjd, &status, 12);
    EXPECT_EQ(mjd, 51544);
    dt2mjd_("now", &loud, &mjd, &status, 3);
    EXPECT_EQ(status, 0);
    // Relies on the machine's clock being past day 60000.
    EXPECT_GT(mjd, 60000);
    testing::internal::CaptureStdout();
    dt2mjd_("2000-13-01", &quiet, &mjd, &status, 10);
    EXPECT_EQ(status, 50);
    // With quiet set, the cause is left out but this line still comes.
    EXPECT_EQ(testing::internal::GetCapturedStdout(), " ERROR - dt2mjd 1.2.0: Aborting\n");
    int day = 0, month = 0, year = 0;
    testing::internal::CaptureStderr();
    // April has 30 days, so the form is right but the day doesn't exist.
    fidate_("31/04/98", &day, &month, &year, &status, 8);
    EXPECT_EQ(status, 420);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("fts2dt status=         420\n"));
}

TEST(Calendar, SecondsFromADayMustFit) {
    const int reference = 51544, chatter = 0;
    int seconds = 0, status = 0;
    dt2sc_("1999-12-31", &reference, &seconds, &chatter, &status, 10);
    EXPECT_EQ(seconds, -86400);
    testing::internal::CaptureStdout();
    // 25203 days are 2177539200 seconds, more than the 2147483647 that an int holds.
    dt2sc_("2069-01-01", &reference, &seconds, &chatter, &status, 10);
    EXPECT_THAT(testing::internal::GetCapturedStdout(), HasSubstr("2069-01-01"));
    EXPECT_EQ(status, 60);
}

TEST(Calendar, ReferenceIsAsLateAsPossible) {
    const std::string first = "2003-12-30";
    // The years differ, so the reference falls back to the start of 2003; the stop lies 365 + 366
    // + 1 days on, as 2004 is a leap year.
    EXPECT_EQ(offsets(first, "00:00:01", "2005-01-02", "00:00:00"),
              (Offsets{"2003-01-01", "00:00:00", 363 * 86400. + 1, (365 + 366 + 1) * 86400.}));
    EXPECT_EQ(offsets(first, "00:00:00", "2003-11-01", "00:00:00"),
              (Offsets{"2003-01-01", "00:00:00", 363 * 86400., 304 * 86400.}));
    EXPECT_EQ(offsets(first, "01:00:00", "2003-12-31", "01:02:03"),
              (Offsets{"2003-12-01", "00:00:00", 29 * 86400. + 3600, 30 * 86400. + 3723}));
    EXPECT_EQ(offsets(first, "01:30:00", first, "02:30:00"),
              (Offsets{first, "00:00:00", 5400, 9000}));
    // Only the hour agrees: 3 * 60 + 4 = 184 and 5 * 60 + 6 = 306.
    EXPECT_EQ(offsets(first, "02:03:04", first, "02:05:06"),
              (Offsets{first, "02:00:00", 184, 306}));
    EXPECT_EQ(offsets(first, "02:03:04", first, "02:03:06.5"),
              (Offsets{first, "02:03:00", 4, 6.5}));
    EXPECT_EQ(offsets(first, "02:03:04", first, "02:03:04"), (Offsets{first, "02:03:04", 0, 0}));
    // The earlier date comes back padded to ten characters, and the time keeps its question marks.
    EXPECT_EQ(offsets("57001.5", "", "57000", "", 1),
              (Offsets{"57000     ", "????????", 129600, 0}));
    testing::internal::CaptureStderr();
    EXPECT_EQ(offsets("day", "", "57000", "", 1), Offsets{});
    EXPECT_EQ(offsets(first, "25:00:00", first, "02:03:04"), Offsets{});
    testing::internal::GetCapturedStderr();
}
