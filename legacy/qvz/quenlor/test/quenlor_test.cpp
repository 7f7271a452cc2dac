/*
 * Runs the quenlor program on small FITS files and checks the merged table, its header and the
 * good times, or the message of a refused run. The fixture writes three inputs that fit together
 * and a list that names them. A test then overwrites the inputs it is about and passes only the
 * parameters that differ from the fixture's. The expected numbers follow from the rows written
 * here, so changing a fixture row changes several expectations.
 */
#include <gmock/gmock.h>

#include <fstream>

#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::ElementsAre, testing::HasSubstr;

namespace {

// One row of an input. ModeSpecific has no field, because write derives it from the spillage.
struct Second {
    double time;
    std::vector<double> counts;
    int spillage;
};

// The defaults give files that cover the same time, 100 to 110, with the same step and reference
// date, so a test sets only what it wants to differ.
struct Input {
    std::string mode, descriptor;
    std::vector<Second> rows;
    double start = 100, stop = 110, step = 0.5;
    double timeZero = 0;
    int day = 49353;
    std::vector<std::pair<double, double>> goodTimes = {{100, 110}};
    bool hasSpareTable = false;
};

// Sorts after SB_A and SB_B. Its 64 characters still fit the 68 that one header card can hold, but
// the three modes joined by commas make 74 and don't.
const std::string highest = "SB_C" + std::string(60, 'x');

class Quenlor : public ToolTest {
protected:
    // With clobber=no a second run in the same test needs clobber=yes or another output name.
    Quenlor()
        : ToolTest("quenlor", {"num_file=3", "infile=@list", "outfile=out.fits", "clobber=no"}) {
        // 101.7 shares its second with the row at 101 in a.fits, so the two are added although
        // their times differ.
        write("b.fits", {"SB_B", "D[0~4] & C[14~35]", {{100, {1, 2}, 1}, {101.7, {3, 4}, 2}}});
        write("a.fits", {"SB_A",
                         "D[0~4] & C[0~13]",
                         {{100, {10, 20}, 3}, {101, {30, 40}, 4}, {102, {50, 60}, 5}}});
        // Only the first row counts: b.fits has nothing in second 103, and 99 lies before the
        // common start of 100. The rows are also out of order on purpose of no other test here, so
        // keep 99 last.
        write("c.fits", {highest,
                         "D[0~4] & E[XeC] & C[36~249]",
                         {{100.2, {100, 200}, 6}, {103, {9, 9}, 7}, {99, {9, 9}, 8}}});
        writeText(folder / "list", "b.fits\na.fits\nc.fits");
    }

    void write(const std::string& name, const Input& input) const {
        // Taken from the first row, so an input needs at least one, and its rows must be equally
        // long.
        const std::string count = std::to_string(input.rows[0].counts.size());
        FitsTable table("QVZ_SA", {{"Time", "1D", "s"},
                                   {"XeCnt", count + "B", "Count"},
                                   {"Spillage", "1B"},
                                   {"ModeSpecific", "1B"}});
        table.key("TSTART", input.start)
            .key("TSTOP", input.stop)
            .key("TIMEDEL", input.step)
            .key("DATAMODE", input.mode)
            .key("TDDES2", input.descriptor)
            .key("OBJECT", name)
            .key("OBSERVER", std::string(80, 'o'))
            .key("TIMEZERO", input.timeZero)
            .key("TIMEZERI", 5)
            .key("MJDREFI", input.day);
        // Adding 10 keeps the two columns distinguishable, so a mix-up of them would show.
        for (const Second& row : input.rows)
            table.row({row.time, row.counts, row.spillage, row.spillage + 10});
        // Stop is in milliseconds while Start is not, hence the factor of 1000 below. A program
        // that ignored the unit would compare the two wrongly.
        FitsTable times("GTI", {{"Start", "1D"}, {"Stop", "1D", "ms"}});
        times.key("ORIGIN", input.mode).key("TSTART", input.start);
        for (const auto& [start, stop] : input.goodTimes) times.row({start, stop * 1000});
        std::vector<FitsTable> tables{FitsTable().key("PRIMARY", name), table, times};
        // Puts a table before the good times, which makes them HDU 4 instead of 3, so they can't
        // be found by a fixed position.
        if (input.hasSpareTable) tables.insert(tables.begin() + 2, FitsTable("T", {{"X", "1D"}}));
        writeFits(folder / name, tables);
    }

