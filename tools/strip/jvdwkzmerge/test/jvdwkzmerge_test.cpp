/*
 * Merges pairs of small FITS files with the jvdwkzmerge tool and checks the joined rows, times and
 * exposures, as well as the messages for pairs that don't fit. A test writes its inputs into the
 * folder, runs the tool, often with other file names, and reads out.fits back. The numbers are
 * chosen so that rows and intervals of one file can be told from those of the other. As a run
 * replaces out.fits, results have to be read before the next one.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testdata/occurrences.h"
#include "testing/tooltest.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

using Numbers = std::vector<double>;

// Shared by the check that the message is absent and the one that it is there. If the tool's
// wording changes, the second fails, while the first alone would go on passing.
constexpr const char* notSorted = "Input files overlap or are out of TIME order";

// Without other parameters a run appends second.fits to first.fits. The "!" lets CFITSIO overwrite
// the out.fits of an earlier run.
class JvdwkzmergeTest : public ToolTest {
protected:
    JvdwkzmergeTest()
        : ToolTest("jvdwkzmerge",
                   {"infile1=first.fits", "infile2=second.fits", "outfile=!out.fits"}) {}
    Numbers output(const std::string& column) {
        return readColumn(folder / "out.fits", "EVENTS", column);
    }
};

// Derives the signals from the number, so that a value read back tells its row: occurrence 5 has
// readouts 5 and 6 with energies 50 and 20, occurrence 6 has readouts 6 and 7 with 60 and 20.
EventValues occurrence(int number, EventValues others = {}) {
    others.insert({"OCCURRENCE_ID", number});
    return withSignals({{number, 10.0 * number}, {number + 1, 20}}, others);
}

}  // namespace

TEST_F(JvdwkzmergeTest, AppendsTheSecondFile) {
    const struct {
        const char* family;
        FitsTable (*table)(const std::vector<EventValues>&);
        const char *unit, *column;
        int bits;
    } cases[] = {{"JVD", imagerOccurrences, "jvd1", "FLAG_TRIG", 8},
                 {"WKZ", comptonOccurrences, "wkz1", "FLAG_HITPAT_CC", 3}};
    // The second file spells its unit in lower case, while the tool has to see the same one in
    // both.
    for (const auto& [family, table, unit, column, bits] : cases) {
        SCOPED_TRACE(family);
        writeFits(folder / "first.fits",
                  {table({occurrence(5, {{column, bitCell(bits, {1})}}), occurrence(6)})});
        writeFits(folder / "second.fits",
                  {table({occurrence(3, {{column, bitCell(bits, {3})}}), occurrence(4)})
                       .key("INSTRUME", unit)
                       .key("TSTART", 2000.0)
                       .key("TSTOP", 3000.0)});
        const ProgramResult result = run();
        ASSERT_EQ(result.status, 0) << result.err;
        EXPECT_THAT(result.out, Not(HasSubstr(notSorted)));
        EXPECT_THAT(output("OCCURRENCE_ID"), ElementsAre(5, 6, 3, 4));
        // Two list entries per occurrence, in the order of the rows. A list that was cut off, or
        // taken from the wrong row, would change the sequence.
        EXPECT_THAT(output("READOUT_ID_RMAP"), ElementsAre(5, 6, 6, 7, 3, 4, 4, 5));
        EXPECT_THAT(output("EPI"), ElementsAre(50, 20, 60, 20, 30, 20, 40, 20));
        const Numbers flags = output(column), appended = bitCell(bits, {3});
        // Bits are read back as one flat list, so the third row, the first one appended, has
        // elements 16 to 23 for a width of 8 and 6 to 8 for a width of 3. The output's first row
        // has another bit set and can't be mistaken for it.
        EXPECT_EQ(Numbers(flags.begin() + 2 * bits, flags.begin() + 3 * bits), appended);
        // The other way round the output ends at 3000, after the start of the file that is added.
        EXPECT_THAT(run({"infile1=second.fits", "infile2=first.fits"}).out, HasSubstr(notSorted));
    }
}

// Clocks 1, 2 and 3 are in the first file, 2, 3 and 4 in the second, so two occurrences are in
// both.
TEST_F(JvdwkzmergeTest, CountsOccurrencesThatAreInBothFiles) {
    const auto write = [this](const char* name, int first) {
        std::vector<EventValues> rows;
        // Splits a clock into the pair (clock / 3, clock % 3): 1 to 4 become (0, 1), (0, 2), (1,
        // 0) and (1, 1). Compared by L32TI alone or by LOCAL_TIME alone, all three rows of the
        // second file would seem to be repeated; the pair as a whole gives two.
        for (int clock = first; clock < first + 3; ++clock)
            rows.push_back(occurrence(clock, {{"L32TI", clock / 3}, {"LOCAL_TIME", clock % 3}}));
        writeFits(folder / name, {imagerOccurrences(rows)});
    };
    write("first.fits", 1);
    write("second.fits", 2);
    EXPECT_THAT(
        run({"chatter=1"}).err,
        HasSubstr("2 occurrences are in both files, and count twice: cut one file by TIME"));
    // The warning takes nothing away: 2 and 3 are there twice.
    EXPECT_THAT(output("OCCURRENCE_ID"), ElementsAre(1, 2, 3, 2, 3, 4));
    // The filter leaves just occurrence 4 of the second file, whose pair the first one doesn't
    // have, so nothing is reported.
    EXPECT_EQ(run({"infile2=second.fits[EVENTS][OCCURRENCE_ID>3]"}).err, "");
}

TEST_F(JvdwkzmergeTest, RefusesListsThatAreCutShort) {
    for (const char* name : {"first.fits", "second.fits"})
        writeFits(folder / name, {imagerOccurrences({occurrence(5)})});
    // Makes one list of the first file claim 100 elements, more than are stored. This has to
    // follow the writing of the files, which would undo it.
    stretchList(folder / "first.fits", "EVENTS", "EPI", 1, 100);
    expectError({}, "first.fits is damaged: lists of its EVENTS reach beyond their end");
}

// Joins files whose good times are listed in different units, missing or empty, and expects the
// same span of 1000 to 3000 in each case.
TEST_F(JvdwkzmergeTest, TellsTheTimesOfBothFiles) {
    const auto write = [this](const char* name, double start, double stop, const char* from,
                              const char* to, const std::vector<FitsTable>& others) {
        // The keywords go to copies of the tables, so late and early stay as they are defined
        // below.
        std::vector<FitsTable> tables = {imagerOccurrences({occurrence(5)})};
        tables.insert(tables.end(), others.begin(), others.end());
        for (FitsTable& table : tables)
            table.key("TSTART", start).key("TSTOP", stop).key("DATE-OBS", from).key("DATE-END", to);
        writeFits(folder / name, tables);
    };
    const FitsTable late =
        FitsTable("GTI", {{"START", "1D"}, {"STOP", "1D"}}).row({2000, 2500}).row({2700, 3000});
    // In seconds these are 1100 to 1200 and 1300 to 2100. The second interval overlaps the one of
    // the other file that starts at 2000, and both join to 1300 to 2500.
    const FitsTable early = FitsTable("STDGTI", {{"START", "1D", "ms"}, {"STOP", "1D", "ms"}})
                                .row({1.1e6, 1.2e6})
                                .row({1.3e6, 2.1e6});
    write("first.fits", 2000, 3000, "2016-03-02", "2016-03-03", {late});
    write("second.fits", 1000, 2100, "2016-03-01", "2016-03-02", {early});
    // Without a table the span of 1000 to 2100 counts as good.
    write("whole.fits", 1000, 2100, "2016-03-01", "2016-03-02", {});
    // An empty table, by contrast, says that no time was good. The file adds no interval, but its
    // span still counts.
    write("never.fits", 1000, 2100, "2016-03-01", "2016-03-02",
          {FitsTable("GTI", {{"START", "1D"}, {"STOP", "1D"}})});
    // Here the table of good times is given no span or dates of its own.
    writeFits(
        folder / "bare.fits",
        {imagerOccurrences({occurrence(5)}).key("TSTART", 1000.0).key("DATE-OBS", "2016-03-01"),
         FitsTable("GTI", {{"START", "1D"}, {"STOP", "1D"}}).row({1100, 1200})});
    const struct {
        const char *first, *second, *table;
        Numbers starts, stops;
    } cases[] = {
        {"first.fits", "second.fits", "GTI", {1100, 1300, 2700}, {1200, 2500, 3000}},
        {"second.fits", "first.fits", "STDGTI", {1.1e6, 1.3e6, 2.7e6}, {1.2e6, 2.5e6, 3e6}},
        {"first.fits", "whole.fits", "GTI", {1000, 2700}, {2500, 3000}},
        {"first.fits", "never.fits", "GTI", {2000, 2700}, {2500, 3000}},
        {"first.fits", "bare.fits", "GTI", {1100, 2000, 2700}, {1200, 2500, 3000}},
    };
    // The output keeps the table name and unit of its first file: with second.fits first, the
    // joined times stand in STDGTI in milliseconds, such as 1.3e6 to 2.5e6.
    for (const auto& [first, second, table, starts, stops] : cases) {
        SCOPED_TRACE(first + std::string(" and ") + second);
        ASSERT_EQ(run({std::string("infile1=") + first, std::string("infile2=") + second}).status,
                  0);
        const std::string out = folder / "out.fits";
        EXPECT_EQ(readColumn(out, table, "START"), starts);
        EXPECT_EQ(readColumn(out, table, "STOP"), stops);
        // Both headers must tell the joined span. The start and its date come from the file that
        // begins first, the stop and its date from the one that ends last, whichever of them is
        // infile1.
        for (const std::string extension : {"EVENTS", table}) {
            EXPECT_EQ(std::stod(*readKey(out, extension, "TSTART")), 1000);
            EXPECT_EQ(std::stod(*readKey(out, extension, "TSTOP")), 3000);
            EXPECT_EQ(readKey(out, extension, "DATE-OBS"), "2016-03-01");
            EXPECT_EQ(readKey(out, extension, "DATE-END"), "2016-03-03");
        }
    }
}

// Before qortime has run, START and STOP hold no times. The rows of both tables are then kept as
// they are, and the exposures come from the headers instead of the intervals.
TEST_F(JvdwkzmergeTest, KeepsGoodTimesThatAreStillCounters) {
    const FitsTable raw("GTI", {{"START", "1D"}, {"STOP", "1D"}, {"L32TI", "1K"}});
    const auto write = [&](const char* name, double start, double live, const FitsTable& good) {
        writeFits(folder / name, {FitsTable().key("EXPOSURE", live),
                                  imagerOccurrences({occurrence(5)})
                                      .key("TSTART", start)
                                      .key("TSTOP", start + 1000)
                                      .key("TELAPSE", 1000)
                                      .key("ONTIME", 1000)
                                      .key("DEADC", live / 1000),
                                  good});
    };
    // A file may mark the lack of times by nulls or, where a further column holds counters, by 0
    // and 0. One of each is joined here, and neither may be taken for an interval.
    write("first.fits", 1000, 950, FitsTable(raw).row({null, null, 7}));
    write("second.fits", 3000, 800, FitsTable(raw).row({0, 0, 8}));
    ASSERT_EQ(run().status, 0);
    EXPECT_THAT(readColumn(folder / "out.fits", "GTI", "L32TI"), ElementsAre(7, 8));
    // The live parts add up: 950 + 800 = 1750.
    EXPECT_EQ(std::stod(*readKey(folder / "out.fits", "", "EXPOSURE")), 1750);
    // The good times last 1000 + 1000 = 2000, and 1750 / 2000 = 0.875 of that is live. The span
    // from 1000 to 4000 includes the gap between the files, hence 3000.
    for (const auto& [name, value] :
         {std::pair("ONTIME", 2000.), {"DEADC", 0.875}, {"TELAPSE", 3000}})
        EXPECT_EQ(std::stod(*readKey(folder / "out.fits", "EVENTS", name)), value) << name;

    // The same columns in another order. Rows are copied without a look at their names, so this
    // must be refused, or a counter would land in START.
    write("second.fits", 3000, 800,
          FitsTable("GTI", {{"L32TI", "1K"}, {"START", "1D"}, {"STOP", "1D"}}).row({8, 0, 0}));
    expectError({}, "second.fits have other columns");
    // Now the second file has a real interval and the first still has counters. One table can't
    // hold both kinds.
    write("second.fits", 3000, 800, FitsTable(raw).row({1000, 2000, 8}));
    expectError({}, "qortime converts the other's");
}

// The shares of live time are weighted by the files' own good times and then applied to the length
// of the joined ones, so that time both files cover isn't counted twice.
TEST_F(JvdwkzmergeTest, ExposuresAreThoseOfTheJoinedGoodTimes) {
    const auto write = [this](const char* name, double start, double stop, double share,
                              int occurrences) {
        const double length = stop - start;
        std::vector<EventValues> rows;
        for (int row = 0; row < occurrences; ++row) rows.push_back(occurrence(row));
        FitsTable events = imagerOccurrences(rows), good("GTI", {{"START", "1D"}, {"STOP", "1D"}}),
                  primary;
        for (FitsTable* table : {&events, &good})
            table->key("TSTART", start).key("TSTOP", stop).key("TELAPSE", length);
        events.key("ONTIME", length).key("LIVETIME", share * length).key("DEADC", share);
        primary.key("EXPOSURE", share * length);
        writeFits(folder / name, {primary, events, good.row({start, stop})});
    };
    write("first.fits", 1000, 2000, 0.95, 1);
    write("second.fits", 2000, 3000, 0.8, 1);
    // Overlaps first.fits by 500. Together they are good from 1000 to 2500, which is 1500, and
    // (950 + 800) / 2000 = 0.875 of that is live: 1312.5, or 1750 * 0.75.
    write("half.fits", 1500, 2500, 0.8, 1);
    // Has no occurrences, but its 1000 seconds of good time count like those of second.fits.
    write("empty.fits", 2000, 3000, 0.8, 0);
    // A span of 0 to 0 stands for no span at all. Taken as a time, it would move the joined start
    // to 0.
    write("nothing.fits", 0, 0, 1, 0);
    const struct {
        const char *first, *second;
        double onTime, live;
    } cases[] = {
        {"first.fits", "second.fits", 2000, 1750}, {"first.fits", "half.fits", 1500, 1750 * 0.75},
        {"first.fits", "first.fits", 1000, 950},   {"first.fits", "empty.fits", 2000, 1750},
        {"empty.fits", "first.fits", 2000, 1750},  {"first.fits", "nothing.fits", 1000, 950},
        {"nothing.fits", "first.fits", 1000, 950}};
    // The pairs with empty.fits and nothing.fits run in both orders, as the tool takes another
    // path when the first file has no occurrences.
    for (const auto& [first, second, onTime, live] : cases) {
        SCOPED_TRACE(first + std::string(" and ") + second);
        ASSERT_EQ(run({std::string("infile1=") + first, std::string("infile2=") + second}).status,
                  0);
        const auto key = [this](const char* extension, const char* name) {
            // A missing keyword gives NaN, which equals nothing, so the comparison fails instead
            // of an empty optional being read.
            return std::stod(readKey(folder / "out.fits", extension, name).value_or("nan"));
        };
        EXPECT_EQ(key("EVENTS", "ONTIME"), onTime);
        EXPECT_DOUBLE_EQ(key("EVENTS", "LIVETIME"), live);
        EXPECT_DOUBLE_EQ(key("EVENTS", "DEADC"), live / onTime);
        EXPECT_DOUBLE_EQ(key("", "EXPOSURE"), live);
        EXPECT_EQ(key("GTI", "TELAPSE"), onTime);
        // One interval must be left, as files that touch or overlap merge: 1000 to 3000 for
        // first.fits and second.fits, 1000 to 2500 with half.fits.
        EXPECT_EQ(readColumn(folder / "out.fits", "GTI", "STOP"), Numbers{1000 + onTime});
    }
}

TEST_F(JvdwkzmergeTest, TimesMayCountFromAnotherDate) {
    const auto write = [this](const char* name, int date, double start, int dated) {
        std::vector<FitsTable> tables{
            imagerOccurrences({occurrence(5, {{"TIME", start + 1}, {"S_TIME", start + 2}})}),
            FitsTable("GTI", {{"START", "1D"}, {"STOP", "1D"}}).row({start, start + 10})};
        tables[0].key("TSTART", start).key("TSTOP", start + 10);
        // Just one table gets the date: 0 is that of the occurrences, 1 that of the good times.
        tables[dated].key("MJDREFI", date);
        writeFits(folder / name, tables);
    };
    // In the second round only the good times of second.fits tell the date, and the tool has to
    // use it for the occurrences as well.
    for (const int dated : {0, 1}) {
        write("first.fits", 56658, 86400 + 100, 0);
        write("second.fits", 56659, 200, dated);
        ASSERT_EQ(run().status, 0);
        // The second file counts from one day later, so 86400 is added to its times: 201 becomes
        // 86601. Those of the first file stay.
        EXPECT_THAT(output("TIME"), ElementsAre(86501, 86601));
        EXPECT_THAT(output("S_TIME"), ElementsAre(86502, 86602));
        EXPECT_THAT(readColumn(folder / "out.fits", "GTI", "START"), ElementsAre(86500, 86600));
        // The end of the second file is shifted, too: 210 + 86400 = 86610.
        EXPECT_EQ(std::stod(*readKey(folder / "out.fits", "EVENTS", "TSTOP")), 86610);
    }
}

// The output has no table of good times at first, so the second file's is copied into it and then
// rewritten with the joined intervals.
TEST_F(JvdwkzmergeTest, GoodTimesThatOnlyTheSecondFileListsAreKept) {
    const auto withTimes = [](FitsTable table, int date, double start, double onTime, double live) {
        return table.key("MJDREFI", date)
            .key("TSTART", start)
            .key("TSTOP", start + 1000)
            .key("ONTIME", onTime)
            .key("EXPOSURE", live);
    };
    const auto writeSecond = [&](int date) {
        const FitsTable good =
            FitsTable("GTI", {{"START", "1D"}, {"STOP", "1D"}}).row({2500, 3000});
        writeFits(folder / "second.fits",
                  {withTimes(imagerOccurrences({occurrence(6)}), date, 2000, 500, 400),
                   withTimes(good, date, 2000, 500, 400)});
    };
    writeFits(folder / "first.fits",
              {withTimes(imagerOccurrences({occurrence(5)}), 56657, 1000, 1000, 950)});
    writeSecond(56657);
    ASSERT_EQ(run().status, 0);
    const std::string out = folder / "out.fits";
    // The first file lists nothing, so its span of 1000 to 2000 counts as good. It stays apart
    // from 2500 to 3000, which only the second file lists.
    EXPECT_THAT(readColumn(out, "GTI", "START"), ElementsAre(1000, 2500));
    for (const char* extension : {"EVENTS", "GTI"}) {
        EXPECT_EQ(std::stod(*readKey(out, extension, "TSTART")), 1000);
        // 1000 + 500 of good time, with 950 + 400 = 1350 of it live. The header of the copied
        // table must tell this as well, not the second file's 500 and 400.
        EXPECT_EQ(std::stod(*readKey(out, extension, "ONTIME")), 1500);
        EXPECT_DOUBLE_EQ(std::stod(*readKey(out, extension, "EXPOSURE")), 1350);
    }

    // Occurrences could be shifted to the other date, but a copied table keeps the date it counts
    // from, so this pair is refused.
    writeSecond(56658);
    expectError({}, "second.fits and the other input count from different dates");
}

// Neither file has a table, so each span counts as good. A single header span would hide the gap
// from 2000 to 3000, so a table has to be added. Joined times without a gap would need none.
TEST_F(JvdwkzmergeTest, ListsGoodTimesWhereFilesWithoutThemLeaveAGap) {
    for (const auto& [name, start] : {std::pair("first.fits", 1000.), {"second.fits", 3000.}})
        writeFits(
            folder / name,
            {imagerOccurrences({occurrence(5)}).key("TSTART", start).key("TSTOP", start + 1000)});
    ASSERT_EQ(run().status, 0);
    EXPECT_THAT(readColumn(folder / "out.fits", "GTI", "START"), ElementsAre(1000, 3000));
    EXPECT_THAT(readColumn(folder / "out.fits", "GTI", "STOP"), ElementsAre(2000, 4000));
}

TEST_F(JvdwkzmergeTest, KeepsHeightsWithoutNoiseThatBothFilesHave) {
    writeFits(folder / "first.fits", {imagerOccurrences({occurrence(5)})});
    writeFits(folder / "second.fits", {imagerOccurrences({occurrence(6)})});
    // The CFITSIO filter keeps the existing columns and adds PHA_NSUB as a copy of OCCURRENCE_ID,
    // so that the values tell their rows.
    const std::string column = "[EVENTS][col *; PHA_NSUB(1I)=OCCURRENCE_ID]",
                      first = "infile1=first.fits" + column;
    ASSERT_EQ(run({first, "infile2=second.fits" + column}).status, 0);
    EXPECT_THAT(output("PHA_NSUB"), ElementsAre(5, 6));
    // Now only the first file has the column. It can't be carried over, but that is no reason to
    // fail.
    EXPECT_EQ(run({first}).status, 0);
}

TEST_F(JvdwkzmergeTest, CopiesTheOtherFileWhenOneIsEmpty) {
    // The empty file is from the other instrument, which matters only for files that have
    // occurrences to join.
    const FitsTable full = imagerOccurrences({occurrence(5)}),
                    empty = comptonOccurrences({}).key("TSTOP", 9000.0);
    writeFits(folder / "first.fits", {empty});
    writeFits(folder / "second.fits", {full});
    ASSERT_EQ(run().status, 0);
    EXPECT_THAT(output("OCCURRENCE_ID"), ElementsAre(5));
    // The header is the second file's, as the output is a copy of that one.
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "INSTRUME"), "JVD1");

    writeFits(folder / "first.fits", {imagerOccurrences({})});
    ASSERT_EQ(run({"infile1=second.fits", "infile2=first.fits"}).status, 0);
    EXPECT_THAT(output("OCCURRENCE_ID"), ElementsAre(5));
}

// Starts from a pair that fits and changes one thing per case, so that a message can be traced to
// its cause.
TEST_F(JvdwkzmergeTest, SaysWhyFilesDoNotFit) {
    writeFits(folder / "first.fits", {imagerOccurrences({occurrence(5)}).key("TIMESYS", "TT")});
    writeFits(folder / "second.fits", {imagerOccurrences({occurrence(6)})});
    const auto variant = [this](const char* name, const char* key, const auto& value) {
        writeFits(folder / name, {imagerOccurrences({{}}).key(key, value)});
    };
    variant("unit.fits", "INSTRUME", "JVD2");
    variant("utc.fits", "TIMESYS", "UTC");
    variant("detector.fits", "DETNAM", "QK1");
    variant("other.fits", "INSTRUME", "QMV");
    // With other.fits as both inputs the instruments match, so the run gets as far as setting up
    // the rows, which rejects the name. UTC against TT fails because leap seconds would be needed
    // to convert between them.
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile2=unit.fits"}, "INSTRUME keyword values do not match."},
        {{"infile2=detector.fits"}, "DETNAM keyword values do not match."},
        {{"infile2=utc.fits"}, "utc.fits and the other input count from different dates"},
        {{"infile1=other.fits", "infile2=other.fits"}, "invalid inst value: QMV"},
        {{"outfile=!second.fits"}, "second.fits is named by the parameters"},
        {{"infile2=missing.fits"}, "missing.fits"},
    };
    for (const auto& [changes, message] : cases) {
        expectError(changes, message);
        // The output may have been begun before the error is found, but a failed run must not
        // leave it behind.
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
    }
    // One case named this input as the output with "!", which would permit overwriting it. Its row
    // has to be there still.
    EXPECT_THAT(readColumn(folder / "second.fits", "EVENTS", "OCCURRENCE_ID"), ElementsAre(6));
}
