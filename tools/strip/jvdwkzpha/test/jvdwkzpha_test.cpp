#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <filesystem>

#include "testdata/occurrences.h"
#include "testdata/stripcalibration.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::NanSensitiveFloatEq;
using testing::Not;
using testing::Pointwise;

namespace {

using Numbers = std::vector<double>;

/// Pulse height / 10 up to 100, then 5 keV more, for the readouts 0 to 9; times the factor.
FitsTable gainTable(const char* extension, const std::string& family, double factor = 1) {
    FitsTable table(extension,
                    {{"READOUT_ID_RMAP", "1I"}, {"LOW", "1D"}, {"HIGH", "1D"}, {"COEF", "4D"}});
    table.key("INSTRUME", family == "WKZ" ? "WKZ1" : "JVD1");
    table.key("DETNAM", family == "WKZ" ? "QK1" : "CAMERA");
    for (int readout = 0; readout < 10; ++readout) {
        table.row({readout, -5, 100, Numbers{0, 0.1 * factor, 0, 0}});
        table.row({readout, 100, 1023, Numbers{5 * factor, 0.1 * factor, 0, 0}});
    }
    return table;
}

/// A signal of an ASIC of its own.
EventValues occurrence(int readout, int pha, int commonMode, EventValues others = {}) {
    others.insert({{"NUM_ASIC", 1},
                   {"ASIC_ID", 0},
                   {"NUM_READOUT", 1},
                   {"ASIC_CMN", commonMode},
                   {"READOUT_ID_RMAP", readout},
                   {"PHA", pha},
                   {"EPI", 77},
                   {"STATUS", bitCell(8, {5})}});
    return others;
}

class JvdwkzphaTest : public ToolTest {
protected:
    JvdwkzphaTest()
        : ToolTest("jvdwkzpha", {"infile=in.fits", "outfile=!out.fits", "gainfile=gain.fits",
                                 "badpixfile=badpix.fits", "randomize=no", "outnsubcol=yes"}) {}
    void write(const std::vector<EventValues>& rows, const std::string& family = "JVD") {
        writeStripCalibration(folder.path(), family);
        writeFits(folder / "gain.fits",
                  {gainTable("GAIN", family), gainTable("ALTGAIN", family, 10)});
        writeFits(folder / "in.fits",
                  {family == "JVD" ? imagerOccurrences(rows) : comptonOccurrences(rows)});
    }
    Numbers output(const std::string& column) {
        return readColumn(folder / "out.fits", "EVENTS", column);
    }
};

}  // namespace

TEST_F(JvdwkzphaTest, GivesSignalsTheirEnergies) {
    const auto rejected = bitCell(32, {1});
    const struct {
        const char* kind;
        EventValues row;
        double energy, height;
        std::vector<int> status;  ///< counted from 1
    } cases[] = {
        {"ordinary", occurrence(3, 50, 20), 3, 30, {}},
        {"where intervals meet", occurrence(3, 120, 20), 12.5, 100, {}},
        {"above", occurrence(3, 1023, 20), 105.3, 1003, {}},
        {"below the common mode", occurrence(3, 17, 20), -0.3, -3, {3}},
        {"below the gain function", occurrence(3, 10, 20), NAN, -10, {3, 4}},
        {"without gain function", occurrence(10, 50, 20), NAN, 30, {4}},
        {"unknown channel", occurrence(2000, 50, 20), NAN, 0, {1}},
        {"too high", occurrence(3, 1024, 20), NAN, 0, {2}},
        {"negative", occurrence(3, -1, 20), NAN, 0, {2}},
        {"rejected", occurrence(3, 50, 20, {{"PROC_STATUS", rejected}}), 0, 0, {}},
    };
    std::vector<EventValues> rows;
    Numbers energies, heights, status;
    for (const auto& item : cases) {
        rows.push_back(item.row);
        energies.push_back(item.energy);
        heights.push_back(item.height);
        const Numbers bits = bitCell(8, item.status);
        status.insert(status.end(), bits.begin(), bits.end());
    }
    write(rows);
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("EPI"), Pointwise(NanSensitiveFloatEq(), energies));
    EXPECT_EQ(output("PHA_NSUB"), heights);
    EXPECT_EQ(output("STATUS"), status);
    for (const char* line : {"Loadded GAIN for INSTRUME=JVD1 DETNAM=CAMERA\n", "Input rows:   10\n",
                             "Processed: 9\n", "Good:   3\n", "Bad:    6\n", "PROC_STATUS: 1\n",
                             "bad or noisy:                           1\n",
                             "valid range:                            2\n",
                             "less than zero:               2\n", "gain function domain: 2\n"})
        EXPECT_THAT(result.out, HasSubstr(line));
    EXPECT_THAT(result.out, Not(HasSubstr("Alternative gain")));
}