    std::vector<double> column(const std::string& name) const {
        return readColumn(folder / "out.fits", "QVZ_SA", name);
    }
    std::string key(const std::string& name) const {
        return readKey(folder / "out.fits", "QVZ_SA", name).value_or("missing");
    }
};

}  // namespace

/// The second file has the fewest rows in the common window, and gives the times; the inputs' order
/// is that of their data modes.
TEST_F(Quenlor, AddsWhatBelongsToOneSecond) {
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    EXPECT_THAT(result.out, testing::StartsWith("quenlor v2.0\n"));
    EXPECT_THAT(column("Time"), ElementsAre(100, 101.7));
    // Second 100 gives 10 + 1 + 100 and 20 + 2 + 200. Second 101 gives 30 + 3 and 40 + 4, as
    // c.fits has no row there.
    EXPECT_THAT(column("XeCnt"), ElementsAre(111, 222, 33, 44));
    // Each input's own total, in the order of the data modes: 10 + 20, 1 + 2 and 100 + 200, then
    // 70, 7 and 0 for the input without a row.
    EXPECT_THAT(column("Counts"), ElementsAre(30, 3, 300, 70, 7, 0));
    EXPECT_THAT(column("Channel"), ElementsAre(1, 2, 3, 1, 2, 3));
    // The values come from c.fits and then from b.fits, in each case the last by data mode of the
    // inputs with a row in that second.
    EXPECT_THAT(column("Spillage"), ElementsAre(6, 2));
    EXPECT_THAT(column("ModeSpecific"), ElementsAre(16, 12));
    EXPECT_EQ(key("DATAMODE"), "SB_A,SB_B," + highest) << "it takes two cards";
    // The channels run from the start of a.fits to the end of c.fits. The step of 0.5 shared by 2
    // elements gives 0.25.
    EXPECT_EQ(key("TDDES2"), "D[0~4] & E[XeC] & C[0~249] & T[0.0;0.25000000000000;2]");
    EXPECT_EQ(key("OBJECT"), "c.fits");
    EXPECT_EQ(key("MJDREFI"), "49353");
    EXPECT_EQ(key("OBSERVER"), std::string(80, 'o'));
    EXPECT_EQ(key("OBS_ID"), "missing");
    // The primary header is that of the first name in the list, while the good times below come
    // from the first data mode.
    EXPECT_EQ(readKey(folder / "out.fits", "", "PRIMARY"), "b.fits");
    EXPECT_EQ(readKey(folder / "out.fits", "GTI", "ORIGIN"), "SB_A");
}

TEST_F(Quenlor, TellsWhatAllInputsCover) {
    const std::vector<Second> rows = {{103, {1}, 1}, {105, {1}, 1}};
    // Starts last, and a.fits stops first, which makes the common window 103.5 to 108.
    write("b.fits", {"8", "C[0~7]", rows, 103.5, 110});
    Input withGap{"9", "C[14~20]", rows};
    withGap.goodTimes = {{100, 104}, {104.5, 110}};
    withGap.hasSpareTable = true;
    write("c.fits", withGap);
    Input first{"14", "C[8~13]", rows, 100, 108};
    // Intersected with the gap in c.fits and the window, these leave 103.5 to 104, 104.5 to 105
    // and 106 to 108. The last interval lies wholly outside and must vanish.
    first.goodTimes = {{100, 102}, {103, 105}, {106, 109}, {109, 110}};
    write("a.fits", first);
    ASSERT_EQ(run().status, 0);
    // Channel 0 comes from b.fits and 20 from c.fits. Neither the text order nor the number order
    // of the modes 8, 9 and 14 puts these two at the ends.
    EXPECT_EQ(key("TDDES2"), "C[0~20] & T[0.0;0.50000000000000;1]");
    EXPECT_EQ(std::stod(key("TSTART")), 103.5);
    EXPECT_EQ(std::stod(key("TSTOP")), 108);
    EXPECT_EQ(key("TIMEZERI"), "5");
    EXPECT_THAT(readColumn(folder / "out.fits", "GTI", "Start"), ElementsAre(103.5, 104.5, 106));
    EXPECT_THAT(readColumn(folder / "out.fits", "GTI", "Stop"), ElementsAre(104e3, 105e3, 108e3));
    EXPECT_EQ(std::stod(readKey(folder / "out.fits", "GTI", "TSTART").value()), 103.5);
}

