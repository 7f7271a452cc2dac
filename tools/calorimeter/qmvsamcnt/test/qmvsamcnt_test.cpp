/*
 * Runs the qmvsamcnt tool on small tables made for each test and reads back the columns it adds,
 * its log and its error text. The builders at the top supply ordinary rows, of which a test
 * changes single cells, and the fixture writes them to in.fits before it starts the tool. Tests
 * that need time coefficients must write coefficients.fits first, since the fixture's parameters
 * name it.
 */
#include <cmath>
#include <filesystem>
#include <gmock/gmock.h>

#include "testing/calibrationdatabase.h"
#include "testing/testevents.h"
#include "testing/tooltest.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsNan;
using testing::Not;

namespace {

// One lap is 2 to the power of 18 samples, so 5 * lap + 100 is sample 100 of lap 5.
constexpr double lap = 262144;

// The tool asks for the instrument to recognize the file, and for MJDREFI to turn an event's time
// into a date.
FitsTable withInstrument(FitsTable table) {
    return table.key("INSTRUME", "QMV").key("MJDREFI", 56658);
}

/// An ordinary event is of lap 5, written in lap 6 at sample count 1000000.
FitsTable triggers(const std::string& detector, const std::vector<EventValues>& events) {
    // The value after each column's description is what a row holds unless its event overrides it.
    // PIXEL, DERIV_MAX and WFRB_SAMPLE_CNT also get a null value, which the cases with null cells
    // need.
    const std::vector<EventColumn> columns = {
        {{"S_TIME", "1D", "s"}, 6e7},
        {{"PIXEL", "1B", "", 255}, 0},
        {{"ITYPE", "1B"}, 0},
        {{"TRIG_LP", "1J"}, 5 * lap + 100},
        {{"TIME_VERNIER", "1B"}, 8},
        {{"RISE_TIME", "1B"}, 130},
        {{"DERIV_MAX", "1I", "", -1}, 100},
        {{"WFRB_WRITE_LP", "1J"}, 6 * lap},
        {{"WFRB_SAMPLE_CNT", "1K", "", -1}, 1000000},
        {{"FLG_EVENT_LOST", "1X"}, 0},
        {{"PROC_STATUS", "32X"}, bitCell(32)},
    };
    return withInstrument(
        eventTable(columns, events).key("DETNAM", detector).key("DATAMODE", "PX_NORMAL"));
}

/// The delay is 1 for high, 2 for medium and 3 for low resolution events.
FitsTable coefficients(double start, double high) {
    // The time is the one from which the row's coefficients hold.
    std::vector<Column> columns{{"TIME", "1D"}};
    std::vector<Cell> cells{start};
    for (const auto& [name, value] :
         std::map<std::string, double>{{"HIGH", high}, {"LOW", 3}, {"MID", 2}})
        for (const char* term : {"A_", "B_", "C_"}) {
            columns.push_back({term + name, "36D"});
            // Only the C terms differ from zero, so rise time and steepness don't change the
            // delay. A null steepness still spoils it, as zero times NaN is NaN.
            cells.push_back(std::vector<double>(36, term[0] == 'C' ? value : 0));
        }
    return FitsTable("ARRCOEFFS", columns).row(cells);
}

class QmvsamcntTest : public ToolTest {
protected:
    // The table of coefficients is logged only from chatter 3 on. The ! lets a test run the tool
    // repeatedly over the same output file.
    QmvsamcntTest()
        : ToolTest("qmvsamcnt", {"infile=in.fits", "outfile=!out.fits", "chatter=3",
                                 "coeftime=coefficients.fits"}) {}
    // Writes in.fits anew on each call, so a test can run the tool on several inputs in turn.
    ProgramResult run(const std::vector<FitsTable>& input,
                      const std::vector<std::string>& changes = {},
                      const std::map<std::string, std::string>& environment = {}) {
        writeFits(folder / "in.fits", input);
        return ToolTest::run(changes, environment);
    }

    std::vector<double> output(const std::string& extension, const std::string& column) {
        return readColumn(folder / "out.fits", extension, column);
    }
};

}  // namespace