TEST_F(JvdwkzphaTest, TakesTheOtherGainWhereAComptonAsicDidNotTrigger) {
    const auto asic = [](int id, const std::vector<int>& flags, int pha = 50) {
        EventValues row = occurrence(3, pha, 20, {{"FLAG_TRIGPAT", bitCell(31, flags)}});
        row.insert_or_assign("ASIC_ID", id);
        return row;
    };
    EventValues checked = asic(0, {1});
    checked.insert({"FLAG_LCHK", 1});
    // The flags 1, 10, 25 are the bits 0, 9 and 24.
    const struct {
        EventValues row;
        double energy;
        std::vector<int> status;
    } cases[] = {
        {asic(0, {1}), 3, {}},     {asic(7, {2}), 30, {7}},
        {asic(8, {2}), 3, {}},     {asic(290, {1}), 30, {7}},
        {asic(290, {10}), 3, {}},  {asic(300, {1}), 3, {}},
        {asic(823, {1}), 30, {7}}, {asic(823, {25}), 3, {}},
        {asic(1024, {2}), 3, {}},  {asic(0, {1}, 1022), 105.2, {6}},
        {checked, 3, {6}},
    };
    std::vector<EventValues> rows;
    Numbers energies, status;
    for (const auto& item : cases) {
        rows.push_back(item.row);
        energies.push_back(item.energy);
        const Numbers bits = bitCell(8, item.status);
        status.insert(status.end(), bits.begin(), bits.end());
    }
    write(rows, "WKZ");
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("EPI"), Pointwise(NanSensitiveFloatEq(), energies));
    EXPECT_EQ(output("STATUS"), status);
    EXPECT_THAT(
        result.out,
        AllOf(HasSubstr("Good:   11\n"), HasSubstr("Length check:          2\n"),
              HasSubstr("Alternative gain used: 3\n"), HasSubstr("Ordinary gain used:    8\n")));
}

TEST_F(JvdwkzphaTest, StaysWithinDamagedRows) {
    const auto damaged = [](int asics, Numbers counts, Numbers readouts, Numbers pulses) {
        return EventValues{{"NUM_ASIC", asics},           {"ASIC_ID", Numbers(counts.size())},
                           {"NUM_READOUT", counts},       {"ASIC_CMN", Numbers(counts.size())},
                           {"READOUT_ID_RMAP", readouts}, {"PHA", pulses}};
    };
    const struct {
        const char* kind;
        EventValues row;
        Numbers energies;
        const char* message;
    } cases[] = {
        {"good", damaged(2, {1, 2}, {1, 2, 3}, {10, 20, 30}), {1, 2, 3}, ""},
        {"more counted",
         damaged(2, {1, 20000}, {1, 2, 3}, {10, 20, 30}),
         {1, 2, 3},
         "20001 (from NUM_READOUT) != 3"},
        {"fewer counted",
         damaged(2, {1, 1}, {1, 2, 3}, {10, 20, 30}),
         {1, 2, 0},
         "2 (from NUM_READOUT) != 3"},
        {"negative count",
         damaged(2, {-2, 3}, {1, 2, 3}, {10, 20, 30}),
         {1, 0, 0},
         "1 (from NUM_READOUT) != 3"},
        {"fewer ASICs",
         damaged(5, {1, 1}, {1, 2, 3}, {10, 20, 30}),
         {1, 2, 0},
         "Row 4 failed length check"},
        {"fewer pulses", damaged(2, {1, 2}, {1, 2, 3}, {10}), {1}, "3 (from NUM_READOUT) != 1"},
    };
    std::vector<EventValues> rows;
    Numbers energies;
    for (const auto& item : cases) {
        rows.push_back(item.row);
        energies.insert(energies.end(), item.energies.begin(), item.energies.end());
    }
    write(rows);
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("EPI"), Pointwise(NanSensitiveFloatEq(), energies));
    for (const auto& item : cases) EXPECT_THAT(result.err, HasSubstr(item.message)) << item.kind;
    EXPECT_THAT(result.out, AllOf(HasSubstr("Good:   1\n"), HasSubstr("Bad:    5\n")));
}

