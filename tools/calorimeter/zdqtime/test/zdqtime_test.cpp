/*
 * Runs zdqtime end to end on small FITS files that each test writes into the fixture's folder,
 * then compares output columns, header keywords or messages with values worked out by hand. The
 * fixture supplies a linear clock and a delay of 0.25 s, so counter(1450) should come out as
 * 1450.25. Housekeeping is built row by row from the counters at which LED 1 last went on and off,
 * and the tool has to turn these into times, intervals and single pulses. SetUp must have written
 * the clock and the delay before a run; tests that need others overwrite those files afterwards.
 */
#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::NanSensitiveDoubleEq;

namespace {

using Values = std::vector<double>;

/// The counters at the switches of an LED.
struct Counters {
    long long on, off;
};

constexpr int missing = 99;  // the counters' null value
// At 64 counts a second the counter starts again from 0 after 4294967296 / 64 = 67108864 s.
constexpr double countsPerSecond = 64, round = 4294967296;

/// A clock that shows 0 at mission time 1500, and housekeeping from 1000 to 2000 s.
class ZdqtimeTest : public ToolTest {
protected:
    ZdqtimeTest()
        : ToolTest("zdqtime",
                   {"infile=hk.fits", "outfile=out.fits", "outgti=zdq_#.gti", "timfile=clock.fits",
                    "delayfile=delay.fits", "leapsecfile=" + leapSecondFile(), "clobber=yes"}) {}
    void SetUp() override {
        // The rows reach 100 s beyond the housekeeping at both ends. Between those of 1400 and
        // 1500 the counter starts again from 0, so a time such as 1450 is found only if
        // interpolation copes with that. The row at 1800 is marked bad by its first STATUS bit.
        FitsTable clock("TIM", {{"TIME", "1D"}, {"L32TI", "1D"}, {"STATUS", "8X"}});
        for (int time = 900; time <= 2100; time += 100)
            clock.row(
                {time, counter(time), time == 1800 ? Values{1, 0, 0, 0, 0, 0, 0, 0} : Values(8)});
        writeFits(folder / "clock.fits", {clock});
        writeFits(folder / "delay.fits",
                  {FitsTable("DELAY",
                             {{"SYSTEM", "8A"}, {"TIME", "1D"}, {"DELAY1", "1D"}, {"DELAY2", "1D"}})
                       .row({"FW", 0, 0.25, 0})});
    }

    // Times before 1500 belong to the round before: counter(1450) is 4294967296 - 3200 =
    // 4294964096, while counter(1510.5) is 672. The cast drops fractions, so use multiples of 1/64
    // s where a test expects an exact time.
    static long long counter(double time) {
        return static_cast<long long>((time - 1500) * countsPerSecond + (time < 1500 ? round : 0));
    }

    static FitsTable housekeeping() {
        std::vector<Column> columns = {
            {"TIME", "1D", "ms"}, {"S_TIME", "1D"}, {"PROC_STATUS", "32X"}};
        // addRow fills cells by position, so this order of LEDs and of the four columns of each
        // must stay the same as there.
        for (const std::string led : {"1", "2", "3", "4"})
            for (const std::string& name : {"TI_LED" + led + "_ON", "TI_LED" + led + "_OFF",
                                            "LED" + led + "_PLSLEN", "LED" + led + "_PLSSPC"})
                columns.push_back({name, "1K", "", missing});
        FitsTable table("HK_QMV_QNW", columns);
        table.key("TELESCOP", "QORVAN").key("INSTRUME", "QMV").key("DETNAM", "QNW");
        table.key("DATE-OBS", "2016-03-01T00:00:00").key("TSTART", 1000.0).key("TSTOP", 2000.0);
        // MJD 56658 is 2014-01-01, and the fraction is 67.184 s, by which TT was ahead of UTC
        // then. Mission time 0 is therefore midnight UTC, which the expected dates rely on.
        return table.key("MJDREFI", 56658).key("MJDREFF", 7.775925925925930E-04);
    }

    /// Pulses of LED 1 last 0.01 s and come each second; the others do nothing.
    void addRow(FitsTable& table, double time, Counters led1, bool good = true) const {
        // Unless isTimed is set, TIME is NaN and S_TIME alone dates the row. The spacing of 64
        // counts is 1 s; the length of 80 stands for 0.01 s, so its unit is 0.000125 s.
        std::vector<Cell> cells = {
            isTimed ? 1000 * time : NAN, time, Values(32, good ? 0 : 1), led1.on, led1.off, 80, 64};
        // Equal counters mean that the LED went off as it went on, so no interval may come of
        // them.
        for (int led = 2; led <= 4; ++led) cells.insert(cells.end(), {7, 7, 80, 64});
        table.row(cells);
    }

