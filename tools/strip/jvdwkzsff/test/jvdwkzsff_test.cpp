/*
 * Runs the tool on small FITS files made for each test and compares its columns, log and errors
 * with expected ones. Packer builds the raw data bit by bit from Blocks, as the inverse of the
 * decoder, so both must agree on the order and widths of the fields. In the fixture, write makes
 * the input and its calibration, run starts the tool on them, and output reads a column of the
 * result with the cells of all rows strung together, so that a row with an empty list leaves no
 * trace in it.
 */
#include <gmock/gmock.h>

#include <filesystem>
#include <map>
#include <random>

#include "testdata/occurrences.h"
#include "testdata/stripcalibration.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

using Numbers = std::vector<double>;

/// What an ASIC of either camera sends.
struct Block {
    int asic = 0;
    // A map, so that pulses are packed in ascending order of channels, as the data have them, and
    // a channel occurs once.
    std::map<int, int> pulses = {};  ///< by channel
    int reference = 100, commonMode = 120;
    bool isTriggered = true, isUpset = false;
};

class Packer {
public:
    explicit Packer(bool isWKZ) : isWKZ_(isWKZ) {}

    // Writes the fields in the order of the data. Earlier blocks already end at a multiple of 16
    // bits, so filling up the whole string fills up this block.
    void add(const Block& block) {
        append(block.asic, isWKZ_ ? 12 : 8);
        if (!isWKZ_) append(0, 3);
        append(1, 1);
        append(1, 1);
        append(block.isTriggered, 1);
        append(block.isUpset, 1);
        append(1, 1);
        for (int channel = 0; channel < (isWKZ_ ? 64 : 32); ++channel)
            append(block.pulses.contains(channel), 1);
        append(1, 1);
        append(block.reference, 10);
        for (const auto& [channel, pulse] : block.pulses) append(pulse, 10);
        append(block.commonMode, 10);
        append(1, 1);
        while (bits_.size() % 16 != 0) bits_.push_back(0);
    }
    void flip(int bit) { bits_[bit] = !bits_[bit]; }
    Numbers bytes() const {
        Numbers result((bits_.size() + 31) / 32 * 4);
        // Bit 11 goes to byte 0 + 3 - 1 = 2 with the value 1 << 3: words begin with their highest
        // byte, while bits run from the lowest.
        for (size_t bit = 0; bit < bits_.size(); ++bit)
            result[bit / 32 * 4 + 3 - bit % 32 / 8] += bits_[bit] << bit % 8;
        return result;
    }

private:
    void append(int number, int width) {
        for (int bit = 0; bit < width; ++bit) bits_.push_back(number >> bit & 1);
    }
    const bool isWKZ_;
    std::vector<int> bits_;
};

EventValues occurrence(bool isWKZ, const std::vector<Block>& blocks) {
    Packer packer(isWKZ);
    for (const Block& block : blocks) packer.add(block);
    return {{"NUM_ASIC", blocks.size()}, {"RAW_ASIC_DATA", packer.bytes()}};
}

EventValues with(EventValues values, const EventValues& changes) {
    for (const auto& [column, cell] : changes) values.insert_or_assign(column, cell);
    return values;
}

class JvdwkzsffTest : public ToolTest {
protected:
    JvdwkzsffTest()
        : ToolTest("jvdwkzsff",
                   {"infile=in.fits", "outfile=!out.fits", "remapfile=remapping.fits"}) {}
    void write(const std::vector<EventValues>& rows, const std::string& family = "JVD") {
        // Calibration files come along with each input, so a test with a remapping table of its
        // own must write it after this.
        writeStripCalibration(folder.path(), family);
        writeFits(folder / "in.fits",
                  {family == "JVD" ? imagerOccurrences(rows) : comptonOccurrences(rows)});
    }
    Numbers output(const std::string& column) {
        return readColumn(folder / "out.fits", "EVENTS", column);
    }
};

}  // namespace