TEST_F(QmvsamcntTest, CountsPixelEvents) {
    writeFits(folder / "coefficients.fits", {coefficients(0, 1)});
    // With coeftime=QUIRN the tool has to find the coefficients in this database, by the same
    // instrument, code name and detector that it passes to the search.
    const auto database = writeCalibrationDatabase(folder.path(), {{.file = "coefficients.fits",
                                                                    .telescope = "QORVAN",
                                                                    .instrument = "QMV",
                                                                    .codeName = "ARRCOEFFS",
                                                                    .detector = "PIXEL"}});
    // An ordinary event lies one lap behind the written one, so its trigger is at 1000000 - 262144
    // + 100 + 8/16 = 737956.5.
    const double trigger = 1e6 - lap + 100.5, none = NAN;
    // The order matters, as the log is expected to name row 8, which lies five laps back. Seven of
    // the rows have a null in at least one column, which is the total expected in the log.
    const struct {
        const char* kind;
        EventValues event;
        double count, triggerCount;
    } cases[] = {
        {"high resolution", {}, trigger - 1, trigger},
        {"medium resolution", {{"ITYPE", 2}}, trigger - 2, trigger},
        {"low resolution", {{"ITYPE", 3}}, trigger - 3, trigger},
        {"baseline", {{"ITYPE", 5}}, trigger, trigger},
        {"lost", {{"ITYPE", 6}}, none, none},
        {"no pixel", {{"PIXEL", null}}, none, trigger},
        {"no such pixel", {{"PIXEL", 36}}, none, trigger},
        {"far from the buffer", {{"TRIG_LP", 1 * lap}}, none, none},
        {"buffer without a count", {{"WFRB_SAMPLE_CNT", null}}, none, none},
        {"second status bit", {{"PROC_STATUS", bitCell(32, {2})}}, none, none},
        {"another status bit", {{"PROC_STATUS", bitCell(32, {1})}}, trigger - 1, trigger},
        {"no steepness", {{"DERIV_MAX", null}}, none, trigger},
    };
    std::vector<EventValues> events;
    for (const auto& row : cases) events.push_back(row.event);
    ProgramResult result = run({triggers("PIXEL", events)}, {"coeftime=QUIRN"}, database);
    ASSERT_EQ(result.status, 0) << result.err;
    const std::vector<double> counts = output("EVENTS", "SAMPLECNT"),
                              triggerCounts = output("EVENTS", "SAMPLECNTTRIG");
    for (size_t i = 0; i < std::size(cases); ++i) {
        // Nulls are read back as NaN, which a plain comparison would find unequal even to itself.
        EXPECT_THAT(counts[i], testing::NanSensitiveDoubleEq(cases[i].count)) << cases[i].kind;
        EXPECT_THAT(triggerCounts[i], testing::NanSensitiveDoubleEq(cases[i].triggerCount))
            << cases[i].kind;
    }
    for (const char* line :
         {"Creating output column: SAMPLECNT\n", "DeltaLap for row 8 is invalid: 5; setting",
          "         0      0.0000      0.0000      1.0000      0.0000", "num NULL:           7\n",
          "coefficients.fits[1]'"})
        EXPECT_THAT(result.out, HasSubstr(line));
    // One of these events is lost, but that total is logged only for events without pulse
    // analysis.
    EXPECT_THAT(result.out, Not(HasSubstr("num lost")));
}

TEST_F(QmvsamcntTest, ChoosesCoefficientsByTheFirstEvent) {
    // The first row holds from time 0 and has a delay of 1. The second holds from 6e7; its ten
    // cells are the time and nine terms of zeros, so its delay is 0.
    writeFits(folder / "coefficients.fits", {coefficients(0, 1).row([] {
                  std::vector<Cell> later{6e7};
                  later.resize(10, std::vector<double>(36, 0));
                  return later;
              }())});
    const auto found = [&](const std::vector<double>& times) {
        std::vector<EventValues> events;
        for (double time : times) events.push_back({{"S_TIME", time}});
        const ProgramResult result = run({triggers("PIXEL", events)});
        EXPECT_EQ(result.status, 0) << result.err;
        // Trigger less start leaves just the delay, which tells the row of coefficients that was
        // used.
        return output("EVENTS", "SAMPLECNTTRIG")[0] - output("EVENTS", "SAMPLECNT")[0];
    };
    // Before 6e7 the first row holds; at exactly 6e7 the second one already does.
    EXPECT_EQ(found({5.9e7}), 1);
    EXPECT_EQ(found({6e7}), 0);
    // Damaged packets tell any time.
    EXPECT_EQ(found({0, 6e7, 6e7}), 0);
    // The odd times NaN and 1e30 come first but must not decide; 5.9e7, which is repeated, does.
    EXPECT_EQ(found({NAN, 1e30, 5.9e7, 1e30, 5.9e7, 5.9e7}), 1);
}

