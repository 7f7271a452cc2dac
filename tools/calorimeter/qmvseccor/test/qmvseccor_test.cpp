/*
 * Runs the whole tool on small files and compares the output column, the printed counts and the
 * error messages. The fixture first sends raw events through qmvsecid, because the tool needs the
 * GROUPS column that qmvsecid writes; a failure there ends the test in SetUp. The tests then
 * override single parameters of the fixture's list.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testdata/calorimeterevents.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// The null of the output column, as its TNULL says; events left without a height read back as
// this.
constexpr double none = -9999;

/// Each pulse leaves an eighth of its height under the next ones of pixels 0 and 1.
FitsTable pulses(int bins = 1024) {
    // 4096 of 32767 is an eighth. Any length other than 1024 gives a table that the tool must
    // refuse.
    const std::vector<double> tail(bins, 4096);
    return FitsTable("SECPULSE", {{"PIXEL", "1I"},
                                  {"ENERANGE", "1I"},
                                  {"PHAMIN", "1J"},
                                  {"PHAMAX", "1J"},
                                  {"OFFSET", "1I"},
                                  {"PULSE", std::to_string(bins) + "J"}})
        .row({0, 0, 0, 19999, 0, tail})
        .row({1, 0, 0, 19999, 0, tail});
}

class QmvseccorTest : public ToolTest {
protected:
    QmvseccorTest()
        : ToolTest("qmvseccor", {"infile=events.fits", "outfile=!out.fits", "pulsefile=pulses.fits",
                                 "phaout=PHA2", "chatter=3"}) {}
    void SetUp() override {
        writeFits(folder / "pulses.fits", {pulses()});
        writeFits(folder / "raw.fits", {withRange(events())});
        // 70 ms is longer than the gaps between neighbouring events of a pixel here, so no
        // secondary loses its group for being late.
        const ProgramResult result = runProgram(
            "qmvsecid", folder.path(), {"infile=raw.fits", "outfile=events.fits", "dtmidhigh=70"});
        ASSERT_EQ(result.status, 0) << result.err;
    }

    static FitsTable withRange(FitsTable table) {
        // These keywords go by column number, so they describe PHA only where it is the third
        // column, as in the unsorted table below.
        return table.key("TLMIN3", 0).key("TLMAX3", 65535).key("DEVPTHRE", "75");
    }

    /// Two chains on pixels 0 and 1, one event after the other, then what needs no correction.
    static FitsTable events() {
        const auto event = [](double time, int pixel, int grade, Cell pha) {
            return EventValues{
                {"TIME", 1500 + time}, {"PIXEL", pixel}, {"ITYPE", grade}, {"PHA", pha}};
        };
        // Falls within the open group of pixel 0 but has a status bit set, and must keep its 9000.
        EventValues bad = event(0.05, 0, 2, 9000);
        bad.emplace("PROC_STATUS", bitCell(32, {5}));
        // Rows are in the order of time and mix both pixels, whose chains must be kept apart. Row
        // 8 has no height, row 11 follows a primary of high resolution and is an orphan, and rows
        // 12 and 13 have a grade and a pixel out of range.
        return calorimeterEvents(
            {event(0, 0, 1, 16000), event(0.01, 1, 3, 8000), event(0.02, 0, 2, 10000),
             event(0.03, 1, 4, 8000), event(0.04, 0, 2, 10000), event(0.041, 1, 2, 10000), bad,
             event(0.06, 0, 2, null), event(0.07, 1, 2, 1000), event(0.08, 0, 0, 16000),
             event(0.09, 0, 2, 10000), event(0.10, 0, 5, 10000), event(0.11, 99, 2, 10000)});
    }
};

}  // namespace

TEST_F(QmvseccorTest, CorrectsSecondariesOfMediumResolution) {
    const auto database = writeCalibrationDatabase(folder.path(), {{.file = "pulses.fits",
                                                                    .telescope = "QORVAN",
                                                                    .instrument = "QMV",
                                                                    .codeName = "SECPULSE",
                                                                    .boundary = "DEVPTHRE(75)"}});
    const ProgramResult result = run({"pulsefile=QUIRN"}, database);
    ASSERT_EQ(result.status, 0) << result.err;
    // Row 3: 10000 - 16000 / 8 = 8000. Row 5 also loses an eighth of that 8000: 10000 - 2000 -
    // 1000 = 7000. Row 4, a secondary of low resolution, stays as it is, yet its tail counts for
    // row 6: 10000 - 1000 - 1000 = 8000. Row 9 would come to 1000 - 3000, below 0, and gets null.
    EXPECT_THAT(readColumn(folder / "out.fits", "EVENTS", "PHA2"),
                ElementsAre(16000, 8000, 8000, 8000, 7000, 8000, 9000, none, none, 16000, 10000,
                            10000, 10000));
    EXPECT_THAT(result.out, HasSubstr("Number of orphans (no correction):           1\n"));
    EXPECT_THAT(result.out, HasSubstr("Number of corrections made:                  4\n"));
    EXPECT_THAT(result.out, HasSubstr("Number of output PHA=NULL b/c out-of-range:  1\n"));
    const std::string file = folder / "out.fits";
    // Keywords number the columns from 1, so the count of columns is also the number of the last
    // one, where PHA2 is expected.
    const auto column = std::to_string(columnNames(file, "EVENTS").size());
    EXPECT_EQ(readKey(file, "EVENTS", "TTYPE" + column), "PHA2");
    EXPECT_EQ(readKey(file, "EVENTS", "TNULL" + column), "-9999");
    EXPECT_EQ(readKey(file, "EVENTS", "TLMAX" + column), "65535");
}

TEST_F(QmvseccorTest, SaysWhatIsWrong) {
    writeFits(folder / "antico.fits", {anticoEvents({{}})});
    writeFits(folder / "short.fits", {pulses(1000)});
    // The bad row follows two good ones, so the message must name row 3.
    writeFits(folder / "pixel.fits",
              {pulses().row({36, 0, 0, 1, 0, std::vector<double>(1024, 0)})});
    const auto withPha = [](std::optional<long long> nullPha) {
        return FitsTable("EVENTS", {{"GROUPS", "1J"}, {"PHA", "1J", "", nullPha}})
            .key("INSTRUME", "qmv")
            .key("DETNAM", "Pixel")
            .row({1, 1});
    };
    writeFits(folder / "nonull.fits", {withPha({})});
    writeFits(folder / "norange.fits", {withPha(-1)});
    const std::vector<double> good(32);
    FitsTable unsorted("EVENTS", {{"TIME", "1D"},
                                  {"PIXEL", "1I"},
                                  {"PHA", "1J", "", -1},
                                  {"ITYPE", "1I"},
                                  {"GROUPS", "1J"},
                                  {"PROC_STATUS", "32X"}});
    // The second event comes 0.1 s before the first.
    unsorted.row({1500.1, 0, 9000, 1, 1, good}).row({1500, 0, 9000, 2, 1, good});
    unsorted.key("INSTRUME", "QMV").key("DETNAM", "PIXEL").key("DATE-OBS", "2016-03-01");
    writeFits(folder / "unsorted.fits", {withRange(unsorted)});
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"phaout=pha"}, "phaout parameter cannot be PHA"},
        {{"phaout=TIME"},
         "the column TIME is already there, but isn't one that this program makes"},
        {{"infile=antico.fits"}, "input file must have DETNAM=PIXEL"},
        {{"infile=raw.fits"}, "GROUPS column not found; run qmvsecid"},
        {{"infile=nonull.fits"}, "PHA column needs to have TNULL defined"},
        {{"infile=unsorted.fits"}, "Event file is not sorted by TIME"},
        {{"infile=norange.fits"}, "PHA column needs to have TLMIN/TLMAX defined"},
        {{"pulsefile=short.fits"}, "column PULSE has 1000 time bins, not 1024"},
        {{"pulsefile=pixel.fits"}, "pixel.fits, row 3: invalid pixel number: 36"},
        {{"pulsefile=events.fits"}, "SECPULSE"},
        {{"outfile=!pulses.fits"}, "pulses.fits is named by the parameters"},
        {{"phaout="}, "the output column has no name"},
    };
    for (const auto& [changes, message] : cases) expectError(changes, message);
    // SetUp doesn't make this file, so it could only stem from one of the failed runs.
    EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
}