TEST_F(JvdwkzsffTest, UnpacksABlock) {
    // The bytes form the words 0x0004B805, 0x60C90000 and 0x00008F09. Of the first, 05 is the
    // ASIC, B8 the filler 000 and the bits 1, 1, 1, 0, 1, and 4 the flag of channel 2. The second
    // begins with the flag's upper half; 0x60C9 has the CM bit, the reference 100 and the lower
    // five bits of the pulse height, 12. The third goes on with 9, so the height is 9 * 32 + 12 =
    // 300, then come 120 and the stop bit.
    write(
        {{{"NUM_ASIC", 1},
          {"RAW_ASIC_DATA", Numbers{0x00, 0x04, 0xB8, 0x05, 0x60, 0xC9, 0, 0, 0, 0, 0x8F, 0x09}}}});
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.out, HasSubstr("good table rows = 1; number of bad table rows = 0\n"));
    const std::map<std::string, double> expected = {
        {"ASIC_ID", 5},    {"ASIC_ID_RMAP", 6},     {"READOUT_FLAG", 4}, {"NUM_READOUT", 1},
        {"ASIC_REF", 100}, {"ASIC_CMN", 120},       {"READOUT_ID", 2},   {"READOUT_ASIC_ID", 5},
        {"PHA", 300},      {"READOUT_ID_RMAP", 162}};
    for (const auto& [column, value] : expected)
        EXPECT_THAT(output(column), ElementsAre(value)) << column;
    EXPECT_EQ(output("ASIC_CHIP"), bitCell(40, {1}));
    EXPECT_EQ(output("ASIC_TRIG"), bitCell(40, {1}));
    EXPECT_EQ(output("ASIC_SEU"), bitCell(40));

    // A channel may be without a number after remapping.
    writeFits(folder / "remapping.fits", {imagerRemapping().key("TNULL4", 162)});
    EXPECT_THAT(run().out, HasSubstr("good table rows = 1;"));
    EXPECT_THAT(output("READOUT_ID_RMAP"), ElementsAre(-999));
    EXPECT_THAT(output("PHA"), ElementsAre(300));
}

TEST_F(JvdwkzsffTest, UnpacksWhatTheCamerasPack) {
    std::mt19937 random(5);
    for (const std::string family : {"JVD", "WKZ"}) {
        const bool isWKZ = family == "WKZ";
        // Numbers go up to 39 * 3 = 117 for JVD and 39 * 100 = 3900 for WKZ, so they fit a signed
        // byte and 12 bits, and those in between are missing from the table.
        const int asics = 40, step = isWKZ ? 100 : 3, channels = isWKZ ? 64 : 32;
        FitsTable remapping("REMAPPING", {{"ASIC_ID", "1I"},
                                          {"READOUT_ID", "1I"},
                                          {"ASIC_ID_RMAP", "1I"},
                                          {"READOUT_ID_RMAP", "1I"},
                                          {"LAYER", "1I"}});
        remapping.key("INSTRUME", family);
        for (int i = 0; i < asics * channels; ++i)
            remapping.row({i / channels * step, i % channels, i / channels + 1, i, 0});
        std::vector<EventValues> rows;
        std::map<std::string, Numbers> expected;
        for (int row = 0; row < 40; ++row) {
            std::vector<Block> blocks(random() % 7);
            for (Block& block : blocks) {
                block = {.asic = static_cast<int>(random() % asics) * step,
                         .reference = static_cast<int>(random() % 1024),
                         .commonMode = static_cast<int>(random() % 1024)};
                unsigned long long pattern = 0;
                // Drawing a channel twice overwrites its pulse, so the expected counts come from
                // the map, not from the draws.
                for (int i = random() % 5; i > 0; --i)
                    block.pulses[random() % channels] = random() % 1024;
                for (const auto& [channel, pulse] : block.pulses) {
                    pattern |= 1ULL << channel;
                    expected["READOUT_ASIC_ID"].push_back(block.asic);
                    expected["READOUT_ID"].push_back(channel);
                    expected["READOUT_ID_RMAP"].push_back(block.asic / step * channels + channel);
                    expected["PHA"].push_back(pulse);
                }
                expected["ASIC_ID"].push_back(block.asic);
                // The decoder looks an ASIC up by its signals, so without any its remapped number
                // stays 0.
                expected["ASIC_ID_RMAP"].push_back(block.pulses.empty() ? 0
                                                                        : block.asic / step + 1);
                expected["READOUT_FLAG"].push_back(static_cast<long long>(pattern));
                expected["NUM_READOUT"].push_back(block.pulses.size());
                expected["ASIC_REF"].push_back(block.reference);
                expected["ASIC_CMN"].push_back(block.commonMode);
            }
            rows.push_back(occurrence(isWKZ, blocks));
        }
        write(rows, family);
        writeFits(folder / "remapping.fits", {remapping});
        const ProgramResult result = run();
        ASSERT_EQ(result.status, 0) << result.err;
        EXPECT_THAT(result.out, HasSubstr("good table rows = 40;"));
        for (const auto& [column, values] : expected) EXPECT_EQ(output(column), values) << column;
    }
}

