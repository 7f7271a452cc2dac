/*
 * Runs the whole program on small housekeeping files and checks the tables and keywords it writes.
 * Most tests let the counter be 64 times the true time and spoil only the housekeeping times, the
 * GPS flags or the order of rows, so the right TIME is known for each row. The fixture supplies
 * the parameters, a constant frequency and the writing and reading of files; a test overrides just
 * the parameters it is about.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "testdata/clocktables.h"
#include "testdata/driftingclock.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

using Values = std::vector<double>;

// The counter wraps at 2^32, which at 64 ticks a second is after 67108864 s.
constexpr double fullRound = 4294967296;

// These become the four GPS flags of a row: all set, none set, or only the first, which is an
// illegal combination.
enum Mode { synchronized, unsynchronized, illegal };

// A row is synchronised unless its mode is given, and its time or counter can be null.
struct GpsRow {
    Cell time, counter;
    Mode mode = synchronized;
};

/// Packets come one after another.
FitsTable gpsHousekeeping(const std::vector<GpsRow>& rows, const char* timeColumn = "S_TIME") {
    FitsTable table("HK_GPS", {{timeColumn, "1D", "s"},
                               {"COUNTER", "1K"},
                               {"PACKET_HEADER", "6B"},
                               {"GPSA", "1B"},
                               {"GPSB", "1B"},
                               {"GPSC", "1B"},
                               {"GPSD", "1B"}});
    // The first row has sequence 16001, so a table of more than 383 rows also runs over the wrap
    // from 16383 to 0.
    int packet = 16000;
    for (const auto& [time, counter, mode] : rows) {
        ++packet %= 16384;
        const int a = mode != unsynchronized, others = mode == synchronized;
        // The count is split over header bytes 2 and 3: 16001 gives 192 + 62 and 129. The 192 sets
        // the two top bits, which the program has to mask out.
        table.row({time, counter, Values{0, 0, 192. + packet / 256, packet % 256 + 0., 0, 0}, a,
                   others, others, others});
    }
    // The offset is cut to 0, so a synchronised row's TIME is its counter divided by 64, in the
    // right round.
    table.key("SMUUNIT", "A").key("GPSOFFET", 0.9);
    return withEpoch(table);
}

class QormktimTest : public ToolTest {
protected:
    QormktimTest()
        : ToolTest("qormktim",
                   {"infile=hk.fits", "frqtemfile=flat.fits", "timfile=NONE", "l32ticol=COUNTER",
                    "gaptime=10", "outtimfile=tim.fits", "outgtifile=gps.gti", "clobber=yes",
                    "leapsecfile=" + leapSecondFile()}) {}
    void SetUp() override {
        // Two equal frequencies give 64 Hz at all temperatures, and two points are the least that
        // a table may have.
        writeFits(folder / "flat.fits",
                  {FitsTable("FVT", {{"TEMP", "1D"}, {"FREQ", "1D"}}).row({10, 64}).row({30, 64})});
    }
    void writeHousekeeping(const std::vector<GpsRow>& rows) {
        FitsTable temperature = temperatureHousekeeping({0});
        // Each run thus also meets a null temperature.
        temperature.row({200, null});
        writeFits(folder / "hk.fits", {gpsHousekeeping(rows), temperature});
    }
    Values column(const char* name) { return readColumn(folder / "tim.fits", "TIM_LOOKUP", name); }
    /// For each row, the numbers of its STATUS flags read as digits: 34 for the flags 3 and 4.
    Values status() {
        // STATUS comes back as one flat list with ten flags to a row. A leading flag 0 doesn't
        // show in the digits, so the flags 0 and 7 of an illegal row read as 7.
        Values rows;
        const Values bits = column("STATUS");
        for (size_t i = 0; i < bits.size(); ++i) {
            if (i % 10 == 0) rows.push_back(0);
            if (bits[i] != 0) rows.back() = rows.back() * 10 + static_cast<double>(i % 10);
        }
        return rows;
    }
};

}  // namespace

// The counter wraps within a few rows, and rough times are up to a second off. Counter 0 must
// become 67108864, not 0, and the same counter again is marked as a duplicate.
TEST_F(QormktimTest, TimesSynchronisedRowsByTheirCounter) {
    writeHousekeeping({{67108859.9, fullRound - 256},
                       {67108863.9, 0},
                       {67108864.9, 0},
                       {67108866.5, 77, illegal},
                       {null, 128},
                       {67108868.2, 256},
                       {67108869.2, 320}});
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    // The illegal row keeps its housekeeping time, since its counter 77 says nothing, and the row
    // with the null time is missing.
    EXPECT_THAT(column("TIME"),
                ElementsAre(67108860, 67108864, 67108864, 67108866.5, 67108868, 67108869));
    EXPECT_THAT(column("L32TI"), ElementsAre(fullRound - 256, 0, 0, 77, 256, 320));
    EXPECT_THAT(status(), ElementsAre(0, 0, 34, 7, 0, 0));
    // The illegal row ends the first interval at 67108864; the next one starts with the
    // synchronised row at 67108868.
    EXPECT_THAT(readColumn(folder / "gps.gti", "GTIGPS", "START"), ElementsAre(67108860, 67108868));
    EXPECT_THAT(readColumn(folder / "gps.gti", "GTIGPS", "STOP"), ElementsAre(67108864, 67108869));
    for (const auto& [file, extension] :
         {std::pair{"tim.fits", "TIM_LOOKUP"}, std::pair{"gps.gti", "GTIGPS"}}) {
        EXPECT_EQ(std::stod(*readKey(folder / file, extension, "TSTART")), 67108860);
        EXPECT_EQ(readKey(folder / file, extension, "DATE-OBS"), "2016-02-16T17:20:59.000000");
        EXPECT_EQ(readKey(folder / file, extension, "DATE-END"), "2016-02-16T17:21:08.000000");
        EXPECT_EQ(readKey(folder / file, extension, "MJDREFI"), "56658");
    }
    EXPECT_THAT(result.out, HasSubstr("Number of rows with illegal GPS flags: 1\n"));
    EXPECT_THAT(result.out, HasSubstr("Number of rows left out for a null:    1\n"));
}

TEST_F(QormktimTest, RebuildsAFreeRunningClock) {
    // The counter wraps halfway. Housekeeping times run with it, at 64 ticks a second.
    const DriftingClock clock{fullRound - 64 * 20000 - 17};
    // Raised to a whole number, because the counter column holds integers.
    const double firstCounter = std::ceil(clock.counter(10));
    std::vector<GpsRow> rows;
    for (int i = 0; i < 3998; ++i) {
        // Illegal rows at both ends and in the middle carry a senseless counter, which must not
        // disturb the times of the others.
        const bool isIllegal = i == 0 || i == 1000 || i == 3997;
        const double counter = std::fmod(firstCounter + 640 * i, fullRound);
        rows.push_back(
            {10.0 + 10 * i, isIllegal ? 12345 : counter, isIllegal ? illegal : unsynchronized});
    }
    Values temperatureTimes = evenTimes(0, 40000, 8), quartzTimes = evenTimes(0, 40000, 10);
    // One sample in each table gets a time far beyond the others, which the programs have to get
    // over.
    temperatureTimes[1] = quartzTimes[1] = 1e9;  // damaged packets
    FitsTable temperature = temperatureHousekeeping(temperatureTimes);
    temperature.row({40000, null});
    writeFits(folder / "hk.fits",
              {gpsHousekeeping(rows), temperature, quartzHousekeeping(quartzTimes)});
    FitsTable packets("TIME_PACKETS", {{"S_TIME", "1D"}, {"L32TI", "1D"}});
    // The second packet lies behind the wrap, so its counter is reduced by one round, as the clock
    // would show it. The two packets lie before and behind all rows and tie the free-running clock
    // to time.
    const double start = clock.counter(0), stop = clock.counter(40000) - fullRound;
    packets.row({0, start}).row({40000, stop});
    packets.key("TSTART", 0.0).key("LTISTART", start).key("TSTOP", 40000.0).key("LTISTOP", stop);
    writeFits(folder / "packets.fits", {packets});

    // The frequencies are derived from the same housekeeping by the companion tool, so this also
    // tests that the two programs work together.
    ASSERT_EQ(runProgram("qortrendtemp", folder.path(),
                         {"infile=hk.fits", "frqtemfile=flat.fits", "outtemp=points.txt",
                          "outfile=trend.fits", "leapsecfile=" + leapSecondFile()})
                  .status,
              0);
    // The largest difference in seconds between a row's counter and the clock's at its TIME.
    const auto largestError = [&](const std::string& frequencies) {
        // The packets are used as anchors here; the frequency table is all that differs between
        // the calls.
        const ProgramResult result = run({"timfile=packets.fits", "frqtemfile=" + frequencies});
        EXPECT_EQ(result.status, 0) << result.err;
        const Values times = column("TIME"), counters = column("L32TI"), flags = status();
        EXPECT_EQ(std::ranges::count(flags, 2), 3994);
        double largest = 0;
        for (size_t i = 0; i < times.size(); ++i)
            if (flags[i] == 2)
                largest = std::max(largest, std::abs(std::remainder(
                                                clock.counter(times[i]) - counters[i], fullRound)));
        return largest / 64;
    };
    // With frequencies that follow the temperature the times are right to a millisecond.
    EXPECT_LT(largestError("trend.fits[2]"), 0.001);
    const char* const warning =
        "trend.fits has 2 tables FVT, of which the first counts; "
        "trend.fits[2] is the newest";
    EXPECT_THAT(run({"frqtemfile=trend.fits", "chatter=1"}).err, HasSubstr(warning));
    EXPECT_THAT(run({"frqtemfile=trend.fits[2]"}).err, Not(HasSubstr("is the newest")));
    // A constant frequency misses the clock's drift, which shows that the limit above really
    // depends on the trend. This run also leaves the files that are counted below.
    EXPECT_GT(largestError("flat.fits"), 0.05);
    // The illegal rows are written too, and the packets of the input file are still in the output.
    EXPECT_EQ(countRows(folder / "tim.fits", "TIM_LOOKUP"), 3998);
    EXPECT_EQ(countRows(folder / "tim.fits", "TIME_PACKETS"), 2);
}

TEST_F(QormktimTest, FollowsTheCounterThroughGroups) {
    // From 100 s on the counter is 64 times the time. It wraps in the first group; the second one
    // ends with the table.
    const double start = fullRound - 64 * 110;
    const auto counter = [&](double time) {
        return std::fmod(start + (time - 100) * 64, fullRound);
    };
    // At 100 s the counter stands for 67108864 - 110 s, so this difference turns the small times
    // used here into mission times.
    const double zero = fullRound / 64 - 110 - 100;  // what TIME is ahead of these times
    std::vector<GpsRow> rows;
    for (int time = 100; time < 300; time += 4) {
        // The rows from 104 to 216 s lie between synchronised ones. Those from 240 s on have none
        // behind them, and the last is illegal.
        const bool isIllegal = time == 112 || time == 296;
        const bool isSynchronized = time == 100 || (time >= 220 && time < 240);
        rows.push_back({zero + time, isIllegal ? 999999999 : counter(time),
                        isIllegal        ? illegal
                        : isSynchronized ? synchronized
                                         : unsynchronized});
    }
    writeHousekeeping(rows);
    // With 1000 s between anchors a group is treated as a whole; with 20 s it is divided at points
    // within it.
    for (const char* spacing : {"prudrifttime=1000", "prudrifttime=20"}) {
        const ProgramResult result = run({spacing});
        ASSERT_EQ(result.status, 0) << result.err;
        const Values times = column("TIME"), counters = column("L32TI");
        ASSERT_EQ(times.size(), rows.size());
        for (size_t i = 0; i < rows.size(); ++i) {
            EXPECT_THAT(times[i], DoubleNear(rows[i].time.numbers[0], 1e-6)) << i;
            EXPECT_EQ(counters[i], rows[i].counter.numbers[0]) << i;
        }
        // Only synchronised rows make intervals: the single one at 100 s, and those from 220 to
        // 236 s.
        EXPECT_THAT(readColumn(folder / "gps.gti", "GTIGPS", "STOP"),
                    ElementsAre(zero + 100, zero + 236));
    }
}

// Inserts a stretch of rows a second time, directly behind its first occurrence, as when packets
// are sent again. The stretches lie within synchronised rows, within free-running ones, or across
// a change between them.
TEST_F(QormktimTest, PassesOverPacketsThatComeAgain) {
    // Times are a second late, but where the clock is synchronised.
    const auto rowAt = [](int time) {
        const bool isSynchronized = time <= 120 || (time >= 200 && time < 240) || time >= 300;
        return GpsRow{time + 1, time * 64, isSynchronized ? synchronized : unsynchronized};
    };
    for (const auto& [first, last] : {std::pair{104, 116},  // synchronised
                                      {140, 160},           // free-running
                                      {112, 160},           // first the one, then the other
                                      {180, 212},
                                      {112, 212},
                                      {292, 320}}) {
        std::vector<GpsRow> rows;
        Values expected;
        for (int time = 100; time <= 320; time += 4) {
            rows.push_back(rowAt(time));
            expected.push_back(time);
            // Once the stretch's last row is written, all of it follows again: for 104 to 116 the
            // order is 100, 104, ..., 116, 104, ..., 116, 120.
            for (int again = first; time == last && again <= last; again += 4)
                rows.push_back(rowAt(again));
        }
        writeHousekeeping(rows);
        ASSERT_EQ(run().status, 0);
        const Values times = column("TIME"), flags = column("STATUS");
        ASSERT_EQ(times.size(), rows.size());
        Values good;
        for (size_t i = 0; i < times.size(); ++i)
            if (!flags[10 * i]) good.push_back(times[i]);
        EXPECT_THAT(good, testing::Pointwise(DoubleNear(1e-6), expected)) << first;
        // There are three synchronised stretches, and the repeated rows must neither split one nor
        // add another.
        EXPECT_EQ(countRows(folder / "gps.gti", "GTIGPS"), 3) << first;
    }
}

// Damaged rows with time 0 stand at the start, among synchronised rows, among free-running ones
// and at the end. Such a row stays in the table with a TIME that isn't a number.
TEST_F(QormktimTest, PassesOverDamagedPackets) {
    std::vector<GpsRow> rows;
    Values expected;
    for (int time = 100; time <= 200; time += 4) {
        const bool isDamaged = time == 100 || time == 120 || time == 160 || time == 200;
        rows.push_back(isDamaged
                           ? GpsRow{0, 7700, unsynchronized}
                           : GpsRow{time, time * 64, time < 140 ? synchronized : unsynchronized});
        expected.push_back(isDamaged ? NAN : time);
    }
    writeHousekeeping(rows);
    ASSERT_EQ(run().status, 0);
    EXPECT_THAT(column("TIME"),
                testing::Pointwise(testing::NanSensitiveDoubleNear(1e-6), expected));
    // The range comes from the first and last rows with a real time, not from the damaged ones at
    // the ends.
    EXPECT_EQ(std::stod(*readKey(folder / "tim.fits", "TIM_LOOKUP", "TSTART")), 104);
    EXPECT_EQ(std::stod(*readKey(folder / "tim.fits", "TIM_LOOKUP", "TSTOP")), 196);
    // The damaged row at 120 s doesn't split the synchronised interval, which runs on to 136 s.
    EXPECT_THAT(readColumn(folder / "gps.gti", "GTIGPS", "STOP"), ElementsAre(136));
}

// Housekeeping times are 0.7 s late, and one case lets that grow to 1.7 s at 200 s. A single
// synchronised row at either end must be enough to correct the whole group, also when anchors are
// wanted every 40 s and the late times could mislead them.
TEST_F(QormktimTest, CorrectsLateHousekeepingTimesBesideSynchronisedRows) {
    const struct {
        bool startsSynchronized, endsSynchronized;
        const char* spacing;
        double growth = 0;  // of the lateness in a second
    } cases[] = {{true, true, "prudrifttime=1000"},
                 {true, true, "prudrifttime=40", 0.01},
                 {true, true, "prudrifttime=40"},
                 {true, false, "prudrifttime=1000"},
                 {false, true, "prudrifttime=1000"}};
    for (const auto& [startsSynchronized, endsSynchronized, spacing, growth] : cases) {
        std::vector<GpsRow> rows;
        Values expected;
        for (int time = 100; time <= 200; time += 4) {
            const bool isSynchronized =
                (time == 100 && startsSynchronized) || (time == 200 && endsSynchronized);
            rows.push_back({time + 0.7 + growth * (time - 100), time * 64,
                            isSynchronized ? synchronized : unsynchronized});
            expected.push_back(time);
        }
        writeHousekeeping(rows);
        ASSERT_EQ(run({spacing}).status, 0);
        EXPECT_THAT(column("TIME"), testing::Pointwise(DoubleNear(1e-6), expected))
            << startsSynchronized << endsSynchronized << spacing;
    }
}

// The last synchronised row before GPS is lost has a housekeeping time of 70 instead of 120 s. Its
// counter 7680 still gives 120 s, and that row is what the free-running ones behind it start from.
TEST_F(QormktimTest, TrustsNoSingleTimeWhereGpsIsLost) {
    std::vector<GpsRow> rows;
    Values expected;
    for (int time = 100; time <= 200; time += 4) {
        const double late = time == 120 ? -50 : 0.7;
        rows.push_back({time + late, time * 64, time <= 120 ? synchronized : unsynchronized});
        expected.push_back(time);
    }
    writeHousekeeping(rows);
    ASSERT_EQ(run().status, 0);
    EXPECT_THAT(column("TIME"), testing::Pointwise(DoubleNear(1e-6), expected));
}

TEST_F(QormktimTest, FollowsACounterThatBeganAnew) {
    writeFits(
        folder / "fast.fits",
        {FitsTable("FVT", {{"TEMP", "1D"}, {"FREQ", "1D"}}).row({10, 64.001}).row({30, 64.001})});
    // 5e7 s are 3.2e9 ticks, more than half of 2^32. A fall to 0 from there is nearer to a wrap
    // than to a step back, so a restart could be mistaken for one.
    const double start = 5e7;  // behind the middle of the counter's round
    std::vector<GpsRow> rows;
    for (int time = 0; time <= 300; time += 4) {
        // The counter starts at 0 again at 100 s, and the synchronised last row is back on the old
        // count.
        const bool beganAnew = time >= 100 && time < 300;
        rows.push_back({start + time, 64 * (beganAnew ? time - 100 : start + time),
                        time == 300 ? synchronized : unsynchronized});
    }
    writeHousekeeping(rows);
    ASSERT_EQ(run({"frqtemfile=fast.fits"}).status, 0);
    const Values times = column("TIME");
    ASSERT_EQ(times.size(), rows.size());
    for (size_t i = 0; i < rows.size(); ++i)
        EXPECT_THAT(times[i], DoubleNear(rows[i].time.numbers[0], 0.01)) << i;
}

// Both housekeeping tables use the other name for their times. The result of 6400 / 64 = 100, not
// 100.2, shows that the row was still timed by its counter.
TEST_F(QormktimTest, TakesTimesFromAColumnOfAnyName) {
    const FitsTable temperature =
        FitsTable("HK_HCE", {{"ROUGH", "1D", "s"}, {"TEMPERATURE", "1D"}}).row({0, 20});
    writeFits(folder / "hk.fits", {gpsHousekeeping({{100.2, 6400}}, "ROUGH"), temperature});
    ASSERT_EQ(run({"stimecol=ROUGH"}).status, 0);
    EXPECT_THAT(column("TIME"), ElementsAre(100));
}

// Two entries differ in unit, file name and start of validity. The housekeeping belongs to unit A,
// so flat.fits must be chosen.
TEST_F(QormktimTest, LooksUpTheFrequenciesOfItsOwnClock) {
    writeHousekeeping({{100, 6400}});
    // The contents are the same, so only the logged file name tells which one was taken.
    std::filesystem::copy(folder / "flat.fits", folder / "other.fits");
    CalibrationSet own{"flat.fits", "QORVAN", "GEN", "TIME_FREQ"}, other = own;
    own.boundary = "SMUUNIT(A)";
    other.file = "other.fits";
    other.boundary = "SMUUNIT(B)";
    other.validFrom = "2010-01-01";
    const ProgramResult result =
        run({"frqtemfile=QUIRN"}, writeCalibrationDatabase(folder.path(), {own, other}));
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.out, testing::ContainsRegex("Using freq vs temp file: .*flat.fits"));
}

// No row is synchronised, and the counter doesn't agree with the times: 640 ticks are 10 s where
// the times differ by 10.5, and then it jumps. The single packet can't mend that, so the
// housekeeping times have to come through unchanged.
TEST_F(QormktimTest, KeepsTimesThatNothingCorrects) {
    writeHousekeeping({{1000, 64000, unsynchronized},
                       {1010.5, 64640, unsynchronized},
                       {1020, 1e6, unsynchronized}});  // set anew
    // All that is known of the clock is one reading long ago.
    writeFits(folder / "packets.fits", {timePackets({0}, {100})});
    const ProgramResult result = run({"timfile=packets.fits"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(column("TIME"), ElementsAre(1000, 1010.5, 1020));
    EXPECT_THAT(column("L32TI"), ElementsAre(64000, 64640, 1e6));
    // Without a synchronised row there is no interval, but the table is still created.
    EXPECT_EQ(countRows(folder / "gps.gti", "GTIGPS"), 0);
}

// The cases fail at different stages, from unusable parameters and inputs to a group that has no
// starting point. Whatever the stage, neither output may be left behind.
TEST_F(QormktimTest, LeavesNoOutputAfterAnError) {
    const struct {
        std::vector<GpsRow> rows;
        const char *argument, *message;
    } cases[] = {
        {{{100, 6400}}, "hkgpsext=HK_NONE", "HK_NONE"},
        {{{100, 6400}}, "tempcol=HEAT", "HEAT"},
        {{{100, 6400}}, "packheadcol=GPSA", "no packet count in column GPSA of hk.fits"},
        {{{100, 6400}}, "frqtemfile=single.fits", "fewer than two frequencies in single.fits"},
        {{{100, 6400}}, "timfile=missing.fits", "missing.fits"},
        {{{100, 6400}}, "timfile=later.fits", "times in hk.fits and the other input"},
        {{{100, 6400}}, "outtimfile=hk.fits", "hk.fits is named by the parameters"},
        {{{100, 6400}}, "outgtifile=tim.fits", "tim.fits is named by the parameters"},
        {{}, "chatter=2", "hk.fits"},
        {{{null, 6400}}, "chatter=2", "S_TIME is null in all rows of hk.fits"},
        {{{100, 6400, illegal}, {101, 6464, unsynchronized}},
         "chatter=2",
         "could not find valid starting point for region"},
    };
    writeFits(folder / "single.fits",
              {FitsTable("FVT", {{"TEMP", "1D"}, {"FREQ", "1D"}}).row({10, 64})});
    // The epoch is one day later than that of the housekeeping, so its times can't be combined.
    writeFits(folder / "later.fits", {timePackets({0}, {100}).key("MJDREFI", 56659)});
    for (const auto& [rows, argument, message] : cases) {
        // Written anew for each case, as the rows differ and one case names this very file as an
        // output.
        writeHousekeeping(rows);
        expectError({argument}, message);
        EXPECT_FALSE(std::filesystem::exists(folder / "tim.fits")) << message;
        EXPECT_FALSE(std::filesystem::exists(folder / "gps.gti")) << message;
        // The row count shows that the input survived, even where clobber=yes and an output of the
        // same name could have replaced it.
        EXPECT_EQ(countRows(folder / "hk.fits", "HK_GPS"), static_cast<long long>(rows.size()));
    }
}