    /// LED 1 shines from 1450 to 1510.5.
    void writeHousekeeping() {
        FitsTable table = housekeeping();
        // A row repeats the latest switches until the next one. The LED shines while its on
        // counter is the later of the two, as in the second of these states; in the third, off has
        // overtaken it.
        const Counters before{counter(1000), counter(1000)}, on{counter(1450), before.off},
            off{on.on, counter(1510.5)};
        // Bad PROC_STATUS: the counters are readable, yet both times must become null.
        addRow(table, 1400, {1, 2}, false);
        addRow(table, 1440, before);
        addRow(table, 1460, on);
        // A null and a negative counter in a good row must give null times too, without ending the
        // interval that is under way.
        addRow(table, 1470, {missing, -1});
        addRow(table, 1520, off);
        addRow(table, 1600, off);
        writeFits(folder / "hk.fits", {table});
    }

    Values column(const char* file, const char* extension, const char* name) {
        return readColumn(folder / file, extension, name);
    }

    bool isTimed = false;  ///< by qortime
};

}  // namespace

TEST_F(ZdqtimeTest, WritesTimesAndIntervals) {
    writeHousekeeping();
    const ProgramResult result = run({});
    ASSERT_EQ(result.status, 0) << result.out << result.err;

    // One value for each row of writeHousekeeping, with nulls for the first and the fourth.
    // Counters of 1000 s are expected as 1000, which is TSTART, and not as 1000.25.
    EXPECT_THAT(column("out.fits", "HK_QMV_QNW", "TIME_LED1_ON"),
                ElementsAre(NanSensitiveDoubleEq(NAN), 1000, 1450.25, NanSensitiveDoubleEq(NAN),
                            1450.25, 1450.25));
    EXPECT_THAT(column("out.fits", "HK_QMV_QNW", "TIME_LED1_OFF"),
                ElementsAre(NanSensitiveDoubleEq(NAN), 1000, 1000, NanSensitiveDoubleEq(NAN),
                            1510.75, 1510.75));

    EXPECT_THAT(column("zdq_cs.gti", "GTIZDQCSON1", "START"), ElementsAre(1450.25));
    EXPECT_THAT(column("zdq_cs.gti", "GTIZDQCSON1", "STOP"), ElementsAre(1510.75));
    const Values pulses = column("zdq_fn.gti", "GTIZDQFNON1", "START");
    // Pulses start at 1450.25 and every second after it. The 61st starts at 1510.25, and the next
    // would come at 1511.25, after the LED went off at 1510.75.
    ASSERT_EQ(pulses.size(), 61u);
    EXPECT_EQ(pulses[60], 1510.25);
    EXPECT_THAT(column("zdq_fn.gti", "GTIZDQFNON1", "STOP")[60], DoubleNear(1510.26, 1e-9));

    // The dates follow from the intervals and not from the housekeeping's DATE-OBS in 2016:
    // 1450.25 s is 24 min 10.25 s after midnight. LED 3 has no interval, and its date is that of
    // mission time 0.
    const struct {
        const char *file, *extension, *key, *value;
    } keys[] = {
        {"zdq_cs.gti", "GTIZDQCSON1", "DATE-OBS", "2014-01-01T00:24:10.250000"},
        {"zdq_fn.gti", "GTIZDQFNON1", "DATE-END", "2014-01-01T00:25:10.750000"},
        {"zdq_fn.gti", "GTIZDQFNON1", "DATAMODE", "ZDQON1"},
        {"zdq_fn.gti", "GTIZDQFNON1", "DETNAM", "PIXEL"},
        {"zdq_fn.gti", "GTIZDQFNON1", "INSTRUME", "QMV"},
        {"zdq_cs.gti", "GTIZDQCSON3", "DATE-OBS", "2014-01-01T00:00:00.000000"},
        {"zdq_cs.gti", "GTIZDQCSON3", "ZDQTYPE", "NONE"},
    };
    for (const auto& [file, extension, key, value] : keys)
        EXPECT_EQ(readKey(folder / file, extension, key), value) << extension << " " << key;
    EXPECT_EQ(std::stod(*readKey(folder / "zdq_cs.gti", "GTIZDQCSON1", "LED1LEN")), 0.01);
    EXPECT_EQ(std::stod(*readKey(folder / "zdq_cs.gti", "GTIZDQCSON1", "LED1SPC")), 1);
    // The keyword belongs to runs with afterglow=yes; the next test finds it there.
    EXPECT_EQ(readKey(folder / "zdq_fn.gti", "GTIZDQFNON1", "DTDECAY"), std::nullopt);
    EXPECT_THAT(column("zdq_fn.gti", "GTIZDQFNON3", "START"), IsEmpty());
}