TEST_F(JvdwkzsffTest, SaysWhichBitIsWrong) {
    // Positions for the block packed below, whose two pulses take 20 bits. JVD has 16 header bits,
    // the flag at 16 to 47, CM at 48, the reference from 49, pulses from 59, common mode from 79,
    // stop at 89 and filler at 90 to 95. WKZ's header is one bit longer and its flag 32 bits,
    // which puts CM at 81 and stop at 122.
    const struct {
        std::string family;
        int bit;
        const char* message;
    } cases[] = {
        {"JVD", 8, ": filler bit bad\n"},
        {"JVD", 11, ": start bit bad\n"},
        {"JVD", 12, ": asic_chip[0] bit bad\n"},
        {"JVD", 15, ": DM bit bad\n"},
        {"JVD", 48, ": CM bit bad\n"},
        {"JVD", 89, ": stop bit[0] bad\n"},
        {"JVD", 95, ": end filler[0] bad\n"},
        {"WKZ", 12, ": start bit bad\n"},
        {"WKZ", 13, ": asic_chip[0] bit bad\n"},
        {"WKZ", 16, ": DM bit bad\n"},
        {"WKZ", 81, ": CM bit bad\n"},
        {"WKZ", 122, ": stop bit[0] bad\n"},
        {"WKZ", 123, ": end filler[0] bad\n"},
        {"JVD", 14, ": (JVD) asic_seu[0] bit is set\n"},
        {"WKZ", 15, ": (WKZ) asic_seu[0] bit is set\n"},
    };
    for (const std::string family : {"JVD", "WKZ"}) {
        std::vector<EventValues> rows;
        std::vector<std::string> messages;
        for (const auto& wrong : cases) {
            if (wrong.family != family) continue;
            Packer packer(family == "WKZ");
            packer.add({.asic = 3, .pulses = {{1, 500}, {7, 600}}});
            packer.flip(wrong.bit);
            // Taken before the row is added, so the size is the number it will have, counted from
            // 0.
            messages.push_back("Row " + std::to_string(rows.size()) + wrong.message);
            rows.push_back({{"NUM_ASIC", 1}, {"RAW_ASIC_DATA", packer.bytes()}});
        }
        write(rows, family);
        const ProgramResult result = run();
        ASSERT_EQ(result.status, 0) << result.err;
        for (const std::string& message : messages) EXPECT_THAT(result.out, HasSubstr(message));
        const std::string count = std::to_string(rows.size());
        EXPECT_THAT(result.out,
                    AllOf(HasSubstr("good table rows = 0; number of bad table rows = " + count),
                          HasSubstr("bad format                      = " + count)));
        // A wrong bit spoils the verdict, not the signals: both pulses of each row are still
        // written.
        EXPECT_EQ(output("PHA").size(), 2 * rows.size());
    }
}