TEST_F(QmvsamcntTest, CountsEventsWithoutPulseAnalysis) {
    // There is no half sample here: the row's TIME_VERNIER of 8 is not used, and timever1 is 0 by
    // default.
    const double trigger = 1e6 - lap + 100;
    // In this order an ordinary event, one flagged as lost and one five laps back, which is why
    // the log must name row 3.
    const std::vector<EventValues> events = {{}, {{"FLG_EVENT_LOST", 1}}, {{"TRIG_LP", 1 * lap}}};
    ProgramResult result = run({triggers("ANTICO", events)}, {"chatter=2"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("EVENTS", "SAMPLECNT"), ElementsAre(trigger, IsNan(), IsNan()));
    EXPECT_THAT(result.out, HasSubstr("num lost:           1\n"));
    EXPECT_THAT(result.out, HasSubstr("DeltaLap for row 3 is invalid: 5; setting"));

    // Pixel data in this mode are counted like those of ANTICO. A timever1 of -4 shifts the count
    // by -4/16 = -0.25, an outcol without # is accepted, and a missing flag column does no harm.
    result = run({triggers("PIXEL", {{}}).key("DATAMODE", "PX_WFRB")},
                 {"timever1=-4", "outcol=COUNT", "col5=NO_FLAG"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("EVENTS", "COUNT"), ElementsAre(trigger - 0.25));
    EXPECT_THAT(run({triggers("PIXEL", {{}}).key("DATAMODE", "PX_WFRB")}, {"timever1=4x"}).err,
                HasSubstr("parameter timever1: '4x' is no number"));
}

TEST_F(QmvsamcntTest, CountsHousekeepingAndLostIntervals) {
    const auto good = bitCell(32);
    // Goes into the file before the table with the sample counts, so the tool has to move on to
    // HK_ALLUSR by itself.
    const FitsTable other =
        withInstrument(FitsTable("HK_OTHER", {{"X", "1J"}}).row({1})).key("HDUCLAS2", "HKP");
    const FitsTable readings =
        FitsTable("HK_ALLUSR",
                  {{"LATCH_SAMPLE_CNT", "1K"}, {"LATCH_BASE_CNT", "1J"}, {"PROC_STATUS", "32X"}})
            .row({1000, 200, good});
    ProgramResult result = run({other, readings});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("HK_ALLUSR", "SAMPLECNT"), ElementsAre(1000.5));

    FitsTable lost = withInstrument(FitsTable("GTILOST", {{"EL_START_LP", "1J"},
                                                          {"EL_STOP_LP", "1J"},
                                                          {"WFRB_WRITE_LP", "1J"},
                                                          {"WFRB_SAMPLE_CNT", "1K"},
                                                          {"PROC_STATUS", "32X"}}));
    // A table of lost intervals may be empty, unlike the empty event table in SaysWhatIsWrong.
    result = run({lost});
    ASSERT_EQ(result.status, 0) << "no pixel lost events: " << result.err;
    EXPECT_THAT(output("GTILOST", "SAMPLECNT1"), ElementsAre());
    // The first interval gives 5000 + 100 + 23/16 = 5101.4375 and 5000 + 200 - 8/16 = 5199.5. The
    // second runs backwards within a lap, so both its counts are null.
    result = run({lost.row({100, 200, 0, 5000, good}).row({200, 100, 0, 5000, good})});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("GTILOST", "SAMPLECNT1"), ElementsAre(5101.4375, IsNan()));
    EXPECT_THAT(output("GTILOST", "SAMPLECNT2"), ElementsAre(5199.5, IsNan()));
}

TEST_F(QmvsamcntTest, SaysWhatIsWrong) {
    writeFits(folder / "coefficients.fits", {coefficients(0, 1)});
    const FitsTable pixels = triggers("PIXEL", {{}});
    // Every case has to end with status 1 and an error that contains its message. Some messages
    // are just the name of a file or column, so the rest of the wording is left open.
    const struct {
        FitsTable input;
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {triggers("PIXEL", {}), {}, "in.fits"},
        {FitsTable(pixels).key("INSTRUME", "ZRP"), {}, "input file is not QMV event or HK file"},
        {triggers("BASELINE", {{}}), {}, "not QMV event or QMV-specific HK file"},
        {pixels, {"outcol=COUNT"}, "outcol parameter needs a # in the column name COUNT"},
        {pixels, {"outcol=#ITYPE"}, "column ITYPE is already there, but without TNULL"},
        {pixels, {"col2=VERNIER"}, "VERNIER"},
        {pixels, {"outfile=!coefficients.fits"}, "coefficients.fits is named by the parameters"},
        {pixels, {"coeftime=none.fits"}, "none.fits"},
        {triggers("PIXEL", {{{"S_TIME", null}}}), {}, "no row of in.fits has an S_TIME"},
    };
    for (const auto& [input, changes, message] : cases) {
        const ProgramResult result = run({input}, changes);
        EXPECT_EQ(result.status, 1) << message;
        EXPECT_THAT(result.err, HasSubstr(message));
    }
    // Looked at once after all cases, as no failed run may leave an output file behind.
    EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
}
