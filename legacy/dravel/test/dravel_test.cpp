/*
 * Runs the whole tool on small FITS files and checks the filter file, the messages and the exit
 * status. The fixture writes a complete ancillary file for each test; tests that need a faulty one
 * change the list from ancillaryTables and write it under another name. The numbers are chosen so
 * that each expected value can be traced to one input row.
 */
#include <gmock/gmock.h>

#include "filterfile.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::ElementsAre;

namespace {

const std::string object(100, 'x');  // it takes two cards

/// A table whose columns are a time and numbers, under any names. Those that aren't given are
/// undefined.
FitsTable numberTable(const std::string& extension, std::size_t columnCount,
                      const std::vector<std::vector<double>>& rows) {
    std::vector<Column> columns{{"T", "1D"}};
    // Each further column is an integer whose undefined value is 7, and short rows are filled up
    // with 7 below. No real value may therefore be 7.
    while (columns.size() < columnCount)
        columns.push_back({"C" + std::to_string(columns.size() + 1), "1J", "", 7});
    FitsTable table(extension, columns);
    for (const std::vector<double>& row : rows) {
        std::vector<Cell> cells(row.begin(), row.end());
        cells.resize(columnCount, Cell(7));
        table.row(cells);
    }
    return table;
}

// The order matters: tests replace the ephemeris at index 0 and the aspect at index 1, and remove
// HKSTA from the end.
std::vector<FitsTable> ancillaryTables() {
    std::vector<Column> ephemColumns;
    for (int i = 1; i <= 15; ++i) ephemColumns.push_back({"E" + std::to_string(i), "1D"});
    FitsTable ephem("EPHEM", ephemColumns);
    // The time is a day and a fraction: 48100.5 less the reference 48000.25 is 100.25 days, which
    // is where the other tables start. The second row follows 60 s later.
    for (const double fraction : {0.5, 0.5 + 60 / 86400.})
        ephem.row({48100, fraction, 1, 2, 3, -1, 1, 0.5, 10, 5, 7000, -100, 500, 100, 5e5});
    ephem.key("MJDREFI", 48000).key("MJDREFF", 0.25).key("OBJECT", object);
    ephem.key("TELESCOP", std::string("SURVEY"));
    const double start = 100.25 * 86400;
    FitsTable aspect("ASPECT", {{"TIME", "1D"},
                                {"X", "1D"},
                                {"RA_SC", "1D"},
                                {"DEC_SC", "1D"},
                                {"ASP_QUAL", "1D"},
                                {"STT_QUAL", "1D"},
                                {"STATUS", "1I"}});
    // This row has no right ascension and must be left out, so the first ephemeris time has to
    // take the pointing half a second later.
    aspect.row({start, 0, null, 22, 0, 0, 0});
    // The row at 120 s is there because the last aspect row never counts; without it the second
    // time would lose the row at 60 s.
    for (const double seconds : {0.5, 60., 120.}) aspect.row({start + seconds, 0, 83, 22, 0, 0, 0});
    FitsTable rates("EVRATE", {{"TIME", "1D"},
                               {"R1", "1J"},
                               {"R2", "1J"},
                               {"R3", "1J"},
                               {"SA_RATE", "1J"},
                               {"R4", "1J"},
                               {"A1AL_MV", "1J"},
                               {"A1_AH", "1J"}});
    for (const double seconds : {0., 60.}) rates.row({start + seconds, 10, 20, 40, 50, 60, 70, 80});
    // HKSTA has one row only, so both times of the ephemeris must end up with it.
    return {ephem, aspect, numberTable("HKP", 6, {{start, 11}, {start + 60, 12}}), rates,
            numberTable("HKSTA", 12, {{start, 21}})};
}

// The arguments here are the defaults of each run; a test passes just those it changes.
struct Dravel : ToolTest {
    Dravel() : ToolTest("dravel", {"infile=rp123_anc.fits", "outfile=out.fits", "chatter=0"}) {
        writeFits(folder / "rp123_anc.fits", ancillaryTables());
    }
    std::vector<double> column(const std::string& name) const {
        return readColumn(folder / "out.fits", "FILTER", name);
    }
};

TEST_F(Dravel, MakesARowForEachTimeOfTheEphemeris) {
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    const double start = 100.25 * 86400;
    EXPECT_THAT(column("TIME"), ElementsAre(DoubleNear(start, 1e-3), DoubleNear(start + 60, 1e-3)));
    // The same vectors and pointing as in the test of the computed quantities, so the angle must
    // agree with the one there.
    EXPECT_THAT(column("ZENITH_ANGLE"), testing::Each(DoubleNear(23.8118003869, 1e-8)));
    // The second rate is 20 and the third 40, which makes -20 / 40.
    EXPECT_THAT(column("RATE_RATIO"), ElementsAre(-0.5, -0.5));
    EXPECT_THAT(column("HKP2"), ElementsAre(11, 12));
    // HKP3 was filled with the column's undefined value, which must come out as the undefined
    // number and not as 7.
    EXPECT_THAT(column("HKP3"), testing::Each(INT_MIN)) << "undefined";
    EXPECT_THAT(column("HKSTA2"), ElementsAre(21, 21));
    const auto key = [&](const std::string& name) {
        return readKey(folder / "out.fits", "FILTER", name);
    };
    EXPECT_EQ(key("TELESCOP"), "SURVEY");
    // The input has no DETNAM, so this is what stands in for it.
    EXPECT_EQ(key("DETNAM"), "NONE");
    EXPECT_EQ(key("OBJECT"), object);
    EXPECT_EQ(key("MJDREFI"), "48000");
    EXPECT_EQ(key("CREATOR"), "DRAVEL");
    EXPECT_EQ(key("IRAFNAME"), "rp123_stdgti.tab");
}

TEST_F(Dravel, KnowsWhatTheMissionsTimesCountFrom) {
    std::vector<FitsTable> tables = ancillaryTables();
    // This ephemeris has none of the reference keywords, so the output must show the built-in
    // reference instead. The missing keywords are reported, which needs chatter 1, but don't make
    // the run fail.
    tables[0] = numberTable("EPHEM", 15, {{48100, 0}});
    writeFits(folder / "bare.fits", tables);
    const ProgramResult result = run({"infile=bare.fits", "chatter=1"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.out, testing::HasSubstr("Error copying ROR_NUM   keyword."));
    EXPECT_EQ(readKey(folder / "out.fits", "FILTER", "MJDREFI"), "48043");
    EXPECT_NEAR(std::stod(readKey(folder / "out.fits", "FILTER", "MJDREFF").value()),
                0.879745364189148, 1e-11);
}

TEST_F(Dravel, RefusesWhatItCannotUse) {
    std::vector<FitsTable> tables = ancillaryTables();
    // HKSTA is the last table of the list.
    tables.pop_back();
    writeFits(folder / "nohksta.fits", tables);
    tables = ancillaryTables();
    // The quality column STT_QUAL is left out here.
    tables[1] = FitsTable(
        "ASPECT",
        {{"TIME", "1D"}, {"RA_SC", "1D"}, {"DEC_SC", "1D"}, {"ASP_QUAL", "1D"}, {"STATUS", "1I"}});
    writeFits(folder / "noquality.fits", tables);
    writeText(folder / "old.fits", "old");
    // Each case changes one thing from the defaults and names a part of the message it must cause.
    // Writing over the input is refused even with clobber=yes.
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile=none.fits"}, "none.fits"},
        {{"infile=nohksta.fits"}, " locating HKSTA ext"},
        {{"infile=noquality.fits"}, " STT_QUAL column not present in ASPECT!"},
        {{"outfile=rp123_anc.fits", "clobber=yes"}, "rp123_anc.fits"},
        {{"outfile=old.fits"}, "old.fits"},
        {{"clobber=maybe"}, " .. getting del_exist parameter !"},
    };
    for (const auto& [changes, message] : cases) expectError(changes, message);
    // A refusal must also leave the files alone: the old output keeps its text and the input its
    // two rows.
    EXPECT_EQ(readText(folder / "old.fits"), "old");
    EXPECT_EQ(countRows(folder / "rp123_anc.fits", "EPHEM"), 2);
}

// The folder is dropped, and the ending _anc.fits gives way to the new one. A name without that
// ending is kept whole and extended.
TEST(GoodTimes, HaveANameFromTheAncillaryFile) {
    EXPECT_EQ(dravel::goodTimesName("/my_data/rp123_anc.fits"), "rp123_stdgti.tab");
    EXPECT_EQ(dravel::goodTimesName("ancil.fits"), "ancil.fits_stdgti.tab");
}

}  // namespace
