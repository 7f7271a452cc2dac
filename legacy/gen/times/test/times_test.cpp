/*
 * Checks the conversions between calendar times, seconds and texts, and the stamps written into
 * FITS headers, mostly through the functions that Fortran can call, with every argument a pointer
 * and the text lengths at the end. Results are held against worked values or sent back through the
 * opposite conversion. Some state outlives a single test: the table of leap seconds is kept once
 * read, and so is the task name. The test with the missing table therefore has to run before those
 * that load one.
 */
#include "times/times.h"

#include <fitsio.h>
#include <gmock/gmock.h>

#include "cquvels.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;

// The Fortran entry points of CFITSIO, declared by hand. The length of a text comes last and is a
// long here, while the functions under test take an int.
extern "C" void ftgiou_(int* unit, int* status);
extern "C" void ftinit_(int* unit, const char* name, int* blockSize, int* status, long length);
extern "C" void ftclos_(int* unit, int* status);

TEST(Times, NeedATableOfLeapSeconds) {
    // Before that of the next test, which is kept.
    const quvels::Moment moment{{2020, 1, 1}, 0, 0, 0};
    int status = 0;
    testing::internal::CaptureStderr();
    quvels::secondsFromYear(moment, 2000, "missing.fits", &status);
    EXPECT_EQ(status, FILE_NOT_OPENED);
    EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("missing.fits"));
}

TEST(Times, CountLeapSeconds) {
    const std::string file = leapSecondFile();
    // Expected seconds are differences of TAI from another library.
    const struct {
        int year, month, day, hour, minute;
        double second;
        int reference;
        double expected;
    } cases[] = {
        {1972, 6, 30, 23, 59, 59.5, 1972, 15724799.5},
        {1972, 7, 1, 0, 0, 0, 72, 15724801},
        {1972, 7, 1, 0, 0, 0.5, 1972, 15724801.5},
        {1994, 7, 1, 0, 0, 2, 1994, 15638403},
        {1999, 1, 1, 0, 0, 0, 1993, 189302405},
        {2020, 3, 1, 1, 2, 3, 2000, 636339728},
        {1989, 12, 31, 23, 59, 59, 1990, -2},
        {1985, 7, 1, 0, 0, 0, 1990, -142128002},
        {1980, 2, 29, 12, 30, 1.25, 1990, -310476604.75},
    };
    // Each moment goes to seconds and back. 1972-06-30 23:59:59.5 lies 181 days and 86399.5 s into
    // its year, so 15724799.5; midnight after it is 182 days, 15724800, plus the leap second
    // between them, so 15724801. The reference 72 stands for 1972. Before the reference year the
    // count is negative and takes in leap seconds too: the last second of 1989 starts 2 s before
    // 1990.
    for (const auto& [year, month, day, hour, minute, second, reference, expected] : cases) {
        const int length = static_cast<int>(file.size());
        double seconds = 0, secondBack = 0;
        int status = 0, back[5] = {};
        int2sec_(&year, &month, &day, &hour, &minute, &second, &reference, file.c_str(), &seconds,
                 &status, length);
        EXPECT_DOUBLE_EQ(seconds, expected) << year;
        sec2int_(&seconds, &reference, file.c_str(), &back[0], &back[1], &back[2], &back[3],
                 &back[4], &secondBack, &status, length);
        EXPECT_THAT(back, testing::ElementsAre(year, month, day, hour, minute));
        // Near 6.4e8 neighbouring doubles are about 1.2e-7 apart, so the second can't come back
        // exactly.
        EXPECT_NEAR(secondBack, second, 1e-6);
        EXPECT_EQ(status, 0);
    }
}

TEST(Times, BarelyBeforeMidnightAreMidnight) {
    int status = 0;
    // A plain split would give 23:59:59.999... on the last day of 1999. The moment has to carry
    // over into second, hour, day and year alike, with a second of exactly 0.
    const quvels::Moment moment = quvels::momentAfterYear(-1e-12, 2000, leapSecondFile(), &status);
    EXPECT_EQ(std::tuple(moment.date.year, moment.date.day, moment.hour, moment.second),
              std::tuple(2000, 1, 0, 0.0));
}