TEST_F(ZdqtimeTest, MakesIntervalsOfTimesWrittenBefore) {
    writeHousekeeping();
    // This run leaves the switch times in out.fits, from which the second run makes its intervals
    // without assigning times again.
    ASSERT_EQ(run({"calcgti=no", "outgti=#"}).status, 0);
    const ProgramResult result =
        run({"infile=out.fits", "calctime=no", "afterglow=yes", "dtdecay=0.5", "zdqoffset=2"});
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    // 1510.75 plus the offset of 2 s.
    EXPECT_THAT(column("zdq_cs.gti", "GTIZDQCSON1", "STOP"), ElementsAre(1512.75));
    const Values stops = column("zdq_fn.gti", "GTIZDQFNON1", "STOP");
    ASSERT_EQ(stops.size(), 61u);
    // The first pulse ends at 1450.25 + 0.01, and the offset of 2 s and the decay of 0.5 s are
    // added to that.
    EXPECT_THAT(stops[0], DoubleNear(1452.76, 1e-9));
    EXPECT_EQ(std::stod(*readKey(folder / "zdq_fn.gti", "GTIZDQFNON1", "DTDECAY")), 0.5);
}

TEST_F(ZdqtimeTest, KnowsTheLedThatShoneBeforeTheTable) {
    // With the delay it went on at -0.625 s, and a pulse comes each second.
    const long long on = counter(-0.875), off = counter(-100);
    // The interval should begin with the pulse under way at TSTART: -0.625 + 1000 = 999.375. Up to
    // TSTOP at 2000 the last pulse starts at 1999.375, which makes 1001; up to 1510.75 it starts
    // at 1510.375, which makes 512.
    const struct {
        const char* story;
        long long laterOff;
        Values stops;
        size_t pulses;
    } cases[] = {{"it shines all day", off, {2000}, 1001},
                 {"it goes off", counter(1510.5), {1510.75}, 512}};
    for (const auto& [story, laterOff, stops, pulses] : cases) {
        FitsTable table = housekeeping();
        addRow(table, 1001, {on, off});
        addRow(table, 1520, {on, laterOff});
        addRow(table, 1999, {on, laterOff});
        writeFits(folder / "hk.fits", {table});
        const ProgramResult result = run({});
        ASSERT_EQ(result.status, 0) << result.out << result.err;
        EXPECT_THAT(column("zdq_cs.gti", "GTIZDQCSON1", "START"), ElementsAre(999.375)) << story;
        EXPECT_EQ(column("zdq_cs.gti", "GTIZDQCSON1", "STOP"), stops) << story;
        EXPECT_EQ(column("zdq_fn.gti", "GTIZDQFNON1", "START").size(), pulses) << story;
    }
}

TEST_F(ZdqtimeTest, PassesOverDamagedRows) {
    // Rows carry TIME here as well as S_TIME.
    isTimed = true;
    // Writes 400 rows 2.5 s apart, with or without damage, and returns the pulses' starts and
    // stops. Both calls use the same file names, so the second run replaces the outputs of the
    // first.
    const auto intervals = [&](bool isDamaged) {
        FitsTable table = housekeeping();
        for (int i = 0; i < 400; ++i) {
            double time = 1000 + 2.5 * i;
            Counters led{counter(time < 1450 ? 100 : 1450), counter(time < 1510.5 ? 100 : 1510.5)};
            if (isDamaged) {
                // The flipped bit is set in counter(100), so the counter loses 131072 counts, or
                // 2048 s.
                if (i == 0) led.on ^= 1 << 17;       // half an hour earlier
                // This bit is clear in counter(100), so the LED seems to go on at 1124 s. That is
                // shortly before the row's own time of 1150 s and thus looks plausible.
                if (i == 60) led.on ^= 1 << 16;      // 1024 s later, which is just now
                if (i == 190) led.off ^= 1LL << 31;  // a year off
                if (i == 191) led.off ^= 1 << 20;    // hours off
                // Zeros are valid counters as well: the clock shows 0 at 1500 s.
                if (i == 250) led = {0, 0};
                if (i == 300) time = 1e9;
            }
            addRow(table, time, led);
        }
        writeFits(folder / "hk.fits", {table});
        const ProgramResult result = run({});
        EXPECT_EQ(result.status, 0) << result.out << result.err;
        return std::pair{column("zdq_fn.gti", "GTIZDQFNON1", "START"),
                         column("zdq_fn.gti", "GTIZDQFNON1", "STOP")};
    };
    const auto expected = intervals(false);
    EXPECT_EQ(expected.first.size(), 61u);
    // The comparison is exact, so damage may not shift a pulse even by rounding.
    EXPECT_EQ(intervals(true), expected);
}