TEST_F(JvdwkzsffTest, AcceptsAnUpsetThatItsLayerReports) {
    // flag is counted from 1 and layers from 0, so flag 3 reports an upset in layer 2.
    const auto upset = [](int asic, int flag) {
        return with(occurrence(false, {{.asic = asic, .isUpset = true}}),
                    {{"FLAG_SEU", bitCell(5, {flag})}});
    };
    // ASIC 17 reads layer 2; 200, a negative signed byte, isn't in the remapping table.
    write({upset(17, 3), upset(17, 2), upset(200, 3)});
    // The third row has no signals, so nothing but the check of its upset looks the ASIC up: it
    // has a bad format, but no remapping problem.
    const ProgramResult result = run();
    EXPECT_THAT(result.out,
                AllOf(HasSubstr("good table rows = 1;"), HasSubstr("but flag_seu[2] is not set\n"),
                      HasSubstr("but flag_seu[-999] is not set\n"),
                      HasSubstr("bad format                      = 2\n")));
    EXPECT_THAT(output("ASIC_ID"), ElementsAre(17, 17, 200));

    write({with(occurrence(true, {{.isUpset = true}}), {{"FLAG_SEU", 1}})}, "WKZ");
    EXPECT_THAT(run().out, HasSubstr("good table rows = 1;"));
}

TEST_F(JvdwkzsffTest, KeepsWhatCanBeReadOfBadRows) {
    const Block first{.asic = 1, .pulses = {{0, 10}, {31, 20}}},
        second{.asic = 2, .pulses = {{5, 30}}};
    // An ASIC with the number 40 isn't in the remapping table.
    const Block unknown{.asic = 40, .pulses = {{3, 1}, {4, 1}}};
    const EventValues good = occurrence(false, {first, second});
    // Bit 11 is the start bit of the first block, so the row has a format fault before the lookup
    // fails in the second.
    Packer lateFault(false);
    for (const Block& block : {first, unknown}) lateFault.add(block);
    lateFault.flip(11);
    // Decoding writes an ASIC's number and its count of channels before it looks them up, which is
    // why 40 and its 2 appear without pulses; the ASIC after it stays 0. Missing data read as
    // zeros, so the row that is too short shows two ASICs 0 without channels.
    const struct {
        const char* kind;
        EventValues row;
        Numbers asics, readouts, pulses;
    } cases[] = {
        {"good", good, {1, 2}, {2, 1}, {10, 20, 30}},
        {"rejected", with(good, {{"PROC_STATUS", bitCell(32, {1})}}), {}, {}, {}},
        {"unknown ASIC",
         occurrence(false, {first, second, unknown, first}),
         {1, 2, 40, 0},
         {2, 1, 2, 0},
         {10, 20, 30}},
        {"wrong start and unknown ASIC",
         {{"NUM_ASIC", 2}, {"RAW_ASIC_DATA", lateFault.bytes()}},
         {1, 40},
         {2, 2},
         {10, 20}},
        {"data too short", with(good, {{"RAW_ASIC_DATA", Numbers{}}}), {0, 0}, {0, 0}, {}},
        {"data without ASICs", with(good, {{"NUM_ASIC", 0}}), {}, {}, {}},
        {"neither", {}, {}, {}, {}},
        {"too many ASICs", with(good, {{"NUM_ASIC", 41}}), {}, {}, {}},
        {"half a word", with(good, {{"RAW_ASIC_DATA", Numbers(13)}}), {}, {}, {}},
    };
    std::vector<EventValues> rows;
    Numbers asics, readouts, pulses;
    for (const auto& item : cases) {
        rows.push_back(item.row);
        asics.insert(asics.end(), item.asics.begin(), item.asics.end());
        readouts.insert(readouts.end(), item.readouts.begin(), item.readouts.end());
        pulses.insert(pulses.end(), item.pulses.begin(), item.pulses.end());
    }
    write(rows);
    const ProgramResult result = run();
    ASSERT_EQ(result.status, 0) << result.err;
    // Rows count from 0. Of the 7 bad ones, 1 was rejected, 5 have a bad format and 2 a remapping
    // problem, with row 3 among both. Row 5 holds 96 + 80 = 176 bits, in whole words 24 bytes, of
    // which none is read.
    for (const char* line :
         {"good table rows = 2; number of bad table rows = 7\n",
          "bad format                      = 5\n", "remapping problem               = 2\n",
          "Row 2: remapping info retrieval bad\n", "Row # 5:   Processed = 0   Expected = 24\n",
          "Row 7: NUM_ASIC is 41", "Row 8: RAW_ASIC_DATA has 13 bytes\n"})
        EXPECT_THAT(result.out, HasSubstr(line));

    EXPECT_EQ(output("ASIC_ID"), asics);
    EXPECT_EQ(output("NUM_READOUT"), readouts);
    EXPECT_EQ(output("PHA"), pulses);
}