TEST_F(Quenlor, NeedsTheChannelsOfTheOuterInputs) {
    // b.fits is in the middle by data mode, so a single channel or none at all does no harm there:
    // 0 comes from a.fits and 249 from c.fits.
    for (const std::string descriptor : {"D[0~4] & C[14]", "D[0~4]"}) {
        write("b.fits", {"SB_B", descriptor, {{100, {1, 2}, 1}}});
        ASSERT_EQ(run({"clobber=yes"}).status, 0) << descriptor;
        EXPECT_THAT(key("TDDES2"), HasSubstr("C[0~249]"));
    }
}

/// Rows as short as these are told apart by TIMEDEL, here in steps that doubles can't hold.
TEST_F(Quenlor, AddsWhatBelongsToOnePartOfASecond) {
    Input input{"SB_A", "C[0~13]", {{100.2, {1}, 1}, {100.3, {2}, 1}, {100.4, {4}, 1}}};
    input.step = 0.1;
    write("a.fits", input);
    // Out of order, and fewer than in a.fits, so these times are the ones written, sorted. The row
    // at 100.2 finds no partner and is dropped, which leaves 2 + 20 and 4 + 10.
    input.rows = {{100.4001, {10}, 1}, {100.3, {20}, 1}};
    // As a double this differs slightly from 0.1, and must still pass as the same TIMEDEL.
    input.step = 0.1F;
    write("b.fits", input);
    ASSERT_EQ(run({"num_file=2"}).status, 0);
    EXPECT_THAT(column("Time"), testing::Pointwise(testing::DoubleEq(), {100.3, 100.4001}));
    EXPECT_THAT(column("XeCnt"), ElementsAre(22, 14));
}

TEST_F(Quenlor, RefusesInputsThatDontFit) {
    // The starting point of the cases, each of which departs from it in one respect.
    const Input other{"SB_D", "C[3~4]", {{100, {1, 2}, 1}}};
    Input longer = other, slower = other, twice = other, nameless = other, later = other,
          shifted = other, older = other;
    longer.rows[0].counts.push_back(3);
    slower.step = 1;
    // Both times lie in second 100.
    twice.rows = {{100.2, {1, 2}, 1}, {100.4, {1, 2}, 1}};
    nameless.descriptor = "D[0~4]";
    // The window becomes 105 to 110, after the last row of a.fits at 102.
    later.start = 105;
    later.rows[0].time = 106;
    shifted.timeZero = 3600;
    older.day = 49352;
    const struct {
        Input input;
        std::string message;
    } cases[] = {{longer, "differ in their length or TIMEDEL"},
                 {slower, "differ in their length or TIMEDEL"},
                 {twice, "d.fits: row 2 is of the same time as row 1"},
                 {nameless, "Could not find all C[] markers in TDDES2 keywords!"},
                 {shifted, "count from different dates"},
                 {older, "count from different dates"},
                 {later, "a.fits has no rows in the time that all inputs cover"}};
    writeText(folder / "list", "a.fits\nd.fits\n");
    for (const auto& [input, message] : cases) {
        write("d.fits", input);
        expectError({"num_file=2"}, message);
        // A refused run must not leave an output behind, not even a partial one.
        EXPECT_FALSE(std::ifstream(folder / "out.fits")) << message;
    }
}

