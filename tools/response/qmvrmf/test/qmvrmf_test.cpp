/*
 * Runs the qmvrmf program on small FITS files it builds itself and checks the matrices, headers,
 * messages and exit status that come out. The table builders at the top supply line widths, line
 * shapes, pixel weights and areas, and a test changes one of them to reach an edge case. The
 * fixture writes a usable calibration file and holds default parameters, which a run can override
 * with its arguments. Results are read back from out.rmf or out.rsp in the fixture's folder, so a
 * check refers to the latest run that wrote them.
 */
#include <cmath>
#include <filesystem>
#include <gmock/gmock.h>

#include "testdata/readmatrix.h"
#include "testing/calibrationdatabase.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::HasSubstr;
using testing::Optional;
using testing::Pointwise;

namespace {

using Arguments = std::vector<std::string>;

/// width is that of pixel 0 at resolution H, in eV; the others are wider.
FitsTable lineSigma(const std::vector<double>& energies = {0, 10000}, double width = 5) {
    std::vector<Column> columns{{"Energy", "D", "eV"}};
    // Each cell holds three widths, one per resolution and starting with H, so pixel 7 has 12, 13
    // and 14 eV by default.
    for (int pixel = 0; pixel < 36; ++pixel)
        columns.push_back({"PIXEL" + std::to_string(pixel), "3D", "eV"});
    FitsTable table("LINESIGMA", columns);
    table.key("RANGEHIG", 50.0).key("RANGEMID", 60.0).key("RANGELOW", 70.0);
    // An empty list leaves a table with columns and keywords but no rows, which one of the refused
    // cases needs.
    for (const double energy : energies) {
        std::vector<Cell> cells{energy};
        for (int pixel = 0; pixel < 36; ++pixel)
            cells.push_back(
                std::vector<double>{width + pixel, width + pixel + 1, width + pixel + 2});
        table.row(cells);
    }
    return table;
}

/// A tenth of the response is in the tail, a tenth in the escape peak, a fifth in the continuum.
FitsTable lineTau(const std::vector<double>& energies = {0, 10000}) {
    FitsTable table("LINETAU", {{"Energy", "D", "eV"},
                                {"TAU", "D", "eV"},
                                {"F_TAU", "D"},
                                {"F_ELC", "D"},
                                {"F_EP1", "D"}});
    // With EP1 at 1000 eV, photons of 2000 eV have their escape peak at 1000 eV, well apart from
    // the line and its tail.
    table.key("NPEAK", 1).key("RANGETAU", 100.0).key("EP1", 1000.0);
    // The shape is the same in each row, so the expected response doesn't depend on where between
    // two rows a photon's energy lies.
    for (const double energy : energies) table.row({energy, 12, 0.1, 0.2, 0.1});
    return table;
}

// A row of a weighting file. Nothing is checked here, so that cases can hold values the program
// must refuse, such as pixel 36 or grade 3.
struct Weight {
    int pixel, grade;
    double weight;
};

FitsTable weightTable(const std::vector<Weight>& weights) {
    FitsTable table("QMVFRAC", {{"PIXEL", "J"}, {"GRADE", "J"}, {"WEIGHT", "D"}});
    // Values that readWeightings accepts; a case that needs a wrong one sets the key again on the
    // returned table.
    table.key("TELESCOP", "QORVAN").key("INSTRUME", "QMV");
    for (const auto& [pixel, grade, weight] : weights) table.row({pixel, grade, weight});
    return table;
}

// high holds upper edges in keV of bins 0.5 keV wide, the same width as the fixture's dein of 500
// eV. Areas count up from 10, so {1.25, 1.75, 2.25} gives lower edges of 0.75, 1.25 and 1.75 keV
// with areas of 10, 11 and 12, and mixed-up bins would show.
FitsTable areaTable(const std::vector<double>& high) {
    FitsTable table("SPECRESP",
                    {{"ENERG_LO", "D", "keV"}, {"ENERG_HI", "D", "keV"}, {"SPECRESP", "D"}});
    for (size_t bin = 0; bin < high.size(); ++bin)
        table.row({high[bin] - 0.5, high[bin], 10 + bin});
    return table;
}

// The input grid takes three steps of 500 eV from 750 eV, so it ends at 2250 eV, below the top of
// the 3000 output channels. The exclamation mark in outfile lets a run replace the out.rmf of the
// run before it.
class Qmvrmf : public ToolTest {
protected:
    /// Photons of 1, 1.5 and 2 keV in channels of 1 eV.
    Qmvrmf()
        : ToolTest("qmvrmf",
                   {"infile=NONE", "outfile=!out.rmf", "rmfsigma=cal.fits", "rmftau=cal.fits",
                    "whichrmf=L", "eminin=750", "dein=500", "nchanin=3", "deout=1", "nchanout=3000",
                    "rmfthresh=0", "time=2016-03-01T12:34:56", "logfile=NONE"}) {
        // Both tables share a file, so the program has to tell them apart by their extension
        // names.
        writeFits(folder / "cal.fits", {lineSigma(), lineTau()});
    }

