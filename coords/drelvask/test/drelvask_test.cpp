/*
 * Runs the tool and checks its exit status, its messages, the parameters it saves and the tables
 * it writes. The fixture writes a table of attitudes whose last row is a null attitude; converted
 * columns are compared with those that the table already has for the same attitudes. Other tests
 * vary the alignment file or provoke one error after another.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <regex>

#include "testdata/alignment.h"
#include "testdata/attitudetable.h"
#include "testdata/definition.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsNan;
using testing::Pointwise;

namespace {

struct Drelvask : ToolTest {
    Drelvask() : ToolTest("drelvask", {"inform=QUAT", "outfile=out.fits"}) {
        FitsTable table = attitudeTable({{100, {80, -20, 33}}, {101, {200, 40, 50}}});
        // The null attitude: four zeros as its quaternion, and zeros in both columns of angles.
        table.row({102, std::vector<double>(4), std::vector<double>(3), std::vector<double>(3)});
        writeFits(folder / "att.fits", {table});
    }
    // Finds the value in the tool's parameter file, as the fourth field of its line. A parameter
    // that isn't there leaves the match empty, and stod throws.
    double saved(const std::string& parameter) const {
        const std::string file = readText(folder / "drelvask.par");
        std::smatch value;
        std::regex_search(file, value, std::regex(parameter + ",r,hl,([^,]*),"));
        return std::stod(value[1]);
    }
    /// The two attitudes of a column, without the null one.
    std::vector<double> column(const std::string& file, const std::string& name) const {
        std::vector<double> values = readColumn(folder / file, "ATTITUDE", name);
        // Three rows less the last: of 12 quaternion elements 8 remain, of 9 angles 6.
        values.resize(values.size() / 3 * 2);
        return values;
    }
};

TEST_F(Drelvask, ConvertsOneAttitudeIntoAllForms) {
    std::string quat;
    // to_string keeps six decimals, so the comparisons below have to allow for some rounding. The
    // comma after the last element adds no item.
    for (const double element : quaternionOf({80, -20, 33}))
        quat += std::to_string(2 * element) + ",";  // of any length
    const struct {
        std::string input;
        const char* form;
    } cases[] = {{quat, "inform=quat"},
                 {"440, 110, 57", "inform=Euler"},
                 {"80, -20, 33", "inform=POINTING"}};
    // All three inputs are the same attitude: 440 is 80 and a full turn, 110 is 90 + 20, and 57 is
    // 90 - 33. Each run must therefore save the same numbers.
    for (const auto& [input, form] : cases) {
        const ProgramResult result = run({"input=" + input, form});
        ASSERT_EQ(result.status, 0) << result.out;
        for (const char* line : {"Quaternion     : ", "Euler angles   : ", "Pointing angles: "})
            EXPECT_THAT(result.out, HasSubstr(line)) << form;
        EXPECT_NEAR(saved("quatr"), quaternionOf({80, -20, 33})[3], 1e-5) << form;
        EXPECT_NEAR(saved("eulerphi"), 80, 1e-3) << form;
        EXPECT_NEAR(saved("eulertheta"), 110, 1e-3) << form;
        EXPECT_NEAR(saved("eulerpsi"), 57, 1e-3) << form;
        EXPECT_NEAR(saved("outroll"), 33, 1e-3) << form;
    }
}

TEST_F(Drelvask, ConvertsAColumn) {
    // The forms are given in the reverse of the order into which the tool sorts them, and a blank
    // follows the comma, so this also checks that each name stays with its form.
    ASSERT_EQ(run({"input=att.fits", "outform=pointing,euler", "outcol=AIM, ANGLES"}).status, 0);
    // Both new columns stand right behind QPARAM, the input column, and the one added last, AIM,
    // comes first.
    EXPECT_THAT(columnNames(folder / "out.fits", "ATTITUDE"),
                ElementsAre("TIME", "QPARAM", "AIM", "ANGLES", "EULER", "POINTING"));
    EXPECT_THAT(column("out.fits", "AIM"),
                Pointwise(DoubleNear(1e-9), column("att.fits", "POINTING")));
    EXPECT_THAT(column("out.fits", "ANGLES"),
                Pointwise(DoubleNear(1e-9), column("att.fits", "EULER")));
    // Index 6 is the first angle of the third row, after two rows of 3.
    EXPECT_THAT(readColumn(folder / "out.fits", "ATTITUDE", "AIM")[6], IsNan());

    // In place, into columns that are there.
    const ProgramResult again = run({"input=out.fits", "inform=pointing", "incol=AIM",
                                     "outform=QUAT", "outcol=QPARAM", "clobber=yes"});
    ASSERT_EQ(again.status, 0) << again.out;
    EXPECT_THAT(column("out.fits", "QPARAM"),
                Pointwise(DoubleNear(1e-12), column("att.fits", "QPARAM")));
    // Index 8 begins the third row of 4 elements; the NaN pointing has become a NaN quaternion.
    EXPECT_THAT(readColumn(folder / "out.fits", "ATTITUDE", "QPARAM")[8], IsNan());

    fitsfile* file = nullptr;
    int status = 0, data = 0, header = 0;
    fits_open_table(&file, (folder / "out.fits").c_str(), READONLY, &status);
    // CFITSIO answers 1 for a sum that is right, 0 for one that is absent and -1 for a wrong one.
    fits_verify_chksum(file, &data, &header, &status);
    fits_close_file(file, &status);
    EXPECT_THAT((std::vector{status, data, header}), ElementsAre(0, 1, 1));
}

TEST_F(Drelvask, TakesAlignmentsFromFilesOfEitherKind) {
    Definition definition = ccdDefinition();
    addAlignment(definition[0], 0, 10);
    writeFits(folder / "ccd.teldef", definition);
    writeFits(folder / "align.fits", {alignmentHeader(0, 10)});
    FitsTable unnamed;
    writeFits(folder / "unnamed.fits", {addAlignment(unnamed, 0, 10)});
    for (const char* name : {"ccd.teldef", "align.fits", "unnamed.fits"}) {
        ASSERT_EQ(run({"input=80,110,57", "inform=euler", std::string("alignfile=") + name}).status,
                  0);
        // The first test has roll 33 for these angles; the alignment made with 10 takes that much
        // off, and 33 - 10 = 23.
        EXPECT_NEAR(saved("outroll"), 23, 1e-9) << name;
    }
    ASSERT_EQ(run({"input=80,110,57", "inform=euler", "alignfile="}).status, 0);
    // An empty name counts as NONE, with which the roll is 327, that is 360 - 33.
    EXPECT_NEAR(saved("outroll"), 327, 1e-9);
}

TEST_F(Drelvask, SaysWhatIsWrong) {
    writeFits(folder / "align.fits", {alignmentHeader()});
    // The third column is EULER, behind TIME and QPARAM.
    writeFits(folder / "rad.fits", {attitudeTable({{0, {80, -20}}}).key("TUNIT3", "rad")});
    const std::vector<std::string> file{"input=att.fits", "outform=EULER", "outcol=ANGLES"};
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"input=0,0,0,0"}, "The input quaternion is the zero quaternion"},
        {{"input=10,122,0", "inform=POINTING"}, "declination is not from -90 to 90"},
        {{"input=1,2", "inform=EULER"}, "Cannot understand input value \"1,2\". Quitting."},
        {{"input=1,2,3", "inform=MATRIX"}, "Input attitude format 'MATRIX' is not valid."},
        {withChanges(file, {"input=none.fits"}), "input file none.fits does not exist."},
        {withChanges(file, {"outform=EULER,euler", "outcol=A,B"}), "'euler' is duplicated in the"},
        {withChanges(file, {"outform=EULER,POINTING", "outcol=A,a"}), "'a' is duplicated in the"},
        {withChanges(file, {"outform=QUAT,EULER,POINTING", "outcol=A,B,C"}), "Too many items in"},
        {withChanges(file, {"outcol=A,B"}), "does not match the number of formats"},
        {withChanges(file, {"outform=quat"}), "'quat' cannot be the same as the input format."},
        {withChanges(file, {"outcol=qparam"}), "'qparam' cannot be the same as the input column"},
        {withChanges(file, {"outcol=TIME"}), "'TIME' exists but is of the wrong vector type"},
        {withChanges(file, {"incol=EULER"}), "Input attitude column EULER has vectors of 3"},
        {withChanges(file, {"attext=OTHER"}), "OTHER"},
        {withChanges(file, {"input=rad.fits", "inform=EULER", "incol=EULER", "outform=QUAT"}),
         "rad.fits: EULER must be in deg, not rad"},
        {withChanges(file, {"input=rad.fits", "outcol=EULER"}), "EULER must be in deg, not rad"},
        {withChanges(file, {"outform=POINTING", "alignfile=none.fits"}), "none.fits"},
        {withChanges(file, {"outfile=align.fits", "alignfile=align.fits", "clobber=yes"}),
         "alignfile align.fits cannot be the same file as the output file."},
        {withChanges(file, {"outfile=align.fits"}),
         "Output file align.fits already exists, and clobber is disabled."},
        {withChanges(file, {"outfile=att.fits"}), "they refer to the same file, and clobber"},
    };
    for (const auto& [changes, message] : cases) {
        // The changes of a case are laid over this alignfile, so a case may name its own.
        const ProgramResult result = run(withChanges({"alignfile=STANDARD"}, changes));
        EXPECT_EQ(result.status, 1) << message;
        EXPECT_THAT(result.out, HasSubstr("drelvask error: Quitting due to problems")) << message;
        EXPECT_THAT(result.out, HasSubstr(message));
    }
    // Some cases fail only after the copy is made, such as the one with outcol=TIME; they must
    // leave nothing behind either.
    EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
    EXPECT_FALSE(std::filesystem::exists(folder / "out.fits.tmp"));
}

}  // namespace