TEST_F(Quenlor, CopiesNoGoodTimesThatItsFileCantHold) {
    const std::string one = "NAXIS2  =                    1";
    std::string file = readText(folder / "a.fits");
    // The last match is in the good times, the last table of the file. The replacement has the
    // same length, because header cards have fixed places.
    file.replace(file.rfind(one), one.size(), "NAXIS2  =               100000");
    writeText(folder / "a.fits", file);
    expectError({}, "Can't copy HDU 3 of a.fits");
}

TEST_F(Quenlor, SaysWhichParameterIsWrong) {
    writeText(folder / "old.fits", "old");
    // The fixture's list names three files, so asking for four fails. A plain infile=a.fits
    // answers every question with the same name and is refused as a repetition. The last case
    // shows that clobber=yes doesn't allow an input to be overwritten.
    const struct {
        std::vector<std::string> changes;
        std::string message;
    } cases[] = {{{"num_file=11"}, "Maximum number of files is 10 !!!"},
                 {{"num_file=x"}, "must be from 2 to 10"},
                 {{"num_file=4"}, "Can't get the contents from the file, exit !"},
                 {{"infile=@none"}, "Can't get the contents from the file, exit !"},
                 {{"infile=a.fits"}, "infile=@list"},
                 {{"num_file=1", "infile=a.fits"}, "Could not find all C[] markers"},
                 {{"num_file=1", "infile=none.fits"}, "Can't open data file"},
                 {{"outfile=old.fits"}, "old.fits exists"},
                 {{"outfile=a.fits", "clobber=yes"}, "a.fits"}};
    for (const auto& [changes, message] : cases) expectError(changes, message);
    // Checked after all the failed runs, and before the one that may replace the file.
    EXPECT_EQ(readText(folder / "old.fits"), "old");
    EXPECT_EQ(run({"outfile=old.fits", "clobber=yes"}).status, 0);
}

/// Four of these rows are written at once.
TEST_F(Quenlor, WritesChecksumsOfLongTables) {
    std::vector<double> counts(140000);
    // Only the last element is filled, so the totals of 7 show that each row was read to its end.
    counts.back() = 7;
    Input input{"SB_A", "C[0~13]", {}};
    for (int i = 0; i < 5; ++i) input.rows.push_back({100.0 + i, counts, i});
    write("a.fits", input);
    write("b.fits", input);
    const ProgramResult result = run({"num_file=2"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(column("Spillage"), ElementsAre(0, 1, 2, 3, 4));
    EXPECT_THAT(column("Counts"), testing::AllOf(testing::SizeIs(10), testing::Each(7)));

    fitsfile* file = nullptr;
    int status = 0, data = 0, whole = 0;
    // Takes the path literally, without the extended file name syntax. CFITSIO functions do
    // nothing once the status is set, so the one check at the end covers these calls.
    fits_open_diskfile(&file, (folder / "out.fits").c_str(), READONLY, &status);
    fits_movabs_hdu(file, 2, nullptr, &status);
    fits_verify_chksum(file, &data, &whole, &status);
    fits_close_file(file, &status);
    EXPECT_EQ(status, 0);
    // 1 means a correct checksum; a missing one would give 0 and a wrong one -1.
    EXPECT_EQ(data, 1);
    EXPECT_EQ(whole, 1);
}

/// A sum that doesn't fit must never become another number.
TEST_F(Quenlor, RefusesMoreCountsThanFit) {
    // One input's total is 200 * 255 = 51000, above the 32767 of a signed 16-bit number, while the
    // sums of single elements reach only 510.
    const std::vector<double> full(200, 255);
    write("a.fits", {"SB_A", "C[0~13]", {{100, full, 0}}});
    write("b.fits", {"SB_B", "C[14~20]", {{100, full, 0}}});
    expectError({"num_file=2"}, "The counts at time 100.000000 are too many for 16 bits");
}