    std::optional<std::string> key(const std::string& extension, const std::string& name) const {
        return readKey(folder / "out.rmf", extension, name);
    }
};

}  // namespace

TEST_F(Qmvrmf, WritesMatricesOfAllSizes) {
    // A tail lifts the response 50 eV below the line, an escape peak that 1000 eV below it, and the
    // continuum all of it.
    const struct {
        const char* size;
        bool hasTail, hasPeak, hasContinuum;
    } cases[] = {{"s", false, false, false},
                 {"M", true, false, false},
                 {"l", true, true, false},
                 {"X", true, true, true}};
    for (const auto& [size, hasTail, hasPeak, hasContinuum] : cases) {
        // The sizes come in upper and lower case, as the parameter has to accept both.
        const ProgramResult result = run({std::string("whichrmf=") + size});
        ASSERT_EQ(result.status, 0) << size << result.err;
        const auto rows = readMatrix(folder / "out.rmf");
        ASSERT_THAT(rows, testing::SizeIs(3)) << size;
        // Leaving out parts of the response must not lose any of it, so the sum is 1 for each
        // size.
        EXPECT_NEAR(sumOf(rows[2]), 1, 1e-5) << size;
        // Row 2 is for photons of 2000 eV, and with channels of 1 eV the index is about the
        // energy. So 1950 probes the tail, 1000 the escape peak (2000 - 1000), and 500 a place
        // that only the continuum reaches.
        EXPECT_EQ(rows[2][1950] > 5e-5, hasTail) << size;
        EXPECT_EQ(rows[2][1000] > 1e-2, hasPeak) << size;
        EXPECT_EQ(rows[2][500] > 0, hasContinuum) << size;
    }
}

// Values are compared as text, so their format counts: a threshold of 1e-6 has to read 1.0E-06.
// TLMAX4 is 2999 because the 3000 channels count from 0, and resolution M appears as the text that
// Weightings::gradeExpr gives for grade 1.
TEST_F(Qmvrmf, DescribesTheMatrixInItsHeaders) {
    ASSERT_EQ(run({"pixel=12", "resol=m", "rmfthresh=1e-6"}).status, 0);
    const struct {
        const char *extension, *key, *value;
    } cases[] = {
        {"MATRIX", "TELESCOP", "QORVAN"},
        {"MATRIX", "INSTRUME", "QMV"},
        {"MATRIX", "DETNAM", "PIXEL"},
        {"MATRIX", "CHANTYPE", "PI"},
        {"MATRIX", "CVSD0001", "2016-03-01"},
        {"MATRIX", "CVST0001", "12:34:56"},
        {"MATRIX", "LO_THRES", "1.0E-06"},
        {"MATRIX", "CDES0001", "QMV RMF based on ground calibration"},
        {"MATRIX", "CBD10001", "PIXEL(12:12)"},
        {"MATRIX", "CBD20001", "ITYPE(1:2)"},
        {"MATRIX", "TLMAX4", "2999"},
        {"MATRIX", "DETCHANS", "3000"},
        {"EBOUNDS", "CBD10001", "PIXEL(12:12)"},
        {"EBOUNDS", "CBD20001", "ITYPE(1:2)"},
        {"EBOUNDS", "CDES0001", "Energy boundaries of spectral channels"},
    };
    for (const auto& [extension, name, value] : cases)
        EXPECT_THAT(key(extension, name), Optional(std::string(value))) << extension << name;
    // Edges are in keV although the parameters are in eV: 750 + 500 = 1250 eV becomes 1.25.
    EXPECT_THAT(readColumn(folder / "out.rmf", "MATRIX", "ENERG_HI"),
                Pointwise(DoubleNear(1e-6), {1.25, 1.75, 2.25}));
}