TEST_F(JvdwkzphaTest, SpreadsPulseHeightsAsTheSeedSays) {
    write(std::vector<EventValues>(50, occurrence(3, 50, 20)));
    const std::vector<std::string> seeded = {"randomize=yes", "seed=3"};
    ASSERT_EQ(run(seeded).status, 0);
    const Numbers first = output("EPI");
    EXPECT_THAT(first, Each(AllOf(testing::Ge(2.95F), testing::Le(3.05F))));
    EXPECT_LT(*std::ranges::min_element(first), 2.97);
    EXPECT_GT(*std::ranges::max_element(first), 3.03);
    EXPECT_THAT(output("PHA_NSUB"), Each(30));
    ASSERT_EQ(run(seeded).status, 0);
    EXPECT_EQ(output("EPI"), first);
}

TEST_F(JvdwkzphaTest, FindsTheCalibrationOfItsInput) {
    write({occurrence(3, 50, 20)});
    writeFits(folder / "in.fits", {imagerOccurrences({occurrence(3, 50, 20)})
                                       .key("INSTRUME", "jvd1")
                                       .key("DETNAM", "camera")
                                       .key("DATAMODE", "NONE")});
    const auto database = writeCalibrationDatabase(
        folder.path(),
        {{"gain.fits", "QORVAN", "JVD1", "GAIN"}, {"badpix.fits", "QORVAN", "JVD1", "BADPIX"}});
    const ProgramResult result =
        run({"gainfile=QUIRN", "badpixfile=QUIRN", "datamode=CAMERA_NORMAL1", "outnsubcol=no"},
            database);
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("EPI"), ElementsAre(3));
    EXPECT_THAT(columnNames(folder / "out.fits", "EVENTS"), Not(testing::Contains("PHA_NSUB")));
    EXPECT_THAT(run({"datamode=none"}).err, HasSubstr("expecting underscore character"));
}

TEST_F(JvdwkzphaTest, ReplacesTheHeightsOfAnEarlierRun) {
    write({occurrence(3, 50, 20)});
    ASSERT_EQ(run().status, 0);
    const std::vector<std::string> columns = columnNames(folder / "out.fits", "EVENTS");
    EXPECT_EQ(*(std::ranges::find(columns, "PHA") + 1), "PHA_NSUB");
    const ProgramResult result = run({"infile=out.fits", "outfile=again.fits"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_EQ(columnNames(folder / "again.fits", "EVENTS"), columns);
}

TEST_F(JvdwkzphaTest, SaysWhatIsWrong) {
    write({{}});
    const auto variant = [this](const char* name, const char* key, const char* value) {
        writeFits(folder / name, {imagerOccurrences({{}}).key(key, value)});
    };
    variant("telescope.fits", "TELESCOP", "OTHER");
    variant("detector.fits", "DETNAM", "QK1");
    variant("unit.fits", "INSTRUME", "JVD2");
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile=telescope.fits"}, "Bad TELESCOP keyword in event file"},
        {{"infile=detector.fits"}, "DETNAM must be CAMERA for JVD"},
        {{"infile=unit.fits"}, "gain.fits has no table GAIN for JVD2 CAMERA"},
        {{"datamode=CAMERA_NORMAL7"}, "badpix.fits has no table BADPIX for JVD1 CAMERA NORMAL7"},
        {{"outfile=!gain.fits"}, "gain.fits is named by the parameters"},
    };
    for (const auto& [changes, message] : cases) {
        expectError(changes, message);
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
    }
}