TEST_F(ZdqtimeTest, GivesNoTimeBesideABadRowOfTheClock) {
    FitsTable table = housekeeping();
    const long long start = counter(1000);
    addRow(table, 1600, {start, start});
    // 1750 s lies between the clock's good row at 1700 and its bad one at 1800, so it can't be
    // interpolated.
    addRow(table, 1760, {counter(1750), start});
    writeFits(folder / "hk.fits", {table});
    const ProgramResult result = run({});
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    EXPECT_THAT(column("out.fits", "HK_QMV_QNW", "TIME_LED1_ON"),
                ElementsAre(1000, NanSensitiveDoubleEq(NAN)));
    EXPECT_THAT(result.out, HasSubstr("Number of rows with TIME=NULL: 1"));
}

TEST_F(ZdqtimeTest, GivesNoTimeForACounterThatTheClockNeverShowed) {
    // This clock runs from 0 to 76800 without starting again, so a counter of 64 stands for 901 s.
    // That is before TSTART, and 1000 is expected for it.
    writeFits(folder / "clock.fits",
              {FitsTable("TIM", {{"TIME", "1D"}, {"L32TI", "1D"}, {"STATUS", "8X"}})
                   .row({900, 0, Values(8)})
                   .row({2100, 1200 * countsPerSecond, Values(8)})});
    FitsTable table = housekeeping();
    addRow(table, 1600, {64, 64});
    // Half a round beyond the first row's counter, about 388 days, and so far from the clock's
    // range in either direction.
    addRow(table, 1700, {64 + (1LL << 31), 64});
    writeFits(folder / "hk.fits", {table});
    const ProgramResult result = run({});
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    EXPECT_THAT(column("out.fits", "HK_QMV_QNW", "TIME_LED1_ON"),
                ElementsAre(1000, NanSensitiveDoubleEq(NAN)));
}

TEST_F(ZdqtimeTest, SaysWhatIsWrong) {
    // The text is kept to show at the end that none of the failed runs changed the input.
    writeHousekeeping();
    const std::string before = readText(folder / "hk.fits");
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"calctime=no", "calcgti=no"}, "calctime and calcgti both false; nothing to do!"},
        {{"calctime=no", "outgti=plain"}, "parameter, outgti, requires a single '#' character"},
        {{"outgti=#_#"}, "parameter, outgti, requires a single '#' character"},
        {{"calctime=no", "timeoncol=#_#"}, "parameter, timeoncol, requires a single '#'"},
        {{"calctime=no"}, "gti operation requires time assignment"},
        {{"tioncol=ON#"}, "input column, ON1, missing from infile"},
        {{"stimecol=NOPE"}, "missing S_TIME column in infile"},
        {{"interp=spline"}, "invalid interpolation type"},
        {{"zdqoffset=inf"}, "zdqoffset must be a finite number"},
        {{"timfile=later.fits"}, "times in later.fits and the other input"},
        {{"outfile=clock.fits"}, "clock.fits is named by the parameters"},
        {{"outfile=zdq_cs.gti"}, "zdq_cs.gti is named for two outputs"},
    };
    // Its times count from a day later than those of the housekeeping.
    writeFits(folder / "later.fits",
              {FitsTable("TIM", {{"TIME", "1D"}, {"L32TI", "1D"}, {"STATUS", "8X"}})
                   .key("MJDREFI", 56659)});
    for (const auto& [changes, message] : cases) expectError(changes, message);
    // Covers 10 to 20 s, while the housekeeping starts at 1000 s. It has to come after the loop,
    // whose cases rely on the fixture's clock.
    writeFits(folder / "clock.fits",
              {FitsTable("TIM", {{"TIME", "1D"}, {"L32TI", "1D"}, {"STATUS", "8X"}})
                   .row({10, 0, Values(8)})
                   .row({20, 640, Values(8)})});
    EXPECT_THAT(run({}).err, HasSubstr("TIM file does not overlap input file in time"));
    // Brings back the good clock, so that the next error can come from the delay alone.
    SetUp();
    writeFits(
        folder / "delay.fits",
        {FitsTable("DELAY", {{"SYSTEM", "8A"}, {"TIME", "1D"}, {"DELAY1", "1D"}, {"DELAY2", "1D"}})
             .row({"FW", 0, null, 0})});
    expectError({}, "the delay of FW is null in delay.fits");
    EXPECT_EQ(readText(folder / "hk.fits"), before);
    // A run that fails must not leave intervals behind either.
    EXPECT_ANY_THROW(countRows(folder / "zdq_cs.gti", "GTIZDQCSON1"));
}