// The weights of each case add up to about 0.6 instead of 1, which shows that they are applied as
// they stand and not normalized.
TEST_F(Qmvrmf, AddsThePixelsOfAWeightingFile) {
    const struct {
        std::vector<Weight> weights;
        const char *pixels, *types;
    } cases[] = {
        {{{7, 0, 0.2}, {3, 2, 0.3}, {20, 0, 0.1}}, "PIXEL(3:20)", "ITYPE(0:0,3:4)"},
        {{{0, 1, 0.5}, {35, 2, 0.1}}, "PIXEL(0:35)", "ITYPE(1:4)"},
        {{{5, 0, 0.1}, {5, 1, 0.2}, {5, 2, 0.3}}, "PIXEL(5:5)", "ITYPE(0:5)"},
        {std::vector<Weight>(108, {5, 0, 0.6000005 / 108}), "PIXEL(5:5)", "ITYPE(0:0)"},
    };
    for (const auto& [weights, pixels, types] : cases) {
        // The last case fills the permitted 108 rows with the same pixel and grade, so repeated
        // entries have to add up and not replace each other.
        writeFits(folder / "weights.fits", {weightTable(weights)});
        const ProgramResult result = run({"infile=weights.fits"});
        ASSERT_EQ(result.status, 0) << types << result.err;
        EXPECT_THAT(key("MATRIX", "CBD10001"), Optional(std::string(pixels)));
        EXPECT_THAT(key("MATRIX", "CBD20001"), Optional(std::string(types)));
        for (const std::vector<double>& row : readMatrix(folder / "out.rmf"))
            EXPECT_NEAR(sumOf(row), 0.6, 1e-5) << types;
    }
}

TEST_F(Qmvrmf, MultipliesAResponseWithItsAreas) {
    writeFits(folder / "area.fits", {areaTable({1.25, 1.75, 2.25})});
    const struct {
        const char* arffile;
        std::vector<double> areas;
    } cases[] = {{"none", {1, 1, 1}}, {"area.fits", {10, 11, 12}}};
    for (const auto& [arffile, areas] : cases) {
        const ProgramResult result =
            run({"outrsp=yes", std::string("arffile=") + arffile, "rspfile=!out.rsp"});
        ASSERT_EQ(result.status, 0) << result.err;
        // The expectation comes from the matrix of the same run, so the check holds whatever the
        // line shapes are.
        std::vector<std::vector<double>> expected = readMatrix(folder / "out.rmf");
        const auto response = readMatrix(folder / "out.rsp");
        for (size_t bin = 0; bin < areas.size(); ++bin) {
            for (double& value : expected[bin]) value *= areas[bin];
            EXPECT_THAT(response[bin], Pointwise(DoubleNear(1e-6), expected[bin])) << arffile;
        }
        // The description mentions the arffile even in the case where it is none.
        EXPECT_THAT(readKey(folder / "out.rsp", "MATRIX", "CDES0001"),
                    Optional(HasSubstr("and arffile")));
    }
}

// Covers two ways to leave out an output: naming it none, here in lower case, and not asking for a
// response with outrsp. The second run also shows that size S doesn't need the tau file.
TEST_F(Qmvrmf, MakesOnlyTheFilesThatAreNamed) {
    ASSERT_EQ(run({"outfile=none", "outrsp=yes", "rspfile=out.rsp"}).status, 0);
    EXPECT_EQ(countRows(folder / "out.rsp", "MATRIX"), 3);
    EXPECT_FALSE(std::filesystem::exists(folder / "none"));
    // Without a response file its parameters don't matter.
    ASSERT_EQ(run({"arffile=missing", "rspfile=out2.rsp", "whichrmf=S", "rmftau=missing"}).status,
              0);
    EXPECT_FALSE(std::filesystem::exists(folder / "out2.rsp"));
}

