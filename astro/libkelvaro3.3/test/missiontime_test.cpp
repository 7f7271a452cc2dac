/*
 * Checks the conversion between calendar time, MJD and mission time, and the loading of the leap
 * second table behind it. That table is shared by the whole process: atMissionTimeInit fills it
 * and returns the name of its source, with "none" for the built-in one, and the conversions then
 * read it. Each test therefore loads the table it needs before it converts. The test of loading at
 * the first conversion needs a process without a table and runs in a child. Captured output has to
 * be collected before the next capture starts.
 */
#include <erfa.h>
#include <fitsio.h>

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "records.h"
#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::HasSubstr;
using testing::internal::CaptureStderr;
using testing::internal::CaptureStdout;
using testing::internal::GetCapturedStderr;
using testing::internal::GetCapturedStdout;

namespace {

constexpr double epoch2000 = 51544;

TEST(MissionTime, CountsLeapSecondsSinceTheEpoch) {
    ASSERT_STREQ(atMissionTimeInit("none", 0), "none");
    // The step is 1 inside an inserted second and otherwise 0 here. From 2000 to 2006 there are
    // 2192 days or 189388800 s, so 23:59:60.5 is 189388800.5 and the new year begins at 189388801.
    // Second 61 falls on the same mission time as second 60 and cannot come back.
    const struct {
        double epoch;
        AtTimeD time;
        double mission;
        int step;
        bool isUnique = true;  // the time comes back from its mission time
    } cases[] = {
        {epoch2000, {2000, 1, 1, 0, 0, 0, 0}, 0, 0},
        {epoch2000, {2000, 1, 1, 0, 1, 40, 0}, 100, 0},
        {epoch2000, {1999, 12, 31, 23, 59, 58, 0.5}, -1.5, 0},
        {epoch2000, {2005, 12, 31, 23, 59, 59, 0.75}, 189388799.75, 0},
        {epoch2000, {2005, 12, 31, 23, 59, 60, 0.5}, 189388800.5, 1},
        {epoch2000, {2005, 12, 31, 23, 59, 61, 0.5}, 189388800.5, 1, false},
        {epoch2000, {2006, 1, 1, 0, 0, 0, 0}, 189388801, 0},
        {epoch2000, {2020, 6, 1, 12, 0, 0, 0.25}, 644328001.25, 0},
        {48988, {1994, 1, 1, 0, 0, 0, 0}, 31536001, 0},
        {53736, {2006, 1, 2, 0, 0, 0, 0}, 86400, 0},
    };
    for (const auto& [epoch, time, expected, step, isUnique] : cases) {
        double mission = 0;
        EXPECT_EQ(atAtTimeDToMission(epoch, &time, &mission), step);
        EXPECT_EQ(mission, expected);
        if (!isUnique) continue;
        AtTimeD back;
        EXPECT_EQ(atMissionToAtTimeD(epoch, mission, &back), step) << mission;
        EXPECT_THAT(back, SameTime(time)) << mission;
    }
    double mjd = 0;
    EXPECT_EQ(atMissionToMJD(epoch2000, 189388800.5, &mjd), 1);
    // MJD has no room for the inserted second, so it stands still at the following midnight.
    EXPECT_EQ(mjd, 53736);
    // Values that are no number or lie far beyond the calendar must give NAN.
    for (const double mission : {double{NAN}, 1e300, -1e300}) {
        atMissionToMJD(epoch2000, mission, &mjd);
        EXPECT_TRUE(std::isnan(mjd)) << mission;
    }
}

TEST(MissionTime, RemovedSecond) {
    const ScratchFolder folder;
    // Each row holds a date and, in its last column, the step that takes effect then; -1 leaves
    // out the last second of 2001.
    writeText(folder / "leap.txt", "2001 1 1 0 0 0 0 0\n2002 1 1 0 0 0 0 -1\n");
    ASSERT_STREQ(atMissionTimeInit((folder / "leap.txt").c_str(), 0),
                 (folder / "leap.txt").c_str());
    const AtTimeD removed{2001, 12, 31, 23, 59, 59, 0.5}, next{2002, 1, 1, 0, 0, 0, 0};
    double mission = 0, start = 0;
    // The time 23:59:59.5 does not exist on that day. It is mapped to the start of the next day,
    // and the step -1 tells the caller.
    EXPECT_EQ(atAtTimeDToMission(epoch2000, &removed, &mission), -1);
    EXPECT_EQ(atAtTimeDToMission(epoch2000, &next, &start), 0);
    EXPECT_EQ(mission, start);
    // The years 2000 and 2001 have 366 + 365 = 731 days, less the removed second.
    EXPECT_EQ(start, 731 * 86400. - 1);
}

TEST(MissionTime, TheFirstRowMayBeALeapSecond) {
    const ScratchFolder folder;
    const std::string path = folder / "leap.txt";
    // In whatever order the rows stand.
    writeText(path, "2006 1 1 0 0 0 0 1\n2001 1 1 0 0 0 0 1\n");
    ASSERT_STREQ(atMissionTimeInit(path.c_str(), 0), path.c_str());
    // The times lie before, inside, directly after and long after the leap second of the earliest
    // row. Going to mission time and back must return both the time and the step.
    const AtTimeD times[] = {{2000, 1, 1, 0, 1, 40, 0.5},
                             {2000, 12, 31, 23, 59, 60, 0.5},
                             {2001, 1, 1, 0, 0, 0, 0},
                             {2001, 1, 1, 0, 0, 1, 0},
                             {2007, 1, 1, 0, 0, 0, 0}};
    for (const AtTimeD& time : times) {
        double mission = 0;
        AtTimeD back;
        const int step = atAtTimeDToMission(epoch2000, &time, &mission);
        EXPECT_EQ(atMissionToAtTimeD(epoch2000, mission, &back), step) << mission;
        EXPECT_THAT(back, SameTime(time)) << mission;
    }
}

TEST(MissionTime, AgreesWithAtomicTime) {
    const std::string table = leapSecondFile();
    ASSERT_STREQ(atMissionTimeInit(table.c_str(), 0), table.c_str());
    // ERFA returns the day in two parts. They are kept apart and subtracted part by part, since a
    // single sum near 2.4 million days would lose digits of the seconds.
    const auto atomic = [](double mjd) {
        double days = 0, rest = 0;
        eraUtctai(2400000.5, mjd, &days, &rest);
        return std::pair(days, rest);
    };
    const auto [days0, rest0] = atomic(41317);
    // At midnight: on the day of a leap second the other scale stretches the hours.
    for (double mjd = 41317; mjd < 62137; mjd += 10) {
        double mission = 0, back = 0;
        atMJDToMission(41317, mjd, &mission);
        const auto [days, rest] = atomic(mjd);
        ASSERT_NEAR(mission, ((days - days0) + (rest - rest0)) * 86400, 1e-6) << mjd;
        atMissionToMJD(41317, mission, &back);
        ASSERT_NEAR(back, mjd, 1e-10);
    }
}

/// The text is part of what is written; without one nothing is.
testing::Matcher<std::string> says(const std::string& text) {
    // HasSubstr would accept every output for an empty text, so silence needs its own matcher.
    if (text.empty()) return testing::IsEmpty();
    return HasSubstr(text);
}

// The scratch path is unknown until the test runs, so the tables write PATH for it. One occurrence
// is replaced, and a message without it is returned as it is.
std::string withPath(std::string message, const std::string& path) {
    if (const auto place = message.find("PATH"); place != message.npos)
        message.replace(place, 4, path);
    return message;
}

// Just the first row takes the given step and date and can be faulty; the others are sound and 100
// days apart. The mixed case of the column names shows that they are found regardless of case.
FitsTable leapTable(int rows, double mjd = 41317, double step = 1) {
    FitsTable table("LEAP", {{"leapsecs", "1D"}, {"Mjd", "1D"}});
    table.row({step, mjd});
    for (int row = 1; row < rows; ++row) table.row({1, 41317 + 100 * row});
    return table;
}

TEST(LeapSecondFile, FaultsAreToldAndRefusedByStrictCallers) {
    // A count of 24 stands for the built-in table, which takes over when no usable row is left.
    // Otherwise bad rows are dropped: of three rows, two remain.
    const struct {
        const char* name;
        FitsTable table;
        const char* message;
        int rows;  // that are left
    } cases[] = {
        {"sound", leapTable(3), "", 3},
        {"step 2", leapTable(3, 41317, 2),
         "LEAPSECS=2.000000 is not an integer within +-1,\n\tthis line is ignored", 2},
        {"MJD with a fraction", leapTable(3, 41317.5),
         "WARNING:: MJD is not an integer in 'PATH' at irow=1,\n\tthis line is ignored\n", 2},
        {"undefined MJD", leapTable(3, NAN), "MJD is not an integer in 'PATH' at irow=1", 2},
        {"no good row", leapTable(1, 41317.5), "this line is ignored", 24},
        {"too long", leapTable(150), "too many lines (150) in `PATH',\n\ttruncated to 100.\n", 100},
        {"empty", FitsTable("LEAP", {{"MJD", "1D"}}), "fits_get_num_rows() failed in `PATH'", 24},
        {"column missing", FitsTable("LEAP", {{"MJD", "1D"}}).row({41317}),
         "LEAPSECS column not found in `PATH',\n\tinternal table is used\n", 24},
    };
    const ScratchFolder folder;
    const std::string path = folder / "leap.fits";
    for (const auto& [name, table, text, rows] : cases) {
        SCOPED_TRACE(name);
        writeFits(path, {table});
        const std::string message = withPath(text, path);

        // Without the reset the table of the previous case would still be loaded.
        atMissionTimeResetTable();
        CaptureStderr();
        CaptureStdout();
        const char* source = atMissionTimeInit(path.c_str(), 1);
        EXPECT_STREQ(source, rows == 24 ? "none" : path.c_str());
        EXPECT_THAT(GetCapturedStdout(),
                    HasSubstr("\natMissionTime: " + std::to_string(rows) + " lines were read\n"));
        EXPECT_THAT(GetCapturedStderr(), says(message));

        atMissionTimeResetTable();
        CaptureStderr();
        // A strict caller, with -2, gets a null pointer for the very faults that were repaired
        // above. The reset before it is essential, because -2 also refuses a table that is already
        // loaded.
        source = atMissionTimeInit(path.c_str(), -2);
        EXPECT_EQ(source != nullptr, message.empty());
        EXPECT_THAT(GetCapturedStderr(), says(message.empty() ? "" : "ERROR"));
    }
}

TEST(LeapSecondFile, TextAndWhatIsNoTable) {
    std::string tooLong;
    // One row more than the limit of 100, for the years 1900 to 2000.
    for (int row = 0; row < 101; ++row) tooLong += std::to_string(1900 + row) + " 1 1 0 0 0 0 1\n";
    const struct {
        const char* name;
        std::string text, message;
        bool isUsed;
    } cases[] = {
        {"text", "1972 1 1 0 0 0 0 0\n1972 7 1 0 0 0 0 1\n", "", true},
        {"101 rows", tooLong, "atMissionTime: too many lines in `PATH', truncated to 100\n", true},
        {"damaged FITS", "SIMPLE  =  garbage", "open failed,\n\tinternal table is used\n", false},
    };
    const ScratchFolder folder;
    const std::string path = folder / "leap.txt";
    for (const auto& [name, text, expected, isUsed] : cases) {
        SCOPED_TRACE(name);
        writeText(path, text);
        const std::string message = withPath(expected, path);
        CaptureStderr();
        // There is no reset between the cases: with 0 a named file replaces the table in use, and
        // a file that cannot be read puts the built-in one in its place.
        EXPECT_STREQ(atMissionTimeInit(path.c_str(), 0), isUsed ? path.c_str() : "none");
        EXPECT_THAT(GetCapturedStderr(), says(message));
        char left[FLEN_ERRMSG];
        // Trying a text as a FITS file leaves messages on the error stack of CFITSIO, which is
        // global. They must be gone, or the caller would take them for its own.
        EXPECT_EQ(fits_read_errmsg(left), 0) << left;
    }
    CaptureStderr();
    EXPECT_EQ(atMissionTimeInit(path.c_str(), -2), nullptr);
    EXPECT_EQ(GetCapturedStderr(), "atMissionTime: ERROR: leapsec table already initialized\n");
}

// Runs in the child process. It sets the environment and working folder first, because the table
// is looked up during the first conversion and then stays.
void convertBeforeAnythingElse(const char* variable, const std::string& path) {
    const ScratchFolder folder;
    std::filesystem::current_path(folder.path());
    writeText(path, "1972 1 1 0 0 0 0 0\n2001 1 1 0 0 0 0 1\n");
    setenv("LEAPTABLE", variable, 1);
    EXPECT_EQ(atMissionTimeInit(nullptr, 0), nullptr);
    double mission = 0;
    CaptureStdout();
    atMJDToMission(epoch2000, 52000, &mission);
    EXPECT_THAT(GetCapturedStdout(), HasSubstr("02: 2001-01-01 00:00:00.000   +1.0 sec\n"));
    // MJD 52000 is 456 days after the epoch, and the leap second of 2001 adds 1.
    EXPECT_EQ(mission, 456 * 86400 + 1);
    EXPECT_STREQ(atMissionTimeInit("", 0), path.c_str());
}

TEST(LeapSecondFile, TheFirstConversionLoadsIt) {
    // This style starts the program anew for the child. A plain fork would inherit the table that
    // earlier tests have loaded.
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // a process that has no table yet
    const struct {
        const char *variable, *file;
    } cases[] = {{"own.txt", "own.txt"}, {"", "leapsec.fits"}};
    for (const auto& [variable, file] : cases)
        EXPECT_EXIT((convertBeforeAnythingElse(variable, file), std::exit(HasFailure())),
                    testing::ExitedWithCode(0), "")
            << variable;
}

}  // namespace
