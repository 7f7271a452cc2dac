/*
 * Runs the program on event tables and checks which events it copies and which pixels it lists; a
 * few tests call its functions directly. eventTable numbers the events in their ORDER column, and
 * written() reads these numbers back from out.fits. A later run replaces that file, so a test has
 * to call pixels() after the written() that it belongs to and before the next.
 */
#include <gmock/gmock.h>

#include <algorithm>
#include <fstream>

#include "libqorfits_1.0/openfile.h"
#include "parameters.h"
#include "phase.h"
#include "phasereport.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::SizeIs;

namespace {

// Positions count from 1, as the TLMIN keys of eventTable say, so that 8 is the last pixel of a
// chip. The time is a Cell because some tests leave it null.
struct Event {
    Cell time;
    int chip, x, y;
    int channel = 50, grade = 0;
};

const std::vector<std::string> columnKeywords{"TCRPX", "TCRVL", "TCDLT", "TCTYP",
                                              "TCUNI", "TNULL", "TLMIN", "TLMAX"};

/// Chips 0 and 1 of 8 x 8 pixels, from 0 to 100 s. The list tells events apart.
FitsTable eventTable(const std::vector<Event>& events, const std::string& leftOut = "") {
    // The channel stands between two zeros, so that reading another element than PHAS[1] would
    // change the mean channel. ORDER is an array of variable length, which FITS stores behind the
    // rows, so its values only survive when that part is copied too.
    FitsTable table("EVENTS", {{"TIME", "1D"},
                               {"CCD_ID", "1B"},
                               {"ACTX", "1I"},
                               {"ACTY", "1I"},
                               {"PHAS", "3I"},
                               {"GRADE", "1I"},
                               {"ORDER", "1PJ(2)"}});
    table.key("TSTART", 0.0).key("TSTOP", 100.0).key("OBJECT", "Mrk 421");
    table.key("TLMIN2", 0).key("TLMAX2", 1).key("TLMIN5", 0).key("TLMAX5", 99);
    for (const std::string& prefix : columnKeywords)
        for (const std::string column : {"3", "4"}) {
            const std::string key = prefix + column;
            if (key == leftOut) continue;
            if (prefix == "TCTYP" || prefix == "TCUNI")
                table.key(key, "mm");
            else
                table.key(key, prefix == "TLMAX" ? 8 : prefix == "TNULL" ? -1 : 1);
        }
    double order = 0;
    for (const Event& event : events) {
        ++order;
        table.row({event.time, event.chip, event.x, event.y,
                   std::vector<double>{0, double(event.channel), 0}, event.grade,
                   std::vector<double>{order, order}});
    }
    return table;
}

struct Flenzor : ToolTest {
    // With these settings three events in a pixel make it flicker and a single one doesn't.
    // clobber=yes lets a test run the program again over its own output.
    Flenzor()
        : ToolTest("flenzor", {"infile=events.fits", "outfile=out.fits", "chancol=PHAS[1]",
                               "cellsize=0", "bthresh=2", "clobber=yes"}) {}

