/*
 * Runs the tool on small event files and checks the columns it writes, its log and its error
 * messages. The fixture gives the runs the same base parameters and a table of delta times; a test
 * first lays down its events and then reads the output back. Events are written as differences
 * from a default one, which is good and of grade 0. Two tests feed the output of one run into a
 * second, to see that columns already there are filled anew.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testdata/calorimetercalibration.h"
#include "testdata/calorimeterevents.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::HasSubstr;
using testing::Not;

namespace {

using Values = std::vector<double>;
// What the tests expect to read where GROUPS or SEQ has no value.
constexpr double none = -9999;

class QmvsecidTest : public ToolTest {
protected:
    // Parameters given to run replace these. The exclamation mark lets a later run of the same
    // test overwrite out.fits.
    QmvsecidTest()
        : ToolTest("qmvsecid",
                   {"infile=events.fits", "outfile=!out.fits", "dtmidhigh=70", "chatter=3"}) {}
    void SetUp() override {
        // The later row holds from the second after the observation's start.
        writeFits(folder / "deltimes.fits",
                  {deltaTimeTable().row({1001, 9, 9, 99, 0, 0, 0, 0, 0, 0, 0, 0})});
    }

    void writeEvents(const std::vector<EventValues>& events) {
        writeFits(folder / "events.fits", {calorimeterEvents(events)});
    }

    Values output(const std::string& column) {
        return readColumn(folder / "out.fits", "EVENTS", column);
    }
};

}  // namespace

TEST_F(QmvsecidTest, SkipsWhatIsNoGoodPulse) {
    // Each event differs from the ordinary one in a single cell. For recoil, bits 5 and 6 must
    // both be set, and bit 7 marks residual electrical cross-talk only while bit 8 is clear.
    const struct {
        const char* kind;
        EventValues event;
        bool isSkipped;
    } cases[] = {
        {"ordinary", {}, false},
        {"bad", {{"PROC_STATUS", bitCell(32, {5})}}, true},
        {"no time", {{"TIME", null}}, true},
        {"baseline", {{"ITYPE", 5}}, true},
        {"slow", {{"RISE_TIME", 128}}, true},
        {"recoil", {{"STATUS", bitCell(16, {5, 6})}}, true},
        {"recoil of another energy", {{"STATUS", bitCell(16, {5})}}, false},
        {"electrical", {{"STATUS", bitCell(16, {7})}}, true},
        {"electrical, prime", {{"STATUS", bitCell(16, {7, 8})}}, false},
        {"antico", {{"STATUS", bitCell(16, {3})}}, true},
        {"no pixel", {{"PIXEL", null}}, true},
        {"no such pixel", {{"PIXEL", 36}}, true},
    };
    std::vector<EventValues> events;
    for (const auto& row : cases) events.push_back(row.event);
    writeEvents(events);
    ProgramResult result = run({"ckctrec=yes", "ckctel=yes", "ckant=yes"});
    ASSERT_EQ(result.status, 0) << result.err;
    const Values index = output("INDEX"), groups = output("GROUPS"), sequence = output("SEQ");
    for (size_t i = 0; i < std::size(cases); ++i) {
        const double row = static_cast<double>(i) + 1;
        EXPECT_EQ(index[i], row) << cases[i].kind;
        // An event that is kept is a primary alone, so its group is its own row and its sequence
        // is 1.
        EXPECT_EQ(groups[i], cases[i].isSkipped ? none : row) << cases[i].kind;
        EXPECT_EQ(sequence[i], cases[i].isSkipped ? none : 1) << cases[i].kind;
    }
    // Both the null PIXEL and 36 land in this count.
    EXPECT_THAT(result.out, HasSubstr("without a valid PIXEL:                2\n"));

    // Without the checks, the slow event at index 4 and the recoil one at index 5 are grouped like
    // ordinary ones.
    ASSERT_EQ(run({"ckrisetime=no"}).status, 0);
    EXPECT_EQ(output("SEQ")[4], 1);
    EXPECT_EQ(output("SEQ")[5], 1);
}

TEST_F(QmvsecidTest, TiesInterleavedEventsToTheirPrimaries) {
    // The tolerance takes in the last event of pixel 0.
    writeEvents({{{"TIME", 1500}, {"ITYPE", 1}},
                 {{"TIME", 1500.01}, {"PIXEL", 1}, {"ITYPE", 4}},
                 {{"TIME", 1500.02}, {"ITYPE", 2}},
                 {{"TIME", 1500.03}, {"PIXEL", 1}, {"ITYPE", 3}},
                 {{"TIME", 1500.09}, {"ITYPE", 2}}});
    // Only regrading needs these two intervals, so naming files that the test doesn't write has no
    // effect here.
    ProgramResult result = run({"dtprimary=one.fits", "dtlowmid=another.fits"});
    ASSERT_EQ(result.status, 0) << result.err;
    // Row 2 is a secondary of pixel 1 ahead of its primary in row 4, hence -2 and no sequence. Row
    // 5 comes 0.07 s after row 3, just at the window's end, and the tolerance lets it in.
    EXPECT_THAT(output("GROUPS"), ElementsAre(1, -2, 1, 4, 1));
    EXPECT_THAT(output("SEQ"), ElementsAre(233, none, 233, 4, 233));
    EXPECT_THAT(result.out, HasSubstr("  dtmidhigh: 0.07\n"));
    EXPECT_THAT(result.out, HasSubstr("Number of assigned secondaries:              2\n"));

    // With 69 ms and no tolerance, the 70 ms from row 3 to row 5 are too long, and row 5 gets the
    // negated group of its primary. The input already has GROUPS and SEQ, which are filled again.
    ASSERT_EQ(run({"infile=out.fits", "outfile=again.fits", "tol=0", "dtmidhigh=69"}).status, 0);
    EXPECT_THAT(readColumn(folder / "again.fits", "EVENTS", "GROUPS"),
                ElementsAre(1, -2, 1, 4, -1));
}

TEST_F(QmvsecidTest, GroupsByNewGrades) {
    // Pixel 1 has too few events for new grades, and a bad one is no neighbour.
    writeEvents({{{"TIME", 1500}, {"ITYPE", 1}},
                 {{"TIME", 1501}, {"ITYPE", 0}},
                 {{"TIME", 1501.01}, {"PROC_STATUS", bitCell(32, {5})}},
                 {{"TIME", 1501.02}, {"ITYPE", 0}},
                 {{"TIME", 1501.03}, {"PIXEL", 1}, {"ITYPE", 3}},
                 {{"TIME", 1502}, {"ITYPE", null}},
                 {{"TIME", 1503}, {"ITYPE", 3}},
                 {{"TIME", 1503.01}, {"RISE_TIME", 128}}});
    // On pixel 0 the good events are rows 1, 2, 4 and 7, so only rows 2 and 4 have a neighbour on
    // either side. Row 2 comes 1 s after row 1 and 0.02 s before row 4, which gives grade 1; row 4
    // follows a neighbour by 0.02 s and gets grade 2.
    const Values expected = {1, 1, 0, 2, 3, 255, 3, 0};
    const std::vector<std::string> regrading = {"regrade=yes", "itypecol=NEWTYPE"};
    const auto database =
        writeCalibrationDatabase(folder.path(), {{"deltimes.fits", "QORVAN", "QMV", "DELTIMES"}});
    ProgramResult result =
        run({regrading[0], regrading[1], "dtprimary=QUIRN", "dtlowmid=QUIRN", "dtmidhigh=QUIRN"},
            database);
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(output("NEWTYPE"), ElementsAreArray(expected));
    // The old grades stay as they were, since the new ones go to a column of their own.
    EXPECT_THAT(output("ITYPE"), ElementsAre(1, 0, 0, 0, 3, 255, 3, 0));
    // Row 4 joins row 2 because of the new grades; with the old grade 0 each would stand alone.
    EXPECT_THAT(output("GROUPS"), ElementsAre(1, 2, none, 2, 5, none, 7, none));
    EXPECT_THAT(output("SEQ"), ElementsAre(2, 23, none, 23, 4, none, 4, none));
    for (const char* line :
         {"  dtprimary: 0.07\n", "Adding column, NEWTYPE,",
          "Row 2: ITYPE change; original, new = 0, 1",
          "Number being regraded:                       2\n", "grade changed:        2\n"})
        EXPECT_THAT(result.out, HasSubstr(line));

    // Numbers need no file, and an old column serves again.
    result = run({regrading[0], regrading[1], "infile=out.fits", "outfile=again.fits",
                  "dtprimary=2000", "dtlowmid=1", "chatter=2"});
    ASSERT_EQ(result.status, 0) << result.err;
    // With dtprimary at 2 s, the 1 s between rows 1 and 2 is too short for a primary, so row 2
    // turns from 1 into 2.
    EXPECT_THAT(readColumn(folder / "again.fits", "EVENTS", "NEWTYPE"),
                ElementsAre(1, 2, 0, 2, 3, 255, 3, 0));
    EXPECT_THAT(result.out, Not(HasSubstr("Adding column")));
    // Of the events that are left out, only the slow ones are worth a line at this level.
    EXPECT_THAT(result.out, HasSubstr("Row 8: skipping event with RISE_TIME > 127\n"));
    EXPECT_THAT(result.out, Not(HasSubstr("skipping event with bad PROC_STATUS")));
}

TEST_F(QmvsecidTest, SaysWhatIsWrong) {
    writeEvents({{}});
    writeFits(folder / "antico.fits", {anticoEvents({{}})});
    writeFits(folder / "empty.fits", {calorimeterEvents({})});
    // Both events must be good, since the order check sees accepted ones only. The second is 0.01
    // s too early.
    writeFits(folder / "unsorted.fits",
              {calorimeterEvents({{{"TIME", 1500.02}, {"ITYPE", 1}}, {{"TIME", 1500.01}}})});
    writeFits(folder / "ccd.fits", {calorimeterEvents({{}}).key("INSTRUME", "ZRP")});
    writeFits(folder / "groups.fits", {FitsTable("EVENTS", {{"GROUPS", "1J"}})
                                           .key("INSTRUME", "QMV")
                                           .key("DETNAM", "PIXEL")
                                           .row({1})});
    // The unsorted file is tried with and without regrading, because each pass checks the order
    // for itself.
    const struct {
        std::vector<std::string> changes;
        const char* message;
    } cases[] = {
        {{"infile=ccd.fits"}, "INSTRUME keyword in input file should be QMV, not ZRP"},
        {{"infile=antico.fits"}, "DETNAM keyword in input file should be PIXEL, not ANTICO"},
        {{"infile=empty.fits"}, "empty.fits"},
        {{"infile=unsorted.fits"}, "Event file is not sorted by TIME"},
        {{"infile=unsorted.fits", "regrade=yes", "dtprimary=70", "dtlowmid=17.5",
          "itypecol=NEWTYPE"},
         "Event file is not sorted by TIME"},
        {{"infile=groups.fits"}, "column GROUPS is already there, but without TNULL"},
        {{"dtmidhigh=0"}, "dtmidhigh parameter must be greater than zero"},
        {{"dtmidhigh="}, "dtlowmid must be smaller than dtmidhigh"},
        {{"regrade=yes", "dtprimary=-5"}, "dtprimary parameter must be greater than zero"},
        {{"regrade=yes", "dtprimary=70", "dtlowmid=70"}, "dtlowmid must be smaller than dtmidhigh"},
        {{"regrade=yes", "dtlowmid=deltimes.fits"},
         "time interval QUIRN file names must be consistent"},
        {{"regrade=yes", "dtprimary=70", "dtlowmid=17.5", "itypecol=itype"},
         "Not allowed to overwrite the ITYPE column"},
        {{"itypecol=GRADE"}, "GRADE"},
        {{"dtmidhigh=deltimes.fits", "outfile=!deltimes.fits"},
         "deltimes.fits is named by the parameters"},
    };
    for (const auto& [changes, message] : cases) expectError(changes, message);
    // Even runs that fail midway through the events, as with unsorted.fits, leave no output
    // behind.
    EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
}