// With useingrd the 80 input bins of 10 eV, from 100 to 900 eV, take the place of the 3000 output
// channels. The run succeeds but warns, because such channels differ in width from those of PI.
TEST_F(Qmvrmf, CanUseTheInputBinsAsChannels) {
    const ProgramResult result =
        run({"useingrd=yes", "eminin=100", "dein=10", "nchanin=80", "whichrmf=S"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_EQ(countRows(folder / "out.rmf", "EBOUNDS"), 80);
    EXPECT_THAT(result.err,
                HasSubstr("channels of 10 eV from 100 eV on, but those of PI have 0.5"));
    EXPECT_EQ(readColumn(folder / "out.rmf", "EBOUNDS", "E_MIN"),
              readColumn(folder / "out.rmf", "MATRIX", "ENERG_LO"));
    // Channels need one common width, so a grid of 5 bins of 10 eV and 5 of 20 eV is refused.
    EXPECT_THAT(run({"useingrd=yes", "dein=10,20", "nchanin=5,5"}).err,
                HasSubstr("can only have one value for input energy grid spacing."));
}

// A tau table that starts at 0 or reaches 10000 eV is used here, while one from 500 to 9000 eV is
// left out, although it encloses the input bins from 750 to 2250 eV. The run still succeeds then,
// but falls back to the small matrix, which has no escape peak.
TEST_F(Qmvrmf, LeavesOutWhatIsMadeForOtherEnergies) {
    const struct {
        std::vector<double> energies;
        bool hasPeak;
    } cases[] = {{{0, 5000, 9000}, true}, {{500, 10000}, true}, {{500, 9000}, false}};
    for (const auto& [energies, hasPeak] : cases) {
        writeFits(folder / "tau.fits", {lineTau(energies)});
        const ProgramResult result = run({"rmftau=tau.fits"});
        ASSERT_EQ(result.status, 0) << result.err;
        EXPECT_EQ(readMatrix(folder / "out.rmf")[2][1000] > 1e-2, hasPeak);
        EXPECT_EQ(result.out.find("Calculating only the small matrix") == result.out.npos, hasPeak);
    }
}

// The database entry starts on 2016-01-01. The fixture's time in March 2016 finds it and a time in
// 2015 doesn't, so the time parameter has to take part in the lookup.
TEST_F(Qmvrmf, FindsItsTablesInTheCalibrationDatabase) {
    const auto database = writeCalibrationDatabase(
        folder.path(), {{"cal.fits", "QORVAN", "QMV", "RMFPARAM1", 1, "2016-01-01"}});
    const Arguments lookUp{"rmfsigma=QUIRN", "rmftau=QUIRN"};
    const ProgramResult result = run(lookUp, database);
    EXPECT_EQ(result.status, 0) << result.err;
    Arguments earlier = lookUp;
    earlier.push_back("time=2015-01-01T00:00:00");
    EXPECT_NE(run(earlier, database).status, 0);
}

// Several files lie just past a limit: pixel 36, grade 3, 109 rows, or weights with a sum of
// 1.00001. The rest of such a file stays valid, so that the intended check is the one that fails:
// the 109 weights, for instance, add up to just 0.109.
TEST_F(Qmvrmf, RefusesWhatItCantUse) {
    writeFits(folder / "zero.fits", {weightTable({{0, 0, 0}})});
    writeFits(folder / "nan.fits", {weightTable({{0, 0, 0.5}, {1, 0, NAN}})});
    writeFits(folder / "heavy.fits", {weightTable({{0, 0, 0.5}, {1, 0, 0.50001}})});
    writeFits(folder / "pixel.fits", {weightTable({{36, 0, 0.5}})});
    writeFits(folder / "grade.fits", {weightTable({{0, 3, 0.5}})});
    writeFits(folder / "long.fits", {weightTable(std::vector<Weight>(109, {0, 0, 0.001}))});
    writeFits(folder / "other.fits", {weightTable({{0, 0, 1}}).key("INSTRUME", "ZRP")});
    writeFits(folder / "mission.fits", {weightTable({{0, 0, 1}}).key("TELESCOP", "OTHER")});
    writeFits(folder / "bins.fits", {areaTable({1.25, 1.75, 2.25, 2.75})});
    // Off by 0.0000005 keV: the number of bins agrees, but the edges must count as different.
    writeFits(folder / "shifted.fits", {areaTable({1.25, 1.75, 2.2500005})});
    writeFits(folder / "gap.fits", {areaTable({1.25, 1.75}).row({1.75, 2.25, NAN})});
    writeFits(folder / "single.fits", {lineSigma({0}), lineTau({0})});
    // Energies have to rise from row to row, and 4 after 5 breaks that.
    writeFits(folder / "falling.fits", {lineSigma(), lineTau({0, 5, 4, 10000})});
    writeFits(folder / "empty.fits", {lineSigma({}), lineTau({})});
    // The NaN spreads to the widths of all pixels, as they are sums with it, so the message names
    // pixel 7 because the case selects it.
    writeFits(folder / "widths.fits", {lineSigma({0, 10000}, NAN)});
    writeFits(folder / "range.fits", {lineSigma().key("RANGELOW", -1.0)});
    // With pixel=40 and zero.fits two things are wrong, and the message has to be about the pixel,
    // so that check comes first. With eminin=9000 the bins run from 9000 to 10500 eV, far above
    // the 3000 channels of 1 eV, so the response isn't complete within them.
    const struct {
        Arguments changes;
        const char* message;
    } cases[] = {
        {{"pixel=40", "infile=zero.fits"}, "Error: invalid pixel number"},
        {{"resol=Q"}, "Error: invalid resolution"},
        {{"whichrmf=XL"}, "Error: invalid rmf size"},
        {{"time=now"}, "time parameter should be of the form YYYY-MM-DDThh:mm:ss, not now"},
        {{"dein=0"}, "dein parameter should be a positive"},
        {{"deout=0"}, "deout parameter should be a positive"},
        {{"nchanout=0.5"}, "The number of output energy channels is less than one"},
        {{"infile=zero.fits"}, "All weights in zero.fits are 0"},
        {{"infile=nan.fits"}, "Invalid entry in rmf weighting table."},
        {{"infile=pixel.fits"}, "Invalid entry in rmf weighting table."},
        {{"infile=grade.fits"}, "Invalid entry in rmf weighting table."},
        {{"infile=heavy.fits"}, "sum of weights in weighting file must be <= 1"},
        {{"infile=long.fits"}, "number of rows in QMVFRAC extension is above 108"},
        {{"infile=other.fits"}, "INSTRUME keyword in input weighting factor file is invalid."},
        {{"infile=mission.fits"}, "TELESCOP keyword in input weighting factor file is invalid."},
        {{"outrsp=yes", "rspfile=out.rsp", "arffile=bins.fits"}, "grid sizes are not equal"},
        {{"outrsp=yes", "rspfile=out.rsp", "arffile=shifted.fits"}, "grids are not the same"},
        {{"outrsp=yes", "rspfile=out.rsp", "arffile=gap.fits"}, "no SPECRESP in row 3"},
        {{"outrsp=yes", "rspfile=out.rmf"}, "out.rmf"},
        {{"outfile=!cal.fits"}, "cal.fits"},
        {{"rmfsigma=single.fits"}, "LINESIGMA of single.fits"},
        {{"rmftau=falling.fits"}, "LINETAU of falling.fits"},
        {{"rmfsigma=empty.fits"}, "Sigma QUIRN file empty.fits has no data"},
        {{"rmftau=empty.fits"}, "Tau QUIRN file empty.fits has no data"},
        {{"rmfsigma=widths.fits", "pixel=7"}, "PIXEL7 of the LINESIGMA table has no width"},
        {{"rmfsigma=range.fits"}, "RANGELOW of range.fits should not be negative"},
        {{"eminin=9000"}, "response matrix is not properly normalized"},
    };
    // A refused run has to leave an existing output alone, although !out.rmf permits replacing it.
    // The calibration file is compared too, since one case names it as the output.
    writeText(folder / "out.rmf", "old");
    const std::string calibration = readText(folder / "cal.fits");
    for (const auto& [changes, message] : cases) {
        expectError(changes, message);
        EXPECT_EQ(readText(folder / "out.rmf"), "old") << message;
    }
    EXPECT_EQ(readText(folder / "cal.fits"), calibration);
}
