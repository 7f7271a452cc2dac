/*
 * Runs the whole tool on small files and checks what it writes or refuses. The fixture fills a
 * folder with an event file, a response file for each unit and a file of ratios, and sets
 * parameters for a complete run. A test then changes some parameters or files, runs the tool and
 * looks at the outputs or the error message. The units differ in the ratio of the second energy,
 * so an output made with another unit's ratios would be noticed.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>

#include "testing/calibrationdatabase.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::ElementsAre, testing::HasSubstr;

namespace {

using Row = std::vector<double>;

// Row 0 holds 1, 2, 4 and row 1 holds 2, 2, 4, so the two energies can be told apart in the
// output. MATRIX has variable length, so checkMatrix() has to read the length of each row.
FitsTable response(const std::string& detector, int rows = 2) {
    FitsTable table("MATRIX", {{"ENERG_LO", "1E"}, {"MATRIX", "1PE"}});
    table.key("DETNAM", detector);
    for (int row = 0; row < rows; ++row) table.row({row, Row{1.0 + row, 2, 4}});
    return table;
}

/// The ratio of the first energy is 0.5, that of the second 0.1 for each camera unit and one more.
FitsTable ratios(int unit) {
    FitsTable table("TRANS_QK" + std::to_string(unit),
                    {{"FOCX", "1D"}, {"FOCY", "1D"}, {"TRANS_RATIO", "2D"}});
    // The four points carry equal ratios, so the interpolated one doesn't depend on where the
    // source falls between them.
    for (const double x : {-10, 10})
        for (const double y : {-10, 10}) table.row({x, y, Row{0.5, 0.1 * (unit + 1)}});
    return table;
}

FitsTable energies() {
    return FitsTable("ART_ENERGIES", {{"E_MIN", "1D", "keV"}, {"E_MAX", "1D", "keV"}})
        .row({40, 50})
        .row({50, 60});
}

// The response files are listed out of unit order, so the tool has to go by DETNAM, and there it
// has to ignore the letter after the unit's name. Tests that don't set clobber run with
// clobber=yes.
struct Wkzarfgen : ToolTest {
    Wkzarfgen()
        : ToolTest("wkzarfgen",
                   {"infile=events.fits", "rspfile=qk3.rsp,qk1.rsp,qk2.rsp", "outfile=crab",
                    "ra=83.62", "dec=22.01", "ccid=0", "tranratfile=ratios.fits", "clobber=yes"}) {
        writeFits(folder / "events.fits", {events("wkz2")});
        for (int unit : {1, 2, 3})
            writeFits(folder / responseName(unit), {response("QK" + std::to_string(unit) + "A")});
        writeFits(folder / "ratios.fits", {energies(), ratios(1), ratios(2), ratios(3)});
    }

    static std::string responseName(int unit) { return "qk" + std::to_string(unit) + ".rsp"; }
    static FitsTable events(const std::string& instrument) {
        return FitsTable("EVENTS", {{"TIME", "1D"}})
            .key("INSTRUME", instrument)
            .key("OBJECT", "Crab")
            .key("RA_NOM", 83.6)
            .key("DEC_NOM", 22.0)
            .key("PA_NOM", 45.0)
            .key("DATE-OBS", "2016-03-01T00:00:00");
    }

    bool exists(const std::string& name) { return std::filesystem::exists(folder / name); }
};

}  // namespace

TEST_F(Wkzarfgen, WritesAreaAndResponseOfEachUnit) {
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    for (int unit : {1, 2, 3}) {
        // The names carry wkz1 even though the fixture's events are from wkz2.
        const std::string output = folder / ("crab_wkz1_qk" + std::to_string(unit));
        const double second = 0.1 * (unit + 1);
        EXPECT_THAT(columnNames(output + ".arf", "TRANS_RATIO"),
                    ElementsAre("ENERG_LO", "ENERG_HI", "SPECRESP"));
        EXPECT_THAT(readColumn(output + ".arf", "TRANS_RATIO", "ENERG_HI"), ElementsAre(50, 60));
        EXPECT_THAT(readColumn(output + ".arf", "TRANS_RATIO", "SPECRESP"),
                    testing::Pointwise(testing::DoubleNear(1e-7), {0.5, second}));
        EXPECT_EQ(readKey(output + ".arf", "TRANS_RATIO", "OBJECT"), "Crab");
        // The first row is 1, 2, 4 times 0.5, the second 2, 2, 4 times the unit's own ratio: for
        // unit 2, 0.3 gives 0.6, 0.6, 1.2. Single precision holds 1.2 with an error of about 5e-8,
        // which the tolerance allows.
        EXPECT_THAT(readColumn(output + ".rsp", "MATRIX", "MATRIX"),
                    testing::Pointwise(testing::DoubleNear(1e-7),
                                       Row{0.5, 1, 2, 2 * second, 2 * second, 4 * second}));
        EXPECT_THAT(readColumn(output + ".rsp", "MATRIX", "ENERG_LO"), ElementsAre(0, 1));
    }
}

TEST_F(Wkzarfgen, WritesOneUnit) {
    writeText(folder / "list.txt", "qk2.rsp\n");
    ASSERT_EQ(run({"ccid=2", "rspfile=@list.txt"}).status, 0);
    EXPECT_TRUE(exists("crab_wkz1_qk2.arf"));
    EXPECT_TRUE(exists("crab_wkz1_qk2.rsp"));
    EXPECT_FALSE(exists("crab_wkz1_qk1.arf"));
}

TEST_F(Wkzarfgen, FindsTheRatiosInTheDatabase) {
    writeFits(folder / "events.fits", {events("WKZ1")});
    const auto environment = writeCalibrationDatabase(
        folder.path(), {{"ratios.fits", "QORVAN", "WKZ1", "ART_ENERGIES"}});
    // QUIRN is given instead of a file name, so the ratio file has to come from the database set
    // up above.
    const ProgramResult result = run({"tranratfile=QUIRN", "debug=yes"}, environment);
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_TRUE(exists("crab_wkz1_qk3.arf"));
}

TEST_F(Wkzarfgen, RefusesWrongInput) {
    writeFits(folder / "zrp.fits", {events("ZRP")});
    writeFits(folder / "other.rsp", {response("QK4")});
    writeFits(folder / "short.rsp", {response("QK1", 1)});
    // The second row has one element more than maxElements, so the error has to name row 2.
    writeFits(folder / "wide.rsp", {FitsTable("MATRIX", {{"MATRIX", "1PE"}})
                                        .key("DETNAM", "QK1")
                                        .row({Row{1}})
                                        .row({Row(2049, 1)})});
    writeFits(folder / "one.fits",
              {energies(),
               FitsTable("TRANS_QK1", {{"FOCX", "1D"}, {"FOCY", "1D"}, {"TRANS_RATIO", "1D"}})});
    // ratios() makes four rows, so the missing ratio is in row 5.
    writeFits(folder / "null.fits", {energies(), ratios(1).row({0, 0, Row{0.5, NAN}})});
    writeFits(folder / "gap.fits", {energies().row({NAN, 70}), ratios(1)});
    // With ra=84 the source is 0.4 degrees of right ascension from the pointing, about 22 arcmin
    // at declination 22, which is outside the grid's limits of 10 at any roll.
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"ccid=4"}, "Invalid input for CC ID"},
        {{"ccid=-1"}, "Invalid input for CC ID"},
        {{"ccid=1"}, "ccid parameter is greater than zero, but multiple RSP files provided"},
        {{"ccid=1", "rspfile=qk2.rsp"}, "not consistent with DETNAM of response file"},
        {{"rspfile=qk1.rsp"}, "ccid parameter is zero, but did not get 3 RSP files"},
        {{"rspfile=qk1.rsp,qk2.rsp,qk1.rsp"}, "multiple RSP files with DETNAM = QK1"},
        {{"rspfile=qk1.rsp,qk2.rsp,other.rsp"}, "RPS file (other.rsp) has invalid DETNAM"},
        {{"rspfile=short.rsp,qk2.rsp,qk3.rsp"}, "Number of rows in input response files"},
        {{"ccid=1", "rspfile=short.rsp"}, "have a different number of energies"},
        {{"ccid=1", "rspfile=wide.rsp"}, "Response array in row 2 larger than expected (2049)"},
        {{"infile=zrp.fits"}, "INSTRUME keyword should be WKZ1 or WKZ2."},
        {{"infile=missing.fits"}, "missing.fits"},
        {{"ra=84"}, "Source position is outside of the boundaries"},
        {{"ccid=1", "rspfile=qk1.rsp", "tranratfile=one.fits"}, "for a single positon"},
        {{"ccid=1", "rspfile=qk1.rsp", "tranratfile=null.fits"},
         "row 5 of TRANS_QK1 in null.fits has a missing position or ratio"},
        {{"ccid=1", "rspfile=qk1.rsp", "tranratfile=gap.fits"},
         "gap.fits has no valid energies in row 3 of ART_ENERGIES"},
    };
    // A refused run must leave no output, which also keeps the cases independent of each other.
    for (const auto& [changes, message] : cases) {
        expectError(changes, message);
        EXPECT_FALSE(exists("crab_wkz1_qk1.arf")) << message;
    }
}

TEST_F(Wkzarfgen, NeverReplacesAnInput) {
    // The input now bears the name of unit 1's output, and the fixture's clobber=yes permits
    // replacing files, so the refusal has to come from the clash with an input.
    std::filesystem::rename(folder / "qk1.rsp", folder / "crab_wkz1_qk1.rsp");
    const ProgramResult result = run({"ccid=1", "rspfile=crab_wkz1_qk1.rsp"});
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(readColumn(folder / "crab_wkz1_qk1.rsp", "MATRIX", "MATRIX"),
                ElementsAre(1, 2, 4, 2, 2, 4));
    EXPECT_FALSE(exists("crab_wkz1_qk1.arf"));
}

TEST_F(Wkzarfgen, WritesAllOutputsOrNone) {
    // Only the last unit's output is in the way, yet nothing may be written for the first.
    writeText(folder / "crab_wkz1_qk3.rsp", "old");
    expectError({"clobber=no"}, "crab_wkz1_qk3.rsp");
    EXPECT_EQ(readText(folder / "crab_wkz1_qk3.rsp"), "old");
    EXPECT_FALSE(exists("crab_wkz1_qk1.arf"));
}
