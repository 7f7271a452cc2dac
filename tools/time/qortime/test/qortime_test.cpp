/*
 * Runs the qortime program on small FITS files and checks what it writes. Each test puts a
 * raw.fits into the scratch folder, where the fixture has already written the calibration files,
 * runs the program and reads out.fits, its exit status or its messages. Where delays matter, the
 * expected time is the mission time that went into the row plus the delays of observation.h. A
 * test that needs other calibration data writes its own file before the run. A run that finds an
 * out.fits from before needs clobber=yes or a ! before the name.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>

#include "observation.h"
#include "testing/tooltest.h"

using namespace observation;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::NanSensitiveDoubleEq;
using testing::Pointwise;

namespace {

using Values = std::vector<double>;

// The arguments here are the defaults of a run. A test passes only what differs, such as
// timfile=later.fits, which then takes the place of timfile=clock.fits.
class QortimeTest : public ToolTest {
protected:
    QortimeTest()
        : ToolTest("qortime",
                   {"infile=raw.fits", "outfile=out.fits", "timfile=clock.fits",
                    "lookupfile=lookup.fits", "coldeffile=coldef.fits", "delayfile=delay.fits",
                    "offsetfile=offset.fits", "leapsecfile=" + leapSecondFile()}) {}
    // Comes before each test, so a test may replace delay.fits or clock.fits without harm to the
    // others.
    void SetUp() override { writeCalibration(folder); }

    // Looks at out.fits alone, so it needs a successful run before it.
    Values column(const std::string& extension, const std::string& name) const {
        return readColumn(folder / "out.fits", extension, name);
    }
};

// Works on its own copy, so the caller's list serves again for the next case. NAN plus a delay
// stays NAN, so rows that must have no time need no special care.
Values later(Values times, double delay) {
    for (double& time : times) time += delay;
    return times;
}

}  // namespace

// Each case is one kind of table, whose TIME must be that of the row plus the sum of the delays
// for this kind. The RATES of JVD2, for example, get packetLag 0.5 + delay2 0.375, so the row of
// 1100 s must come out as 1100.875 s.
TEST_F(QortimeTest, GivesTheRowsOfEveryInstrumentTheirTimes) {
    // The clock's counter wraps at 2000 s, and its upper byte changes at 2^18 s from there. The
    // last time lies behind the clock table.
    const Values times = {1100, 1999.75, 2000.25, 2500, 2980};
    std::vector<Row> rows, lateBoards;
    // Both lists hold the same times. Only the ANTICO case takes the one with board 2.
    for (double time : times) {
        rows.push_back({.time = time, .board = 1, .rawy = 200});
        lateBoards.push_back({.time = time, .board = 2});
    }
    // Enters only the ZRP events. The shift depends on RAWY: a test below expects 0.5 s for RAWY
    // 0.
    const double exposure = 1.5;  // that of RAWY 200
    const struct {
        const char *extname, *instrume, *detnam, *datamode;
        const std::vector<Row>& rows;
        double delay;
    } cases[] = {
        {"EVENTS", "JVD1", "CAMERA", "", rows, delay1},
        {"EVENTS", "jvd2", "Shield", "grb", rows, delay2},
        {"EVENTS", "WKZ1", "QK3", "", rows, delay1},
        {"EVENTS", "WKZ2", "SHIELD1", "GRB", rows, delay2},
        {"HK_WKZ2_QK3_SCL", "WKZ2", "QK3", "", rows, 0},
        {"RATES", "JVD2", "SHIELD", "SCALAR", rows, packetLag + delay2},
        {"EVENTS", "ZRP", "CCD", "WINDOW1", rows, exposure + delay1},
        {"EXPOSURES", "ZRP", "CCD", "EXPOSURE", rows, 0},
        {"EVENTS", "QMV", "PIXEL", "PX_NORMAL", rows, delay1},
        {"EVENTS", "QMV", "ANTICO", "", lateBoards, delay2},
        {"EVENTS", "VONK2", "", "", rows, packetLag + metrologyOffset + delay2},
        {"HK_QMV_QNW", "QMV", "", "", rows, packetLag + delay1},
        {"HK_TEMPERATURES", "QMV", "", "", rows, packetLag},
        {"HK_ZRP", "ZRP", "CCD", "WINDOW1", rows, packetLag},
    };
    for (const auto& [extname, instrume, detnam, datamode, kindRows, delay] : cases) {
        writeFits(folder / "raw.fits", {table(extname, instrume, detnam, datamode, kindRows)});
        // The out.fits of the case before is still there, so the run must be allowed to replace
        // it.
        const ProgramResult result = run({"clobber=yes"});
        ASSERT_EQ(result.status, 0) << extname << instrume << result.err;
        EXPECT_THAT(column(extname, "TIME"), Pointwise(DoubleNear(1e-6), later(times, delay)))
            << extname << " of " << instrume << detnam;
        // Of the five times only 2980 s lies past the clock table, hence the 1 for every kind of
        // table.
        EXPECT_THAT(result.out, HasSubstr("Number of extrapolated TIMEs:        1"));
    }
}

TEST_F(QortimeTest, NeedsOnlyTheDelayOfTheUnit) {
    // Takes the place of the table from SetUp. DELAY1 of WKZ is null, which must not matter to
    // WKZ2, since it uses DELAY2: 1100 + 0.25 = 1100.25 s. The opposite, a null for the unit in
    // use, is an error in the last test.
    writeFits(
        folder / "delay.fits",
        {FitsTable("DELAY", {{"SYSTEM", "8A"}, {"TIME", "1D"}, {"DELAY1", "1D"}, {"DELAY2", "1D"}})
             .row({"WKZ", 0, null, 0.25})});
    writeFits(folder / "raw.fits", {table("EVENTS", "WKZ2", "QK1", "", {{.time = 1100}})});
    ASSERT_EQ(run().status, 0);
    EXPECT_THAT(column("EVENTS", "TIME"), ElementsAre(DoubleNear(1100.25, 1e-6)));
}

TEST_F(QortimeTest, GivesIntervalsAndPulsesBothTheirTimes) {
    // The second interval runs across the wrap at 2000 s, so its two ends have counters from
    // different rounds. The third lacks only its end and keeps its start. The fourth lacks the
    // local time, without which neither end can be had.
    const std::vector<Row> rows = {{.time = 1990, .end = 1995, .board = 3},
                                   {.time = 1998, .end = 2003, .board = 3},
                                   {.time = 2100, .end = 2101, .board = 3, .hasEnd = false},
                                   {.time = 2100, .end = 2101, .board = 3, .hasLocalTime = false}};
    const Values starts = {1990, 1998, 2100, NAN}, stops = {1995, 2003, NAN, NAN};
    // The ZRP interval gets 0.5 s on top of its delay, as much as an event of RAWY 0. In EVENTS
    // the second time of a row is that of its trigger, and the start column is TIME itself.
    const struct {
        const char *extname, *instrume, *detnam;
        double delay;
        const char *start, *stop;
    } cases[] = {
        {"GTI_LOST", "QMV", "PIXEL", delay2, "START", "STOP"},
        {"GTI", "JVD1", "CAMERA", delay1, "START", "STOP"},
        {"GTI", "ZRP", "CCD", delay1 + 0.5, "START", "STOP"},
        {"EVENTS", "QMV", "PIXEL", delay2, "TIME", "TRIGTIME"},
    };
    // A plain comparison would fail on missing times, since NAN is near nothing. Here a missing
    // time must be met by a missing one, and a number by a number.
    const auto near = testing::Truly([](const std::tuple<double, double>& pair) {
        const auto [actual, expected] = pair;
        return std::isnan(expected) ? std::isnan(actual) : std::abs(actual - expected) < 1e-6;
    });
    for (const auto& [extname, instrume, detnam, delay, start, stop] : cases) {
        writeFits(folder / "raw.fits", {table(extname, instrume, detnam, "", rows)});
        const ProgramResult result = run({"clobber=yes"});
        ASSERT_EQ(result.status, 0) << extname << instrume << result.err;
        // In the interval tables TIME must repeat the start, so both columns are held against the
        // same list.
        EXPECT_THAT(column(extname, "TIME"), Pointwise(near, later(starts, delay))) << instrume;
        EXPECT_THAT(column(extname, start), Pointwise(near, later(starts, delay))) << instrume;
        EXPECT_THAT(column(extname, stop), Pointwise(near, later(stops, delay))) << instrume;
        // A row that only lacks its end has a TIME.
        EXPECT_THAT(result.out, HasSubstr("with TIME = NULL:     1"));
    }
}

TEST_F(QortimeTest, TimesHousekeepingIntervalsIntoColumnsOfTheirOwn) {
    // The interval reaches over the wrap at 2000 s, and both ends must come out packetLag, 0.5 s,
    // later.
    writeFits(folder / "raw.fits",
              {table("GTIHK_ANY", "QMV", "", "", {{.time = 1990, .end = 2010}})});
    // The blanks and small letters in the value must not keep the program from finding the columns
    // BEGIN and END.
    ASSERT_EQ(run({"gticolumns= begin, end", "timecol=TIME2"}).status, 0);
    EXPECT_THAT(column("GTIHK_ANY", "TIME2"), ElementsAre(1990.5));
    EXPECT_THAT(column("GTIHK_ANY", "BEGIN"), ElementsAre(1990.5));
    EXPECT_THAT(column("GTIHK_ANY", "END"), ElementsAre(2010.5));
    // As timecol names another column, TIME is left null.
    EXPECT_THAT(column("GTIHK_ANY", "TIME"), ElementsAre(NanSensitiveDoubleEq(NAN)));
}

TEST_F(QortimeTest, FillsAColumnOfAnyName) {
    // S_TIME and L32TI both stand for 1990 s itself, so no lag comes in and the result must be
    // 1990 exactly.
    const FitsTable housekeeping =
        withEpoch(FitsTable("HK_A", {{"SECONDS", "1D", "s"},
                                     {"S_TIME", "1D", "s"},
                                     {"L32TI", "1V"},
                                     {"PROC_STATUS", "32X"}})
                      .row({null, 1990, onboard.counter(1990), flags()}));
    writeFits(folder / "raw.fits", {housekeeping});
    ASSERT_EQ(run({"timecol=SECONDS", "calcutc=no"}).status, 0);
    EXPECT_THAT(column("HK_A", "SECONDS"), ElementsAre(1990));
    // Without timecol the program looks for TIME, which this table lacks. The ! is there because
    // the first run left an out.fits.
    expectError({"outfile=!out.fits", "calcutc=no"}, "no table of raw.fits has a column TIME");
}

// The clock's counter began anew at 1200 s, and was set right at 1300 s. Housekeeping from then on
// must not be taken for that of long ago, when the counter had the same values.
TEST_F(QortimeTest, GivesNoTimeToACounterThatBeganAnew) {
    FitsTable clock("TIM", {{"TIME", "1D", "s"}, {"L32TI", "1D"}, {"STATUS", "10X"}}),
        housekeeping(
            "HK_A",
            {{"TIME", "1D", "s"}, {"S_TIME", "1D", "s"}, {"L32TI", "1V"}, {"PROC_STATUS", "32X"}});
    // The right counter starts at 64 * (1000 + 200000) = 12864000, while the wrong ones run from 0
    // at 1200 s to 64 * 96 = 6144 at 1296 s. By the line of the right ones, those would belong to
    // times near -200000 s.
    const double zero = -200000;  // a day and more before
    Values expected;
    for (int time = 1000; time <= 1500; time += 4) {
        const bool isWrong = time >= 1200 && time < 1300;
        const double counter = 64 * (time - (isWrong ? 1200 : zero));
        clock.row({time, counter, flags(isWrong ? std::vector{0, 3, 4} : std::vector<int>{}, 10)});
        // S_TIME is 0.5 s late, so a TIME equal to the whole second shows that it was worked out
        // from the counter and not copied.
        housekeeping.row({null, time + 0.5, counter, flags()});
        // Neither has the time before the first one that is right again a line to it.
        expected.push_back(isWrong ? NAN : time);
    }
    writeFits(folder / "clock.fits", {withEpoch(clock)});
    writeFits(folder / "raw.fits", {withEpoch(housekeeping)});
    ASSERT_EQ(run({"calcutc=no"}).status, 0);
    const Values times = column("HK_A", "TIME");
    // The loop indexes both lists, so their lengths must agree first.
    ASSERT_EQ(times.size(), expected.size());
    for (size_t i = 0; i < times.size(); ++i)
        EXPECT_THAT(times[i], NanSensitiveDoubleEq(expected[i])) << i;
}

TEST_F(QortimeTest, TellsWhyARowHasNoTime) {
    // Each row goes in with the flags of row.procStatus and must come out with those of
    // procStatus. The old flags 16 and 31 go once the row has its time, while 3 stays and bars a
    // time. A missing local time or an unknown board leaves no flag. The times on either side of
    // the illegal clock row at 2600 s get different flags. The last case must stay behind the
    // later times, or its 1400 s would not be out of order.
    const struct {
        const char* trouble;
        Row row;
        bool hasTime;
        std::vector<int> procStatus;
    } cases[] = {
        {"none, and old time flags", {.time = 1500, .procStatus = {16, 31}}, true, {}},
        {"bad packet", {.time = 1500, .procStatus = {3}}, false, {3}},
        {"no rough time", {.time = 1500, .hasRoughTime = false}, false, {16}},
        {"no local time", {.time = 1500, .hasLocalTime = false}, false, {}},
        {"no such board", {.time = 1500, .board = 4}, false, {}},
        {"bad clock row behind", {.time = 2570}, false, {16, 27}},
        {"bad clock row before", {.time = 2610}, false, {16, 22}},
        {"out of order", {.time = 1400}, true, {21}},
    };
    std::vector<Row> rows;
    Values expected;
    // The flags of all rows are read back as one long list, so the expected ones are strung
    // together in the order of the rows.
    for (const auto& each : cases) {
        rows.push_back(each.row);
        const Values status = flags(each.procStatus);
        expected.insert(expected.end(), status.begin(), status.end());
    }
    writeFits(folder / "raw.fits", {table("EVENTS", "QMV", "PIXEL", "", rows)});
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    const Values times = column("EVENTS", "TIME");
    for (size_t i = 0; i < times.size(); ++i)
        EXPECT_EQ(!std::isnan(times[i]), cases[i].hasTime) << cases[i].trouble;
    EXPECT_EQ(column("EVENTS", "PROC_STATUS"), expected);
    // The six without TIME are the second to the seventh case. Only the bad packet counts as bad
    // PROC_STATUS; the flags that the program sets itself do not.
    for (const char* line :
         {"  Number of rows:                      8", "  Number of rows with bad PROC_STATUS: 1",
          "  Number of rows with TIME = NULL:     6"})
        EXPECT_THAT(result.out, HasSubstr(line));
}

TEST_F(QortimeTest, NeedsToKnowWhichExposureAnEventBelongsTo) {
    // RAWY 0 gets 0.5 s and delay1, which makes 1500.75 s. With a null RAWY the exposure is
    // unknown, so TIME stays null, yet the run succeeds.
    writeFits(folder / "raw.fits",
              {table("EVENTS", "ZRP", "CCD", "WINDOW1",
                     {{.time = 1500, .rawy = 0}, {.time = 1500, .rawy = -1}})});
    ASSERT_EQ(run().status, 0);
    EXPECT_THAT(column("EVENTS", "TIME"),
                ElementsAre(DoubleNear(1500.5 + delay1, 1e-6), NanSensitiveDoubleEq(NAN)));
}

TEST_F(QortimeTest, WritesTheRangeOfTimesIntoEveryHeader) {
    // Has an S_TIME but no TIME column, so it must get no range.
    const FitsTable other("OTHER", {{"S_TIME", "1D"}, {"PHA", "1J"}});
    // The rows of HK_A are not in order of time, so the range must come from the smallest and
    // largest time, not from the first and last row. The VONK1 row gets no time for want of a
    // rough one, which leaves its table without a range.
    writeFits(folder / "raw.fits",
              {other, table("EVENTS", "VONK1", "", "", {{.hasRoughTime = false}}),
               table("HK_A", "QMV", "", "", {{.time = 1250}, {.time = 1300}, {.time = 1200}}),
               table("HK_B", "QMV", "", "", {{.time = 1100}, {.time = 1250}}),
               table("HK_EMPTY", "QMV", "", "", {})});
    ASSERT_EQ(run().status, 0);
    // An empty optional means that the key must be missing. The first case, the primary header,
    // spans all tables: from 1100.5 s in HK_B to 1300.5 s in HK_A. As a date, 1100.5 s is 18 min
    // 20.5 s into 2014.
    const struct {
        const char* extension;
        std::optional<std::string> start, date, stop;
    } cases[] = {
        {"", "1100.5", "2014-01-01T00:18:20.500000", "1300.5"},
        {"OTHER", {}, {}, {}},
        {"EVENTS", {}, {}, {}},
        {"HK_A", "1200.5", "2014-01-01T00:20:00.500000", "1300.5"},
        {"HK_B", "1100.5", "2014-01-01T00:18:20.500000", "1250.5"},
        {"HK_EMPTY", {}, {}, {}},
    };
    for (const auto& [extension, start, date, stop] : cases) {
        const auto key = [&](const char* name) {
            return readKey(folder / "out.fits", extension, name);
        };
        EXPECT_EQ(key("TSTART"), start) << extension;
        EXPECT_EQ(key("DATE-OBS"), date) << extension;
        EXPECT_EQ(key("TSTOP"), stop) << extension;
    }
}

TEST_F(QortimeTest, ConvertsTimesToUtcAlsoInALeapSecond) {
    FitsTable attitude("ATTITUDE", {{"TIME", "1D"},
                                    {"YYYY", "1I"},
                                    {"DDD", "1I"},
                                    {"HH", "1B"},
                                    {"MM", "1B"},
                                    {"SS", "1B"},
                                    {"US", "1J"},
                                    {"PROC_STATUS", "32X"}});
    // The 365 days of 2014 and 181 of 2015 make 546, so at this moment 30 June has had its 86400 s
    // and the added second 23:59:60 begins.
    const double leapSecond = 546 * 86400.0;  // the end of June 2015
    // In turn: the zero of mission time, a moment within the leap second, a missing time, one
    // before the zero, and the first moment of July.
    for (const Cell& time :
         {Cell(0), Cell(leapSecond + 0.25), Cell(null), Cell(-1), Cell(leapSecond + 1)})
        attitude.row({time, 0, 0, 0, 0, 0, 0, flags()});
    // The time is valid, but flag 4 is set, so the date must become null all the same.
    attitude.row({5, 0, 0, 0, 0, 0, 0, flags({4})});
    attitude.key("TZERO7", 1);  // 0 is stored as the usual null value, -1
    writeFits(folder / "raw.fits", {withEpoch(attitude)});
    // With calctime=no neither the clock nor the column table is needed, so NONE must do for both.
    const ProgramResult result = run({"calctime=no", "timfile=NONE", "coldeffile=NONE"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(column("ATTITUDE", "YYYY"), ElementsAre(2014, 2015, -1, -1, 2015, -1));
    EXPECT_THAT(column("ATTITUDE", "DDD"), ElementsAre(1, 181, -1, -1, 182, -1));
    EXPECT_THAT(column("ATTITUDE", "HH"), ElementsAre(0, 23, 255, 255, 0, 255));
    EXPECT_THAT(column("ATTITUDE", "MM"), ElementsAre(0, 59, 255, 255, 0, 255));
    EXPECT_THAT(column("ATTITUDE", "SS"), ElementsAre(0, 60, 255, 255, 0, 255));
    // A null is stored as 2147483647 here, which TZERO7 = 1 turns into 2147483648 on reading. A
    // stored -1 cannot mean null, as it already stands for 0.
    EXPECT_THAT(column("ATTITUDE", "US"),
                ElementsAre(0, 250000, 2147483648, 2147483648, 0, 2147483648));
    EXPECT_EQ(readKey(folder / "out.fits", "", "TSTART"), std::nullopt);
    EXPECT_EQ(readKey(folder / "out.fits", "", "DATE-END"), "2015-07-01T00:00:00.000000");
}

TEST_F(QortimeTest, ForgetsTheLookupFileOfTheRunBefore) {
    writeFits(folder / "raw.fits", {table("EVENTS", "JVD1", "CAMERA", "", {{.time = 1500}})});
    ASSERT_EQ(run().status, 0);
    // Calls the program directly, since run would name lookupfile again. The value given to the
    // first run must not carry over, so this one has to fail.
    const ProgramResult result = runProgram(
        "qortime", folder.path(),
        {"infile=raw.fits", "outfile=!out.fits", "timfile=clock.fits", "coldeffile=coldef.fits",
         "delayfile=delay.fits", "leapsecfile=" + leapSecondFile()});
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.err, HasSubstr("lookupfile must name"));
}

TEST_F(QortimeTest, LeavesNoOutputAfterAnError) {
    const std::vector<Row> rows = {{.time = 1500}};
    const struct {
        const char *extname, *instrume, *detnam, *datamode;
        std::vector<std::string> arguments;
        const char* message;
    } cases[] = {
        {"HK_A", "QMV", "", "", {"gticolumns=START"}, "invalid value for gticolumns parameter"},
        {"HK_A", "QMV", "", "", {"calctime=no", "calcutc=no"}, "nothing to do!"},
        {"HK_A", "QMV", "", "", {"calctime=no", "timecol=TIME2"}, "no column TIME2"},
        {"HK_A", "QMV", "", "", {"interp=npoint"}, "missing parameter: npoints"},
        {"HK_A", "QMV", "", "", {"timfile=delay.fits"}, "delay.fits has no clock table"},
        {"HK_A", "QMV", "", "", {"timfile=later.fits"}, "times in later.fits and the other input"},
        {"HK_A", "QMV", "", "", {"outfile=!clock.fits"}, "clock.fits is named by the parameters"},
        {"HK_A", "QMV", "", "", {"infile=offset.fits"}, "No S_TIME column found in offset.fits"},
        {"HK_A", "QMV", "", "", {"infile=norows.fits"}, "the table EVENTS has no rows"},
        {"EVENTS", "JVD1", "SHIELD", "EVENT", {}, "Could not determine extension type: EVENTS"},
        {"EVENTS", "WKZ1", "SHIELD1", "GRB", {}, "Invalid system name: WKZ_SHIELD1GRB"},
        {"GTI", "JVD1", "SHIELD", "SCALAR", {}, "Received instrument GTI with no local time"},
        {"EVENTS", "WKZ1", "QK1", "", {"lookupfile=none"}, "lookupfile must name"},
        {"EVENTS",
         "JVD2",
         "CAMERA",
         "",
         {"delayfile=single.fits"},
         "delay of JVD is null in single"},
        {"EVENTS", "WKZ1", "QK1", "", {"delayfile=single.fits"}, "delay of WKZ is null in single"},
        {"HK_WKZ1_QK1_SCL", "WKZ1", "QK4", "", {}, "Expected DETNAM = QK1, QK2, or QK3"},
    };
    // Each system has just one delay. JVD2 and WKZ1 meet the null, and the delay of the other unit
    // must not stand in for it.
    writeFits(
        folder / "single.fits",
        {FitsTable("DELAY", {{"SYSTEM", "8A"}, {"TIME", "1D"}, {"DELAY1", "1D"}, {"DELAY2", "1D"}})
             .row({"JVD", 0, 0.5, null})
             .row({"WKZ", 0, null, 0.5})});
    // MJD 56658 is the first day of 2014, from which the other files count. This clock counts from
    // a day later, so its times must not be mixed with theirs.
    writeFits(folder / "later.fits", {timTable({}, {0, 3000}).key("MJDREFI", 56659)});
    writeFits(folder / "norows.fits", {table("EVENTS", "QMV", "PIXEL", "PX_NORMAL", {})});
    // No clobber is needed: as long as no case leaves an out.fits, the next one finds none.
    for (const auto& [extname, instrume, detnam, datamode, arguments, message] : cases) {
        writeFits(folder / "raw.fits", {table(extname, instrume, detnam, datamode, rows)});
        expectError(arguments, message);
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits")) << message;
    }
}