/// What the last list lacks was taken from the first one that had been unpacked.
TEST_F(JvdwkzsffTest, RefusesListsThatAreCutShort) {
    const EventValues good = occurrence(false, {{.asic = 1, .pulses = {{0, 10}}}});
    write({good, good});
    // One pulse makes a block of 80 bits, stored as 12 bytes; the second row then claims 16.
    stretchList(folder / "in.fits", "EVENTS", "RAW_ASIC_DATA", 2, 12, 16);
    expectError({}, "in.fits is damaged: lists of its EVENTS reach beyond their end");
}

TEST_F(JvdwkzsffTest, FindsTheRemappingOfTheCamera) {
    write({occurrence(false, {{.asic = 1, .pulses = {{0, 10}}}})});
    FitsTable remapping = imagerRemapping();
    // jvd in lower case must match the family too. The added entry for ASIC 1, channel 0 must lose
    // against the table's own, or 999 would come out instead of 32.
    remapping.key("INSTRUME", "jvd").row({1, 0, 9, 999, 0, 0, 0});  // the first row counts
    // The camera's table comes first, so that the database's extension 2 decides which is taken.
    writeFits(folder / "remapping.fits", {comptonRemapping(), remapping});
    const auto database = writeCalibrationDatabase(folder.path(), {{.file = "remapping.fits",
                                                                    .telescope = "QORVAN",
                                                                    .instrument = "JVD",
                                                                    .codeName = "REMAPPING",
                                                                    .extension = 2}});
    const ProgramResult result = run({"remapfile=QUIRN"}, database);
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("READOUT_ID_RMAP"), ElementsAre(32));
    EXPECT_THAT(result.out, HasSubstr("remapping.fits[2]"));
}

TEST_F(JvdwkzsffTest, SaysWhatIsWrong) {
    write({{}});
    const auto variant = [this](const char* name, const char* key, const char* value) {
        writeFits(folder / name, {imagerOccurrences({{}}).key(key, value)});
    };
    variant("telescope.fits", "TELESCOP", "OTHER");
    variant("detector.fits", "DETNAM", "camera");
    variant("instrument.fits", "INSTRUME", "QMV");
    variant("compton.fits", "INSTRUME", "wkz2");
    writeFits(folder / "columns.fits",
              {comptonOccurrences({{}}).key("INSTRUME", "JVD1").key("DETNAM", "CAMERA")});
    // Imager columns under the camera's keywords: the file passes the test of INSTRUME and DETNAM
    // and fails at the columns.
    writeFits(folder / "wkz.fits",
              {imagerOccurrences({{}}).key("INSTRUME", "WKZ1").key("DETNAM", "qk1")});
    // It has neither rows nor INSTRUME, so the tool has to look for rows first.
    writeFits(folder / "empty.fits", {FitsTable("REMAPPING", {{"ASIC_ID", "1I"}})});
    // Event files may name a unit such as WKZ1; the remapping table has to name the family.
    writeFits(folder / "unit.fits", {imagerRemapping().key("INSTRUME", "JVD1")});
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile=telescope.fits"}, "Bad TELESCOP keyword in event file"},
        {{"infile=detector.fits"}, "DETNAM must be CAMERA for JVD"},
        {{"infile=instrument.fits"}, "valid INSTRUME not found in FITS file header"},
        {{"infile=compton.fits"}, "DETNAM must be QK1, QK2, or QK3 for WKZ"},
        {{"infile=wkz.fits"}, "Input FFF not valid."},
        {{"remapfile=empty.fits"}, "ASIC and readout remapping is empty: empty.fits"},
        {{"remapfile=unit.fits"}, "QUIRN INSTRUME (JVD1) does not match FFF INSTRUME"},
        {{"outfile=!remapping.fits"}, "remapping.fits is named by the parameters"},
    };
    for (const auto& [changes, message] : cases) {
        expectError(changes, message);
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
    }
    // The column is named in the log, not in the error message.
    EXPECT_THAT(run({"infile=wkz.fits"}).out,
                HasSubstr("Required column not found in FFF: FLAG_LCHKQXO\n"));
}
