/*
 * Runs the whole tool on small FITS files and checks the columns, keywords and messages that come
 * out. The fixture writes a calibration into its folder before each test, a test adds in.fits, and
 * run() starts the tool with the fixture's parameters, changed by those it is given. Results are
 * read back from out.fits, from sides.fits if outcalfile names it, and from the printed text. The
 * files stay between the runs of one test.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "testdata/occurrences.h"
#include "testdata/stripcalibration.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;

namespace {

using Numbers = std::vector<double>;

/// The top side's energy may differ by 5 keV from the bottom side's, up to 100 keV.
FitsTable energyCut(const char* extension, double difference) {
    // COEF gives the limit for the top side as a constant plus a factor times the bottom side's
    // energy. With -5 and 1, a bottom energy of 30 makes the lower limit 25; with 5 and 1 the
    // upper limit is 35.
    FitsTable table(extension, {{"LAYER", "1I"}, {"LOW", "1D"}, {"HIGH", "1D"}, {"COEF", "4D"}});
    for (int layer = 0; layer < 5; ++layer)
        table.row({layer, 0, 100, Numbers{difference, 1, 0, 0}});
    return table.key("INSTRUME", "JVD1").key("DETNAM", "CAMERA");
}

class JvdevtidTest : public ToolTest {
protected:
    JvdevtidTest()
        : ToolTest("jvdevtid",
                   {"infile=in.fits", "outfile=!out.fits", "remapfile=remapping.fits",
                    "fluorefile=lines.fits", "badpixfile=badpix.fits", "enecutfile=cuts.fits"}) {}
    void SetUp() override {
        writeStripCalibration(folder.path(), "JVD");
        writeFits(folder / "cuts.fits", {energyCut("LOWER", -5), energyCut("UPPER", 5)});
    }

    void writeOccurrences(const std::vector<EventValues>& occurrences) {
        writeFits(folder / "in.fits", {imagerOccurrences(occurrences)});
    }

    // A column with several values in a row comes back as one flat list: EPICUT has five to a row,
    // so element 5 is layer 0 of the second row.
    Numbers output(const std::string& column, const std::string& file = "out.fits") {
        return readColumn(folder / file, "EVENTS", column);
    }
};

/// Strip 11 of the bottom side and 21 of the top side.
EventValues hit(int layer, double energy, EventValues others = {}) {
    // A layer has 256 channels, the bottom side's 128 first, and channels count from 0 where
    // strips count from 1. hit(2, 30) thus uses channels 522 and 660, which come out as RAWX 11
    // and RAWY 21. Equal energies on both sides keep it within the cut.
    return withSignals({{256 * layer + 10, energy}, {256 * layer + 128 + 20, energy}},
                       std::move(others));
}

}  // namespace

TEST_F(JvdevtidTest, KeepsOccurrencesWithoutALivetime) {
    // In a column of signed numbers, of which -1 is null.
    writeFits(folder / "in.fits",
              {imagerOccurrences({hit(2, 30, {{"LIVETIME", null}}), hit(2, 30, {{"LIVETIME", 5}})})
                   .key("TZERO15", 0)
                   .key("TNULL15", -1)});
    ASSERT_EQ(run().status, 0);
    // The null of the signed column becomes the largest unsigned number. FITS stores unsigned
    // numbers less 2147483648, so 4294967295 is 2147483647 in the file, the TNULL10 checked below.
    EXPECT_THAT(output("LIVETIME"), ElementsAre(4294967295, 5));
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "TNULL10"), "2147483647");
}

TEST_F(JvdevtidTest, WritesAnEventForEachOccurrence) {
    // The ID 2^32 + 17 is to come out as 17, its lower 32 bits. The second occurrence replaces the
    // signals of hit by its own: 23 on both sides of layer 0, and 40 at the bottom and 41 at the
    // top of layer 4. The fifth has FLAG_HITPAT set, which doesn't matter here because rejectbgo
    // isn't asked for.
    writeOccurrences(
        {hit(2, 30, {{"OCCURRENCE_ID", (1LL << 32) + 17}, {"LIVETIME", 4294967295.0}}),
         hit(4, 30,
             {{"READOUT_ID_RMAP", Numbers{0, 128, 1024, 1152}}, {"EPI", Numbers{23, 23, 40, 41}}}),
         withSignals({{0, 30}}), hit(0, 30, {{"EPI", Numbers{}}}),
         hit(3, 99, {{"FLAG_HITPAT", bitCell(2, {2})}}),
         withSignals({{0, 30}, {2, 30}, {128, 60}})});
    const ProgramResult result = run({"outcalfile=sides.fits"});
    ASSERT_EQ(result.status, 0) << result.err;

    EXPECT_THAT(
        columnNames(folder / "out.fits", "EVENTS"),
        ElementsAre("TIME", "OCCURRENCE_ID", "CATEGORY", "FLAG_SEU", "FLAG_LCHK", "FLAG_TRIG",
                    "FLAG_TRIGPAT", "FLAG_HITPAT", "FLAG_FASTBGO", "LIVETIME", "PROC_STATUS",
                    "STATUS", "EVTCAT", "SIGNAL", "SIGPOS", "SIGEPI", "GOODBAD", "VALIDHITS",
                    "LAYER", "ENE_TOTAL", "PI", "RECO_STATUS", "RAWX", "RAWY", "EPITOP", "EPIBOT",
                    "EPICUT", "ACTX", "ACTY", "DETX", "DETY", "FOCX", "FOCY", "X", "Y"));
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "DATAMODE"), "CAMERA_NORMAL1");
    // Column 33 is FOCY, so the keyword's number has to change if a column is added before it.
    EXPECT_EQ(readKey(folder / "out.fits", "EVENTS", "TLMAX33"), "1810");
    EXPECT_THAT(output("OCCURRENCE_ID"), ElementsAre(17, 1, 1, 1, 1, 1));
    EXPECT_EQ(output("LIVETIME").front(), 4294967295.0);
    // The second is a good pair of hits: its position comes from layer 4, and its energy is 23
    // from layer 0 plus 40 from the bottom side of layer 4, 63 in all, or PI 630. Category 9
    // leaves the columns below null, which reads as 99, -1, -999 or NaN depending on the column.
    EXPECT_THAT(output("EVTCAT"), ElementsAre(1, 2, 9, 9, 1, 9));
    EXPECT_THAT(output("LAYER"), ElementsAre(2, 4, 99, 99, 3, 99));
    EXPECT_THAT(output("RAWX"), ElementsAre(11, 1, -1, -1, 11, -1));
    EXPECT_THAT(output("RAWY"), ElementsAre(21, 1, -1, -1, 21, -1));
    EXPECT_THAT(output("PI"), ElementsAre(300, 630, -999, -999, 990, -999));
    EXPECT_THAT(output("X"), ElementsAre(0, 0, -1, -1, 0, -1));
    EXPECT_EQ(output("ENE_TOTAL")[1], 63);
    EXPECT_TRUE(std::isnan(output("ENE_TOTAL")[2]));

    Numbers epicut = output("EPICUT");
    epicut.resize(5);
    EXPECT_THAT(epicut, ElementsAre(3, 3, 0, 3, 3));

    // The third occurrence has signals on one side of layer 0, the fourth has none with an
    // energy, and in the last one no strips of a side are neighbours.
    EXPECT_THAT(output("LAYER", "sides.fits"), ElementsAre(2, 2, 0, 0, 4, 4, 0, 0, 0, 0, 3, 3));
    // Sides are numbered by layer, the top ones from 0 and the bottom ones from 5, and the top row
    // comes first. A top row has only RAWY and a bottom row only RAWX. The last occurrence has no
    // rows here, while the third and fourth have two each, without position or energy.
    EXPECT_THAT(output("SIDE", "sides.fits"), ElementsAre(2, 7, 0, 5, 4, 9, 0, 5, 0, 5, 3, 8));
    EXPECT_THAT(output("RAWX", "sides.fits"), ElementsAre(0, 11, 0, 1, 0, 1, 0, 0, 0, 0, 0, 11));
    EXPECT_THAT(output("RAWY", "sides.fits"), ElementsAre(21, 0, 1, 0, 1, 0, 0, 0, 0, 0, 21, 0));
    EXPECT_THAT(output("ENE_TOTAL", "sides.fits"),
                ElementsAre(30, 30, 23, 23, 41, 40, 0, 0, 0, 0, 99, 99));
    EXPECT_THAT(output("EVTCAT", "sides.fits"), ElementsAre(1, 1, 2, 2, 2, 2, 9, 9, 9, 9, 1, 1));

    // Six occurrences have 30 layers, of which 7 hold a signal, so 23 are empty. The two other
    // problems are the third occurrence, with one side, and the fourth, without energies.
    for (const char* line : {"  TOTAL PROCESSED (ROWS):                  6\n",
                             "  ONE HIT, GOOD (EVTCAT 1):                2\n",
                             "  TWO HITS, GOOD (EVTCAT 2-5):             1\n",
                             "  3 = NO SIGNALS IN LAYER:                 23\n",
                             "  4 = OTHER PROBLEM:                       2\n", "    LAYER 4:  1\n"})
        EXPECT_THAT(result.out, HasSubstr(line));
}

TEST_F(JvdevtidTest, ScreensOccurrences) {
    Numbers all(1280);
    for (std::size_t i = 0; i < all.size(); ++i) all[i] = static_cast<double>(i);
    // Bits 2 and 4 tell the mode, here pseudo and full readout, and stand beside the bit for the
    // rejection. The bad occurrence has bit 6 alone, since its mode isn't looked at.
    const struct {
        const char* name;
        EventValues occurrence;
        std::vector<int> recoStatus;  // bits, counted from 1
        int category;
    } cases[] = {
        {"bad", {{"PROC_STATUS", bitCell(32, {5})}}, {6}, 11},
        {"no signals", {{"FLAG_TRIGPAT", bitCell(8, {})}}, {2, 8}, 11},
        {"in the shield", hit(1, 30, {{"FLAG_HITPAT", bitCell(2, {2})}}), {9}, 11},
        {"fast, in the shield", hit(1, 30, {{"FLAG_FASTBGO", bitCell(2, {1})}}), {9}, 11},
        {"all channels", {{"READOUT_ID_RMAP", all}}, {4, 7}, 11},
        {"pseudo", hit(1, 30, {{"FLAG_TRIGPAT", bitCell(8, {})}}), {2}, 1},
    };
    std::vector<EventValues> occurrences;
    Numbers recoStatus, categories;
    for (const auto& test : cases) {
        occurrences.push_back(test.occurrence);
        for (const double bit : bitCell(16, test.recoStatus)) recoStatus.push_back(bit);
        categories.push_back(test.category);
    }
    writeOccurrences(occurrences);
    const ProgramResult result = run({"rejectbgo=yes", "skipreco=yes", "outcalfile=sides.fits"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("EVTCAT"), ElementsAreArray(categories));
    EXPECT_THAT(output("RECO_STATUS"), ElementsAreArray(recoStatus));
    EXPECT_THAT(output("LAYER"), ElementsAre(99, 99, 99, 99, 99, 1));
    // The bad occurrence has null cuts, but the one without signals keeps the 3 that screening
    // gave its layers. The 20 null cuts counted below are those of the other four screened
    // occurrences, five layers each.
    const Numbers epicut = output("EPICUT");
    EXPECT_EQ(epicut[0], -999);
    EXPECT_EQ(epicut[5], 3);
    EXPECT_THAT(output("SIDE", "sides.fits"), ElementsAre(1, 6));
    for (const char* line : {"  BAD STATUS:                              1\n",
                             "  REJECT BGO:                              2\n",
                             "  SKIP RECONSTRUCTION:                     1\n",
                             "  NULL:                                    20\n"})
        EXPECT_THAT(result.out, HasSubstr(line));

    // With neither rejectbgo nor skipreco asked for, a bad status or a lack of signals still
    // screens out an occurrence, the two with shield flags become events, and the full readout
    // goes to reconstruction, which makes no event of it.
    ASSERT_EQ(run().status, 0);
    EXPECT_THAT(output("EVTCAT"), ElementsAre(11, 11, 1, 1, 9, 1));
}

TEST_F(JvdevtidTest, ProcessesOneOccurrenceOnRequest) {
    writeOccurrences({hit(1, 30, {{"OCCURRENCE_ID", 5}}), hit(2, 30, {{"OCCURRENCE_ID", 0}}),
                      hit(3, 30, {{"OCCURRENCE_ID", 0}})});
    // The first that can be reconstructed is the last that is read.
    ASSERT_EQ(run({"occurrenceid=0"}).status, 0);
    EXPECT_THAT(output("LAYER"), ElementsAre(2));
    // No occurrence has the number 4, yet both files are made with their tables, and the counts
    // are printed as zeros.
    ProgramResult result = run({"occurrenceid=4", "outcalfile=sides.fits"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_EQ(countRows(folder / "out.fits", "EVENTS"), 0);
    EXPECT_EQ(columnNames(folder / "sides.fits", "EVENTS").size(), 20U);
    EXPECT_THAT(result.out, HasSubstr("    LAYER 4:  0\n"));
}

TEST_F(JvdevtidTest, FindsItsCalibration) {
    writeOccurrences({hit(1, 30)});
    // The thresholds of this data mode are above the energy.
    writeFits(
        folder / "badpix.fits",
        {imagerBadChannels(), FitsTable("BADPIX", {{"READOUT_ID_RMAP", "1I"}, {"THRESHOLD", "1E"}})
                                  .key("DATAMODE", "NORMAL2")
                                  .row({256 + 10, 50})});
    const auto database = writeCalibrationDatabase(folder.path(), {{.file = "remapping.fits",
                                                                    .telescope = "QORVAN",
                                                                    .instrument = "JVD",
                                                                    .codeName = "REMAPPING"},
                                                                   {.file = "lines.fits",
                                                                    .telescope = "QORVAN",
                                                                    .instrument = "JVD",
                                                                    .codeName = "LINE_ENERGY"},
                                                                   {.file = "badpix.fits",
                                                                    .telescope = "QORVAN",
                                                                    .instrument = "JVD1",
                                                                    .codeName = "BADPIX",
                                                                    .detector = "CAMERA"},
                                                                   {.file = "cuts.fits",
                                                                    .telescope = "QORVAN",
                                                                    .instrument = "JVD1",
                                                                    .codeName = "ECUT_LOWER",
                                                                    .detector = "CAMERA"}});
    const std::vector<std::string> query = {"remapfile=QUIRN", "fluorefile=QUIRN",
                                            "badpixfile=QUIRN", "enecutfile=QUIRN"};
    ProgramResult result = run(query, database);
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("EVTCAT"), ElementsAre(1));
    EXPECT_THAT(readText(folder / "jvdevtid.log"), HasSubstr("cuts.fits[1]"));

    // The threshold of 50 on channel 266, the bottom strip of this hit, now applies: 30 is below
    // it, so the layer has no good bottom side and no event is made. The calibration files are
    // given by name again, without the database.
    result = run({"datamode=CAMERA_NORMAL2"});
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("EVTCAT"), ElementsAre(9));
    EXPECT_THAT(result.out, HasSubstr("DATAMODE in event file=CAMERA_NORMAL1; overridden with "
                                      "datamode parameter: CAMERA_NORMAL2"));
}

TEST_F(JvdevtidTest, RefusesWhatItCantUse) {
    writeOccurrences({hit(1, 30)});
    writeFits(folder / "compton.fits", {comptonOccurrences({{}})});
    writeFits(folder / "lower.fits", {imagerOccurrences({{}}).key("DETNAM", "camera")});
    writeFits(folder / "empty.fits", {imagerOccurrences({})});
    // NORMAL1 fails for want of an underscore before the mode's suffix; CAMERA_OTHER has one, but
    // there are no thresholds for OTHER.
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"outcalfile= "}, "outcalfile cannot be blank or null: use NONE or give filename"},
        {{"infile=compton.fits"}, "wrong INSTRUME value; should be JVD1 or JVD2"},
        {{"infile=lower.fits"}, "wrong DETNAM value; should be CAMERA"},
        {{"infile=empty.fits"}, "empty.fits"},
        {{"datamode=NORMAL1"}, "expecting underscore character in input DATAMODE"},
        {{"datamode=CAMERA_OTHER"}, "no table BADPIX for JVD1 CAMERA OTHER"},
        {{"outcalfile=cuts.fits", "clobber=yes"}, "cuts.fits"},
        {{"outcalfile=out.fits"}, "out.fits"},
    };
    for (const auto& [changes, message] : cases) expectError(changes, message);
    // clobber=yes lets the tool replace files, but cuts.fits is also its input: the UPPER table
    // must still have its row for each of the 5 layers.
    EXPECT_EQ(countRows(folder / "cuts.fits", "UPPER"), 5);
}