TEST(Times, OfDayAreChecked) {
    const struct {
        const char* text;
        int status;
        double fraction;
    } cases[] = {
        {"12:00:00", 0, 0.5},
        {"6:00:00.000", 0, 0.25},
        {"12", 10, 0},
        {":1:2", 11, 0},
        {"12:30", 12, 0},
        {"24:00:00", 13, 0},
        {"112:00:00", 13, 0},
        {"1:60:00", 14, 0},
        {"1:x:00", 14, 0},
        {"0:0:60.5", 0, 60.5 / 86400},
        {"1:00:61", 15, 0},
        {"1.5:00:00", 13, 0},
        {"2003-02-01T06:00:00", 0, 0.25},
    };
    // Both readers get the same text. fiptim_ tells the faults apart by 10 to 15, and tim2df_
    // turns each of them into 70. status starts at -1 to show that success sets it to 0, and found
    // stays 0 where nothing could be read. 60.5 passes as a leap second, while 61 is refused.
    for (const auto& [text, expected, fraction] : cases) {
        const int length = static_cast<int>(std::string(text).size()), quiet = 1;
        int hour = 0, minute = 0, status = -1;
        float second = 0;
        double found = 0;
        testing::internal::CaptureStderr();
        fiptim_(text, &hour, &minute, &second, &status, length);
        EXPECT_EQ(status, expected) << text;
        tim2df_(text, &quiet, &found, &status, length);
        EXPECT_EQ(status, expected ? 70 : 0) << text;
        EXPECT_NEAR(found, fraction, 1e-9) << text;
        // quiet is 1, so what a wrong time leaves here comes from fiptim_, called once directly
        // and once by tim2df_.
        EXPECT_EQ(testing::internal::GetCapturedStderr().empty(), expected == 0) << text;
    }
}

TEST(Times, ThatAreWrongAreShown) {
    int hour = 0, minute = 0, status = 0;
    float second = 0;
    testing::internal::CaptureStderr();
    // The blanks in the expected messages are part of the format: 25 is set in six columns without
    // decimals, 99 in ten columns with four.
    fiptim_("25:00:00", &hour, &minute, &second, &status, 8);
    fiptim_("1:00:99", &hour, &minute, &second, &status, 7);
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                AllOf(HasSubstr("FIPTIM2.8c Value of hour not reasonable -     25\n"),
                      HasSubstr("FIPTIM2.8c Value of second not reasonable -    99.0000\n")));
}

TEST(Times, BecomeFitsTexts) {
    const int year = 2003, month = 2, day = 1, hour = 4, minute = 5, wrong = 13;
    const double second = 6.25;
    // Each array has one byte more than the room passed on, and that zero ends the text for the
    // comparison.
    char date[11] = {}, time[15] = {};
    int status = 0;
    // The time has eight decimals at first, "04:05:06.25000000", and is cut to the 14 characters
    // of its room.
    jnt2str_(&year, &month, &day, &hour, &minute, &second, date, time, &status, 10, 14);
    EXPECT_STREQ(date, "2003-02-01");
    EXPECT_STREQ(time, "04:05:06.25000");
    jnt2str_(&year, &wrong, &day, &hour, &minute, &second, date, time, &status, 10, 14);
    EXPECT_NE(status, 0);
}

TEST(Times, TodayHasFourTexts) {
    char day[3] = {}, month[3] = {}, year[5] = {}, date[9] = {};
    gtdats_(day, month, year, date, 2, 2, 4, 8);
    const std::string whole = std::string(year) + "-" + month + "-" + day;
    const std::optional<quvels::Date> today = quvels::parseDate(whole);
    ASSERT_TRUE(today) << whole;
    EXPECT_GT(today->year, 2000);
    // year + 2 skips the century, as the short date has a year of two digits.
    EXPECT_EQ(date, std::string(day) + "/" + month + "/" + (year + 2));
}

TEST(Times, StampFiles) {
    const ScratchFolder folder;
    const std::string name = folder / "new.fits";
    int unit = 0, status = 0, blockSize = 1;
    ftgiou_(&unit, &status);
    ftinit_(&unit, name.c_str(), &blockSize, &status, static_cast<long>(name.size()));
    fitsfile* file = CUnit2FITS(unit);
    fits_create_img(file, 8, 0, nullptr, &status);
    // Reads a header card counted back from the last one, so 0 is the newest stamp.
    const auto history = [&](int record) {
        char card[FLEN_CARD] = "";
        int count = 0;
        fits_get_hdrspace(file, &count, nullptr, &status);
        fits_read_record(file, count - record, card, &status);
        return std::string(card);
    };
    timestamp_(&unit);
    // No task name is set yet, so the text begins with the blank before the time. It follows the
    // eight columns of the keyword, hence two blanks.
    EXPECT_THAT(history(0), testing::MatchesRegex("HISTORY  [0-9T:-]+"));
    c_ptaskn("tool 1.0");
    timestamp_(&unit);
    EXPECT_THAT(history(0), testing::MatchesRegex("HISTORY tool 1.0 at [0-9T:-]+"));
    EXPECT_EQ(c_timestamp(file), 0);
    // Unlike timestamp_, c_timestamp ends the time with UTC.
    EXPECT_THAT(history(0), testing::MatchesRegex("HISTORY tool 1.0 at [0-9T:-]+UTC"));
    ftclos_(&unit, &status);
    // CFITSIO keeps an earlier error in status, so this one check covers all its calls above that
    // share the variable.
    EXPECT_EQ(status, 0);
}