    /// The numbers of the events that a run writes, from 1 on.
    std::vector<double> written(const std::vector<std::string>& changes) const {
        const ProgramResult result = run(changes);
        EXPECT_EQ(result.status, 0) << result.err;
        const std::vector<double> twice = readColumn(folder / "out.fits", "EVENTS", "ORDER");
        std::vector<double> numbers;
        // Each row holds its number twice, so every second value is enough.
        for (std::size_t i = 0; i < twice.size(); i += 2) numbers.push_back(twice[i]);
        return numbers;
    }
    std::vector<double> pixels(const std::string& column) const {
        return readColumn(folder / "out.fits", "PIXELS", column);
    }
};

TEST_F(Flenzor, SeparatesFlickeringPixels) {
    writeFits(folder / "events.fits", {eventTable({{1, 1, 3, 4, 10},
                                                   {2, 0, 3, 4},
                                                   {3, 1, 3, 4, 20},
                                                   {4, 1, 3, 4, 50, 7},  // another grade
                                                   {null, 1, 3, 4},
                                                   {5, 1, 3, 4, 31},
                                                   {6, 1, 9, 4},  // outside the chip
                                                   {101, 1, 3, 4}})});
    // Events 1, 3 and 6 are left for pixel (3, 4) of chip 1: event 2 is on the other chip, 4 has a
    // grade outside 0-3, 5 has no time, 7 lies outside the chip and 8 after TSTOP.
    EXPECT_THAT(written({"cleanimg=no", "grade=0-3"}), ElementsAre(1, 3, 6));
    EXPECT_THAT(pixels("CCD_ID"), ElementsAre(1));
    EXPECT_THAT(pixels("ACTX"), ElementsAre(3));
    EXPECT_THAT(pixels("ACTY"), ElementsAre(4));
    EXPECT_THAT(pixels("COUNTS"), ElementsAre(3));
    // (10 + 20 + 31) / 3 is 20.33, which is cut to 20.
    EXPECT_THAT(pixels("PHAS"), ElementsAre(20));
    EXPECT_EQ(readKey(folder / "out.fits", "PIXELS", "OBJECT"), "Mrk 421");
    // Column 5 of EVENTS is PHAS with a TLMAX of 99. The 8 shows that the keys of a coordinate
    // follow it to its new column number.
    EXPECT_EQ(readKey(folder / "out.fits", "PIXELS", "TLMAX5"), "8");
    EXPECT_THAT(written({"cleanimg=yes", "grade=0-3"}), ElementsAre(2, 4));
}

TEST_F(Flenzor, ReadsEachPhaseWhereItsEventsAre) {
    std::vector<Event> events;
    for (const Cell& time : std::vector<Cell>{1, 30, 60, null, 50, 40, 90, 99, 200})
        events.push_back({time, 0, 2, 2});
    writeFits(folder / "events.fits", {eventTable(events)});
    const qorfits::OpenFile file(folder / "events.fits");
    qorfits::move(file, "EVENTS");
    flenzor::ColumnInfo columns;
    columns.time = "TIME";
    std::vector<flenzor::Phase> phases{{0, 0, 50}, {1, 50, 80}, {2, 80, 85}, {3, 85, 100}};
    findRows(file, columns, phases);
    std::vector<std::pair<int, int>> rows;
    for (const flenzor::Phase& phase : phases) rows.emplace_back(phase.rows.first, phase.rows.last);
    // A range goes from the first to the last row of a phase and may hold events of others: rows 1
    // and 6 bound the first phase, but row 3, at 60 s, lies between them. A phase without events
    // gets the empty range from 1 to 0.
    EXPECT_THAT(rows,
                ElementsAre(std::pair(1, 6), std::pair(3, 5), std::pair(1, 0), std::pair(7, 8)));
}

/// The events at 50 s count in both phases. One makes its pixel flicker in each, the other only in
/// the second.
TEST_F(Flenzor, CopiesAnEventBetweenTwoPhasesOnce) {
    writeFits(folder / "events.fits", {eventTable({{48, 0, 2, 2},
                                                   {49, 0, 2, 2},
                                                   {50, 0, 2, 2},
                                                   {51, 0, 2, 2},
                                                   {52, 0, 2, 2},
                                                   {50, 0, 7, 7},
                                                   {60, 0, 7, 7},
                                                   {70, 0, 7, 7}})});
    EXPECT_THAT(written({"n_division=2", "cleanimg=no"}), ElementsAre(1, 2, 3, 4, 5, 6, 7, 8));
    // Pixel (2, 2) has 48, 49 and 50 s in the first phase and 50, 51 and 52 s in the second. Pixel
    // (7, 7) has only the event at 50 s in the first, too few to flicker.
    EXPECT_THAT(pixels("START"), ElementsAre(0, 50, 50));
    EXPECT_THAT(pixels("STOP"), ElementsAre(50, 100, 100));
    EXPECT_THAT(pixels("COUNTS"), ElementsAre(3, 3, 3));
    // Event 6 is normal in the first phase, which is enough to keep it, although it flickers in
    // the second and so appears in both outputs.
    EXPECT_THAT(written({"n_division=2", "cleanimg=yes"}), ElementsAre(6));
}

TEST_F(Flenzor, KeepsEventsBeforeAPixelFlickers) {
    writeFits(folder / "events.fits", {eventTable({{10, 0, 2, 2, 1},
                                                   {40, 0, 2, 2, 1},
                                                   {70, 0, 2, 2, 1},
                                                   {97.2, 0, 2, 2, 30},
                                                   {97.1, 0, 2, 2, 30},
                                                   {97, 0, 2, 2, 30},
                                                   {97.3, 0, 2, 2, 30}})});
    // The rows from 97 s on are out of order, yet the interval starts at the earliest of them.
    // Only its four events count for the pixel; with the three before it, the mean channel would
    // be 17 instead of 30.
    EXPECT_THAT(written({"duration=yes", "cleanimg=yes"}), ElementsAre(1, 2, 3));
    EXPECT_THAT(pixels("START"), ElementsAre(97));
    EXPECT_THAT(pixels("COUNTS"), ElementsAre(4));
    EXPECT_THAT(pixels("PHAS"), ElementsAre(30));
    // The interval reaches from 97 s to TSTOP, 3 of the 100 s.
    EXPECT_THAT(pixels("FRACTION"), ElementsAre(testing::DoubleEq(0.03)));
}

TEST_F(Flenzor, KeepsTheGoodTimes) {
    writeFits(folder / "events.fits",
              {FitsTable("STDGTI", {{"START", "1D"}, {"STOP", "1D"}}).row({0, 30}).row({50, 100}),
               eventTable({{1, 0, 2, 2}})});
    EXPECT_THAT(written({}), ElementsAre(1));
    EXPECT_THAT(readColumn(folder / "out.fits", "STDGTI", "STOP"), ElementsAre(30, 100));
    // A broken HDU may be the good times. Without them, all of the observation would count as good.
    writeFits(folder / "events.fits", {eventTable({{1, 0, 2, 2}})});
    // 2880 bytes are one block of a FITS file, so the x's stand where the header of a further HDU
    // would begin.
    std::ofstream(folder / "events.fits", std::ios::app) << std::string(2880, 'x');
    expectError({"clobber=yes"}, "unable to copy the good times of events.fits");
}

TEST_F(Flenzor, WorksWithoutTheColumnsThatItCanDoWithout) {
    writeFits(folder / "events.fits",
              {eventTable({{1, 0, 2, 2}, {null, 1, 2, 2}, {900, 0, 2, 2}, {1, 0, 5, 5}})});
    // Without a time, the events at null and 900 s count as well, and without a chip, the one of
    // chip 1 falls on the same pixel. That gives (2, 2) three events, and only the one at (5, 5)
    // stays.
    EXPECT_THAT(written({"timecol=none", "chipcol=none", "chancol=none", "gradecol=none"}),
                ElementsAre(4));
    EXPECT_THAT(columnNames(folder / "out.fits", "PIXELS"),
                ElementsAre("START", "STOP", "ACTX", "ACTY", "COUNTS"));
}

TEST_F(Flenzor, SearchesAWindowSmallerThanTheUsualNeighbourhood) {
    std::vector<Event> events(40, {1, 0, 2, 2});
    events.push_back({1, 0, 3, 3});
    writeFits(folder / "events.fits", {eventTable(events)});
    // Both neighbourhoods are larger than the window of 2 by 2 pixels, so neighbourMean repeats
    // the pixels at its edge. With cellsize=5 the bright pixel fills 9 of 25 places and the single
    // event 4, which gives a mean of (9 * 40 + 4 - 40) / 24 = 13.5.
    for (const std::string cellSize : {"cellsize=5", "cellsize=7"})
        EXPECT_THAT(written({cellSize, "xmin=2", "xmax=3", "ymin=2", "ymax=3"}), ElementsAre(41));
}

TEST_F(Flenzor, CopiesTablesWithHardlyAnEvent) {
    writeFits(folder / "events.fits", {eventTable({})});
    EXPECT_THAT(written({"n_division=4"}), testing::IsEmpty());
    writeFits(folder / "events.fits", {eventTable({{1, 0, 2, 2}})});
    EXPECT_THAT(written({"n_division=4"}), ElementsAre(1));
}

TEST(PhaseReport, BreaksBetweenColumns) {
    const auto lines = flenzor::describeResults({{1, 2, 3}, {}, {}, {}, {}, {}, {}}, "CCD_ID", 0);
    EXPECT_THAT(flenzor::brokenForHistory(lines[0]),
                ElementsAre(testing::EndsWith("  CCD_ID 0   CCD_ID 1   CCD_ID 2 "),
                            "  CCD_ID 3   CCD_ID 4   CCD_ID 5   CCD_ID 6      Total "));
}

TEST_F(Flenzor, RefusesWhatItCannotSearch) {
    writeFits(folder / "events.fits", {eventTable({{1, 0, 2, 2}})});
    writeFits(folder / "bare.fits", {eventTable({{1, 0, 2, 2}}, "TNULL4")});
    // Stands for an earlier output. As the defaults allow the program to replace it, a refusal has
    // to come before that, which the end of the test checks.
    writeText(folder / "out.fits", "old");
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile=none.fits"}, "failed to open ZRP EVENT file"},
        {{"infile=bare.fits"}, "TNULL4"},
        {{"clobber=no"}, "Failed to create flickering file. File exists?"},
        {{"outfile=events.fits"}, "Failed to create flickering file."},
        {{"timecol=none", "duration=yes"}, "Time column is required when duration=yes."},
        {{"xcol=none"}, "X-coordinate column must be set"},
        {{"ycol=RAWY"}, "RAWY column not found"},
        {{"chancol=PHAS[3]"}, "Invalid index for PHAS column"},
        {{"chancol=PHAS[-1]"}, "Invalid index for PHAS column"},
        {{"xmin=low"}, "xmin must be a whole number or TLMIN"},
        {{"firstchip=1", "lastchip=1"}, "min >= max"},
        {{"grade=a"}, "Invalid range in grades"},
        {{"n_division=0"}, "n_divsion must be an integer >= 1"},
        {{"cellsize=9"}, "cellsize=9 is too large for a chip of 8 by 8 pixels"},
        {{"cellsize=2"}, "Bad clean parameter input value(s)"},
        {{"cellsize=-3"}, "Bad clean parameter input value(s)"},
        {{"bthresh=0"}, "Bad clean parameter input value(s)"},
        {{"xcol=ORDER", "xmin=1", "xmax=3"}, "ORDER"},
    };
    for (const auto& [changes, message] : cases) expectError(changes, message);
    EXPECT_EQ(readText(folder / "out.fits"), "old");
    EXPECT_EQ(countRows(folder / "events.fits", "EVENTS"), 1);
}

TEST_F(Flenzor, SaysHowToCountBrightPixels) {
    writeFits(folder / "events.fits", {eventTable(std::vector<Event>(32768, {1, 0, 2, 2}))});
    expectError({}, "n_division");
}

TEST(Grades, AreReadFromLists) {
    const struct {
        const char* text;
        std::vector<std::size_t> grades;
    } cases[] = {{"0-3", {0, 1, 2, 3}}, {"0,5", {0, 5}}, {"-2", {0, 1, 2}},   {"0", {0}},
                 {"24-", {24, 25}},     {"26", {}},      {"2,4-5", {2, 4, 5}}};
    // An open range reaches to the first or last grade: "24-" ends at 25. A 26 is no error but
    // selects nothing. The loop looks at every grade, so that one too many fails as well.
    for (const auto& [text, grades] : cases) {
        const flenzor::GradeSelection found = flenzor::parseGrades(text);
        for (std::size_t grade = 0; grade < found.size(); ++grade)
            EXPECT_EQ(found[grade], std::ranges::count(grades, grade) == 1)
                << text << ": " << grade;
    }
    EXPECT_THAT(flenzor::parseGrades("all"), Each(true));
}

}  // namespace
