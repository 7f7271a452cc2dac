#include <gmock/gmock.h>

#include "testdata/occurrences.h"
#include "testing/tooltest.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

using Numbers = std::vector<double>;

constexpr const char* notSorted = "Input files overlap or are out of TIME order";

class JvdwkzmergeTest : public ToolTest {
protected:
    JvdwkzmergeTest()
        : ToolTest("jvdwkzmerge",
                   {"infile1=first.fits", "infile2=second.fits", "outfile=!out.fits"}) {}
    Numbers output(const std::string& column) {
        return readColumn(folder / "out.fits", "EVENTS", column);
    }
};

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
        EXPECT_THAT(output("READOUT_ID_RMAP"), ElementsAre(5, 6, 6, 7, 3, 4, 4, 5));
        EXPECT_THAT(output("EPI"), ElementsAre(50, 20, 60, 20, 30, 20, 40, 20));
        const Numbers flags = output(column), appended = bitCell(bits, {3});
        EXPECT_EQ(Numbers(flags.begin() + 2 * bits, flags.begin() + 3 * bits), appended);
        EXPECT_EQ(std::stod(*readKey(folder / "out.fits", "EVENTS", "TSTOP")), 2000);
        EXPECT_THAT(run({"infile1=second.fits", "infile2=first.fits"}).out, HasSubstr(notSorted));
    }
}

TEST_F(JvdwkzmergeTest, CopiesTheOtherFileWhenOneIsEmpty) {
    const FitsTable full = imagerOccurrences({occurrence(5)}),
                    empty = comptonOccurrences({}).key("TSTOP", 9000.0);
    writeFits(folder / "first.fits", {empty});
    writeFits(folder / "second.fits", {full});
    ASSERT_EQ(run().status, 0);
    EXPECT_THAT(output("OCCURRENCE_ID"), ElementsAre(5));
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "INSTRUME"), "JVD1");

    writeFits(folder / "first.fits", {imagerOccurrences({})});
    ASSERT_EQ(run({"infile1=second.fits", "infile2=first.fits"}).status, 0);
    EXPECT_THAT(output("OCCURRENCE_ID"), ElementsAre(5));
}

TEST_F(JvdwkzmergeTest, SaysWhyFilesDoNotFit) {
    writeFits(folder / "first.fits", {imagerOccurrences({occurrence(5)}).key("MJDREFI", 56658)});
    writeFits(folder / "second.fits", {imagerOccurrences({occurrence(6)})});
    const auto variant = [this](const char* name, const char* key, const auto& value) {
        writeFits(folder / name, {imagerOccurrences({{}}).key(key, value)});
    };
    variant("unit.fits", "INSTRUME", "JVD2");
    variant("later.fits", "MJDREFI", 56659);
    variant("detector.fits", "DETNAM", "QK1");
    variant("other.fits", "INSTRUME", "QMV");
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile2=unit.fits"}, "INSTRUME keyword values do not match."},
        {{"infile2=detector.fits"}, "DETNAM keyword values do not match."},
        {{"infile2=later.fits"}, "later.fits and the other input count from different dates"},
        {{"infile1=other.fits", "infile2=other.fits"}, "invalid inst value: QMV"},
        {{"outfile=!second.fits"}, "second.fits is named by the parameters"},
        {{"infile2=missing.fits"}, "missing.fits"},
    };
    for (const auto& [changes, message] : cases) {
        expectError(changes, message);
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
    }
    EXPECT_THAT(readColumn(folder / "second.fits", "EVENTS", "OCCURRENCE_ID"), ElementsAre(6));
}
