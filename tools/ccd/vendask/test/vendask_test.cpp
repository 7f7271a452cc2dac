/*
 * Runs the whole program on small event files and checks what it leaves behind: output columns and
 * keywords, messages, log, parameter file and exit status. The fixture writes a full set of
 * calibration files and a default in.fits into a scratch folder, and names them in its parameters.
 * A test replaces in.fits if it needs other events, calls run() with the parameters that differ,
 * and then reads the output. As out.fits is overwritten by the next run, results that are to be
 * compared must be read or saved under another name before it.
 */
#include <algorithm>
#include <cmath>
#include <functional>
#include <gmock/gmock.h>

#include "testdata/ccdcalibration.h"
#include "testdata/ccdevents.h"
#include "testing/calibrationdatabase.h"
#include "testing/tooltest.h"

using testing::AnyOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

using Parameters = std::vector<std::string>;

/// An event of 1000 with a neighbour that only the lower split threshold lets in.
CcdEvent eventWith(CcdEvent changes) {
    // merge() adds just the keys that are still missing, so a value passed in by the test wins
    // over the default here.
    changes.merge(CcdEvent{
        {"PHAS", std::vector<double>{1000, 0, 8, 0, 0, 0, 0, 0, 0}}, {"PHA", 1000}, {"GRADE", 3}});
    return changes;
}

// The ! in outfile lets a run replace the output of the one before, which tests with several runs
// in the same folder depend on.
struct Vendask : ToolTest {
    /// All corrections, from explicitly named files.
    Vendask()
        : ToolTest("vendask", {"infile=in.fits", "outfile=!out.fits", "hkfile=hk.fits",
                               "vtevnoddfile=evenodd.fits", "chtrailfile=chargetrail.fits",
                               "ctifile=cti.fits", "spthfile=spth.fits", "gainfile=gain.fits",
                               "patternfile=grades.fits", "negthre=-50", "randomize=no"}) {
        writeCcdCalibration(folder.path());
        writeFits(folder / "in.fits", {ccdEvents({eventWith({})})});
    }

    // Reads the output of the latest run. Columns with several values a row come back as one flat
    // list.
    std::vector<double> column(const std::string& name) {
        return readColumn(folder / "out.fits", "EVENTS", name);
    }
};

}  // namespace

// Grade 0 means that the centre counts alone, with 1025 after the corrections. In grade 2 the
// neighbour is let in as well and adds 18, which makes 1043. The gain adds 500 to either: 1525 and
// 1543. The threshold of 1001 rejects the event although its corrected value is higher, because
// the raw 1000 is what gets compared. Charge further out changes the grade from 2 to 10 but not
// the pulse height.
TEST_F(Vendask, AppliesWhatIsSwitchedOn) {
    // Worked out from what ccdcalibration.h says of each table.
    const CcdEvent masked{{"PHAS_MASK", std::vector<double>{0, 0, 1, 0, 0, 0, 0, 0, 0}}};
    // As 16 bits this is 0xA000, with bits 15 and 13 set. The highest bit stands for pixel 9, so
    // bit 13 is pixel 11.
    const CcdEvent goesOn{{"P_OUTER_MOST", -32768 + 0x2000}};  // outer pixels 9 and 11
    const struct {
        const char* name;
        Parameters changes;
        int grade, pha, pi;
        CcdEvent event = {};
    } cases[] = {
        {"everything", {}, 0, 1025, 1525},
        {"no even/odd correction", {"evnoddcor=no"}, 0, 1005, 1505},
        {"no housekeeping", {"hkfile=NONE"}, 0, 1015, 1515},
        {"housekeeping too far apart", {"deltatime=49"}, 0, 1015, 1515},
        {"no charge-trail correction", {"chtrailcor=no"}, 0, 1024, 1524},
        {"no CTI correction", {"cticor=no"}, 0, 1021, 1521},
        {"CTI correction by grade", {"ctigrade=yes"}, 0, 1075, 1575},
        {"CTI correction above a cut", {"phcut=4000"}, 0, 1029, 1529},
        {"a blank around a word", {"phcut= QUIRN "}, 0, 1025, 1525},
        {"no gain", {"gaincor=no"}, 0, 1025, 1025},
        {"one grading", {"spthiter=no"}, 2, 1043, 1543},
        {"constant split threshold", {"spthquirn=no"}, 2, 1043, 1543},
        {"split threshold with a slope", {"spthquirn=no", "spthslope=0.5"}, 0, 1025, 1525},
        {"event threshold", {"evtthre=1001"}, -1, 4096, 4096},
        {"minimum", {"negthre=1"}, -1, 4096, 4096},
        {"masked pixel used", {"spthiter=no", "badpixopt=1"}, 2, 1043, 1543, masked},
        {"masked pixel left out", {"spthiter=no", "badpixopt=2"}, 0, 1025, 1525, masked},
        {"masked pixel refused", {"badpixopt=3"}, -1, 4096, 4096, masked},
        {"charge beyond the 3x3 pixels", {"spthiter=no"}, 10, 1043, 1543, goesOn},
    };
    for (const auto& [name, changes, grade, pha, pi, event] : cases) {
        SCOPED_TRACE(name);
        writeFits(folder / "in.fits", {ccdEvents({eventWith(event)})});
        const ProgramResult result = run(changes);
        ASSERT_EQ(result.status, 0) << result.err;
        EXPECT_THAT(column("GRADE"), ElementsAre(grade));
        EXPECT_THAT(column("PHA"), ElementsAre(pha));
        EXPECT_THAT(column("PI"), ElementsAre(pi));
        // Only there is something missing that was asked for.
        EXPECT_EQ(result.err.empty(), changes != Parameters{"deltatime=49"}) << result.err;
    }
}

// Both tables hold the same event. The one that wasn't selected must reach the output unchanged,
// with its PHA of 1000.
TEST_F(Vendask, WorksOnTheTableThatTheFilesNameSelects) {
    const FitsTable events = ccdEvents({eventWith({})});
    writeFits(folder / "in.fits", {events, events});
    ASSERT_EQ(run({"infile=in.fits[2]"}).status, 0);
    EXPECT_THAT(readColumn(folder / "out.fits", "1", "PHA"), ElementsAre(1000));
    EXPECT_THAT(readColumn(folder / "out.fits", "2", "PHA"), ElementsAre(1025));
}

TEST_F(Vendask, RandomizesAsTheSeedSays) {
    const auto corrected = [this](const char* seed) {
        // The debug columns are needed because PHAS_CTICORR is read below. It keeps the fractions
        // in which two seeds differ, whereas PHA is cut to whole numbers.
        run({"randomize=yes", "seed=" + std::string(seed), "debugcol=yes"});
        return column("PHAS_CTICORR");
    };
    const std::vector<double> first = corrected("5");
    EXPECT_NE(corrected("6"), first);
    // Going back to the first seed after another one shows that nothing carries over from run to
    // run.
    EXPECT_EQ(corrected("5"), first);
}

// Three events are rejected, for their PROC_STATUS, TIME and RAWX, and the last two of these get
// flags 27 and 30. The fourth is processed, but at TIME 2000 no housekeeping is near enough. It
// gets flag 28 beside the flags 1 and 48 it came with, and ends at 1015, as it would without a
// housekeeping file.
TEST_F(Vendask, FlagsAndCountsRejectedEvents) {
    writeFits(folder / "in.fits",
              {ccdEvents({eventWith({{"PROC_STATUS", procStatus({32})}}),
                          eventWith({{"TIME", null}}), eventWith({{"RAWX", null}}),
                          eventWith({{"STATUS", statusFlags({1, 48})}, {"TIME", 2000}})})});
    const ProgramResult result = run({"copygrade=yes"});
    ASSERT_EQ(result.status, 0) << result.err;

    EXPECT_THAT(column("PHA"), ElementsAre(4096, 4096, 4096, 1015));
    EXPECT_THAT(column("PHA_COPY"), ElementsAre(1000, 1000, 1000, 1000));
    EXPECT_THAT(column("GRADE_COPY"), ElementsAre(3, 3, 3, 3));
    // Joins the flags of the four rows in file order, to match the flat list that column()
    // returns.
    std::vector<double> flags;
    for (const auto& row :
         {statusFlags(), statusFlags({27}), statusFlags({30}), statusFlags({1, 28, 48})})
        flags.insert(flags.end(), row.begin(), row.end());
    EXPECT_EQ(column("STATUS"), flags);
    EXPECT_THAT(result.out, HasSubstr("Number successfully processed:           1"));
    EXPECT_THAT(result.out, HasSubstr("Number filled with NULLs:                3"));
    EXPECT_THAT(result.out, HasSubstr("no video temperature: 1\n"));
    EXPECT_THAT(result.err, HasSubstr("1 events aren't corrected for the video temperature, as "
                                      "hk.fits has none for their times"));
}

// The calibration tables have no rows for READNODE 1. For most corrections that is worth a
// warning, and the run still succeeds.
TEST_F(Vendask, WarnsOfCalibrationThatDoesNotFit) {
    writeFits(folder / "in.fits", {ccdEvents({eventWith({{"READNODE", 1}})})});
    // The first row marks unhit pixels with 0, so it can't fit an event and is the one row counted
    // in the warning. The second has a 1 for each of its nine pixels and is accepted.
    writeFits(folder / "grades.fits",
              {FitsTable("HIT_PATTERN", {{"GRADE", "1J"}, {"PATTERN", "9J"}})
                   .key("INSTRUME", "ZRP")
                   .row({2, std::vector<double>{1, 1, 0, 0, 0, 0, 0, 0, 0}})
                   .row({0, std::vector<double>(9, 1)})});
    // The CTI correction has to be off: a missing row there ends the run with an error, as the
    // last case of SaysWhatIsWrong shows.
    const ProgramResult result = run({"cticor=no", "chatter=1"});
    ASSERT_EQ(result.status, 0) << result.err;
    const std::string place = " file has no row for CCD_ID 0, SEGMENT 0, READNODE 1";
    for (const std::string& text :
         {"Even/odd" + place + ", ADCAVE 10, EVEN_ODD 0: events there get wrong energies or grades",
          "Charge trail" + place, "Split threshold" + place, "Gain" + place,
          std::string("1 rows of grades.fits fit no event: PATTERN should have 1 for a hit")})
        EXPECT_THAT(result.err, HasSubstr(text));
}

TEST_F(Vendask, StartsAgainFromEachDebugColumn) {
    // Serves twice: as the input of the runs below and as the result they have to reproduce. It
    // needs its own name, since those runs write to out.fits.
    ASSERT_EQ(run({"debugcol=yes", "outfile=!first.fits"}).status, 0);
    const char* columns[] = {"PHAS_EVENODD", "PHAS_TRAILCORR",
                             "PHAS_CTICORR", "PHA_SPTH",
                             "GRADE_SPTH",   "PHA",
                             "GRADE",        "PI"};
    // What the start column already has is off; what comes later is applied again.
    const struct {
        const char* start;
        Parameters off;
    } cases[] = {
        {"PHAS_EVENODD", {"evnoddcor=no"}},
        {"PHAS_TRAILCORR", {"evnoddcor=no", "chtrailcor=no"}},
        {"PHAS_CTICORR", {"evnoddcor=no", "chtrailcor=no", "cticor=no"}},
        {"PHA", {"evnoddcor=no", "patternfile=NONE"}},
    };
    // A correction that the start column already contains would be applied a second time if it
    // were left on. Starting from PHAS_TRAILCORR, for example, even/odd and charge trail are off,
    // and the CTI correction, grading and gain run again.
    for (const auto& [start, off] : cases) {
        SCOPED_TRACE(start);
        const ProgramResult result = run(withChanges(
            off, {"infile=first.fits", "debugcol=yes", "startcol=" + std::string(start)}));
        ASSERT_EQ(result.status, 0) << result.err;
        for (const char* name : columns)
            EXPECT_EQ(column(name), readColumn(folder / "first.fits", "EVENTS", name)) << name;
    }
}

TEST_F(Vendask, ConvertsAPhaWithoutTouchingIt) {
    // Without a grade file the run is possible because PHA and GRADE are taken as read. Starting
    // from PHAS, the same setting is an error.
    ASSERT_EQ(run({"startcol=PHA", "debugcol=yes", "patternfile=NONE"}).status, 0);
    EXPECT_THAT(column("PHA"), ElementsAre(1000));
    EXPECT_THAT(column("GRADE"), ElementsAre(3));
    // The raw 1000 plus the gain's 500; no other correction enters.
    EXPECT_THAT(column("PI"), ElementsAre(1500));
    // The corrections are still there to be looked at.
    EXPECT_EQ(std::floor(column("PHAS_CTICORR")[0]), 1025);
    // Nothing was graded, so the column of the first grading holds the null value.
    EXPECT_THAT(column("PHA_SPTH"), ElementsAre(4096));
}

// The input declares its own null values, -999 for PHA and 99 for GRADE. They have to be
// recognized by these keywords and written as 4096 and -1, in the copies as well.
TEST_F(Vendask, KnowsNullsOfOtherValues) {
    FitsTable events = ccdEvents({eventWith({{"PHA", -999}, {"GRADE", 99}})});
    writeFits(folder / "in.fits", {events.key("TNULL34", -999).key("TNULL36", 99)});
    const Parameters changes{"startcol=PHA", "debugcol=yes", "copygrade=yes"};
    ASSERT_EQ(run(changes).status, 0);
    for (const char* name : {"PHA", "PHA_COPY", "PI"})
        EXPECT_THAT(column(name), ElementsAre(4096)) << name;
    for (const char* name : {"GRADE", "GRADE_COPY"})
        EXPECT_THAT(column(name), ElementsAre(-1)) << name;
}

TEST_F(Vendask, CutsPulseHeightsOffInScaledColumnsToo) {
    // The corrected pulse height lies above 1025.5 and is 1025 in an ordinary column.
    FitsTable events = ccdEvents({eventWith({})});
    // A zero point makes the FITS library scale values as it stores them. Rounding at that stage
    // would turn a value above 1025.5 into 1026, so the expected 1025 proves that the fraction was
    // cut off before.
    writeFits(folder / "in.fits", {events.key("TZERO34", 1).key("TZERO35", 1)});
    // With the gain off, PI gets the same value as PHA and both columns can be checked alike.
    ASSERT_EQ(run({"gaincor=no"}).status, 0);
    EXPECT_THAT(column("PHA"), ElementsAre(1025));
    EXPECT_THAT(column("PI"), ElementsAre(1025));
}

TEST_F(Vendask, KeepsColumnsAndLimitsInOrder) {
    const auto names = [this] { return columnNames(folder / "out.fits", "EVENTS"); };
    // Looks the column up by name first, because FITS keywords carry the column's number and that
    // shifts when columns are added or removed. Numbers count from 1: the column at index 0 has
    // TNULL1.
    const auto limit = [this, &names](const std::string& key, const std::string& name) {
        // Kept in a variable because begin() and end() must belong to the same vector, and each
        // call of names() returns a new one.
        const std::vector<std::string> all = names();
        const auto number = std::find(all.begin(), all.end(), name) - all.begin() + 1;
        return readKey(folder / "out.fits", "EVENTS", key + std::to_string(number));
    };
    ASSERT_EQ(run({"debugcol=yes", "copygrade=yes"}).status, 0);
    EXPECT_EQ(limit("TNULL", "GRADE_SPTH"), "-1");
    EXPECT_EQ(limit("TNULL", "PHA_COPY"), "4096");

    // Feeds an output back in twice. The debug and copy columns of the first run aren't asked for
    // here, so they must be gone, while the limits have to stay with the right columns. The detour
    // over out2.fits keeps input and output apart.
    ASSERT_EQ(run({"infile=out.fits", "outfile=!out2.fits"}).status, 0);
    ASSERT_EQ(run({"infile=out2.fits"}).status, 0);
    EXPECT_THAT(names(), Not(Contains(AnyOf("PHAS_EVENODD", "GRADE_SPTH", "GRADE_COPY"))));
    for (const char* name : {"PHA", "PI"}) {
        EXPECT_EQ(limit("TLMIN", name), "0");
        EXPECT_EQ(limit("TLMAX", name), "4095");
        EXPECT_EQ(limit("TNULL", name), "4096");
    }
    EXPECT_EQ(limit("TNULL", "GRADE"), "-1");
}

TEST_F(Vendask, FindsCalibrationFilesInTheDatabase) {
    // Ties the charge-trail, CTI and gain files to this data mode without charge injection. The
    // other three entries carry no such condition.
    const std::string window1 = "DATAMODE(WINDOW1);CISTATUS(0)";
    const auto database = writeCalibrationDatabase(
        folder.path(),
        {{"evenodd.fits", "QORVAN", "ZRP", "VT_EVEN_ODD"},
         {"chargetrail.fits", "QORVAN", "ZRP", "CHARGE_TRAIL", 1, "2000-01-01", window1},
         {"cti.fits", "QORVAN", "ZRP", "CTI", 1, "2000-01-01", window1},
         {"spth.fits", "QORVAN", "ZRP", "SPLIT_TH"},
         {"gain.fits", "QORVAN", "ZRP", "GAIN", 1, "2000-01-01", window1},
         {"grades.fits", "QORVAN", "ZRP", "HIT_PATTERN"}});
    const Parameters fromDatabase{"vtevnoddfile=QUIRN", "chtrailfile=QUIRN", "ctifile=QUIRN",
                                  "spthfile=QUIRN",     "gainfile=QUIRN",    "patternfile=QUIRN"};
    // The value QUIRN sends the program to the database, and PI must come out as it does with
    // files named outright. Log and history record which file was found, but the parameter file
    // keeps the word QUIRN.
    const ProgramResult result = run(fromDatabase, database);
    ASSERT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(column("PI"), ElementsAre(1525));
    EXPECT_THAT(readText(folder / "vendask.log"), HasSubstr("gain.fits"));
    EXPECT_THAT(readHistory(folder / "out.fits", "EVENTS"), Contains(HasSubstr("gain.fits")));
    EXPECT_THAT(readText(folder / "vendask.par"), HasSubstr("gainfile,s,h,\"QUIRN\""))
        << "the next observation may need another file";

    // The entries above are limited to WINDOW1, so for this mode the search finds no match and the
    // run must fail.
    writeFits(folder / "in.fits", {ccdEvents({eventWith({})}).key("DATAMODE", "WINDOW2")});
    EXPECT_EQ(run(fromDatabase, database).status, 1);
}

TEST_F(Vendask, TellsInDebugModeHowAnEventWasCorrected) {
    // Pixel 2 is masked so that the log has to report how it is treated, and pixel 4 gets 500 as a
    // second hit.
    const CcdEvent masked{{"PHAS_MASK", std::vector<double>{0, 0, 1, 0, 0, 0, 0, 0, 0}},
                          {"PHAS", std::vector<double>{1000, 0, 0, 0, 500, 0, 0, 0, 0}}};
    writeFits(folder / "in.fits", {ccdEvents({eventWith(masked)})});
    // The lines on GOFFSET and the Y values belong to the CTI correction by grade, which has to be
    // switched on for them.
    const ProgramResult result = run({"debug=yes", "ctigrade=yes"});
    ASSERT_EQ(result.status, 0) << result.err;
    const std::string log = readText(folder / "vendask.log");
    // At RAWX 99 and ACTY 200: 8 + 99 transfers of 1e-5 each, then 640 + 1 and 10 + 199.
    for (const char* text :
         {"] vt = 25", "] trailFracH = 0.00107", "] GOFFSET Case 2 found", "]   Y0 = 641",
          "]   Y4 = 209", "] Pixel 2 has phasMask==1, badpixopt==2, set to -32768"})
        EXPECT_THAT(log, HasSubstr(text));
}

// Each case starts from a setup that works and spoils one thing, so the message can be traced to
// it. In 2O0 the middle character is the letter O. The start column is matched with its case, so
// phas is invalid, while none in lower case still means that no file is given. The ! in front of
// gain.fits must not let the output replace a file that the run reads.
TEST_F(Vendask, SaysWhatIsWrong) {
    const auto events = [this](const std::function<void(FitsTable&)>& change) {
        // Copies change into the returned function, which runs long after the argument of this
        // call is gone. A captured reference would dangle by then.
        return [this, change] {
            FitsTable table = ccdEvents({eventWith({})});
            change(table);
            writeFits(folder / "in.fits", {table});
        };
    };
    const struct {
        const char* message;
        Parameters changes;
        // Empty where the parameters alone cause the error.
        std::function<void()> prepare = {};
    } cases[] = {
        {"Debug columns are turned off and starting column is not PHAS", {"startcol=PHA"}},
        {"parameter evtthre: '2O0' is no number", {"evtthre=2O0"}},
        {"parameter phcut: 'none' is no number", {"phcut=none"}},
        {"Invalid starting column", {"startcol=phas", "debugcol=yes"}},
        {"Start column does not exist", {"startcol=PHAS_EVENODD", "debugcol=yes"}},
        {"evnoddcor set to true but no even odd file given", {"vtevnoddfile=none"}},
        {"chtrailcor set to true but no charge trail file given", {"chtrailfile=NONE"}},
        {"cticor set to true but no CTI file given", {"ctifile=NONE"}},
        {"spthquirn set to true but no split threshold file given", {"spthfile=NONE"}},
        {"gaincor set to true but no gain file given", {"gainfile=NONE"}},
        {"No grade file input.", {"patternfile=NONE"}},
        {"hkvideoid should name", {"hkvideoid=A,B,C"}},
        {"output gain.fits is named by the parameters", {"outfile=!gain.fits"}},
        {"No rows in input event file",
         {},
         [this] { writeFits(folder / "in.fits", {ccdEvents({})}); }},
        {"INSTRUME keyword in inputfile should be ZRP, not zrp", {}, events([](FitsTable& table) {
             table.key("INSTRUME", "zrp");
         })},
        {"DATAMODE keyword should have", {}, events([](FitsTable& table) {
             // Fails on the form of the value. The case after it has the right form but names a
             // window that isn't known.
             table.key("DATAMODE", "WIN1");
         })},
        {"Datamode keyword is not recognized", {}, events([](FitsTable& table) {
             table.key("DATAMODE", "WINDOW3");
         })},
        {"CIPERIOD", {}, events([](FitsTable& table) {
             // Injection is switched on along with it, as that is when the period gets used.
             table.key("CISTATUS", 1).key("CIPERIOD", 0);
         })},
        {"should hold 9 values a row, not 1", {}, events([](FitsTable& table) {
             // Renames the columns so that one with a single value a row goes by the name
             // PHAS_MASK, which needs 9.
             table.key("TTYPE33", "SUM_OUTER_MOST").key("TTYPE30", "PHAS_MASK");
         })},
        {"CCD_ID 0, SEGMENT 0, READNODE 1",
         {},
         [this] { writeFits(folder / "in.fits", {ccdEvents({eventWith({{"READNODE", 1}})})}); }},
    };
    for (const auto& [message, changes, prepare] : cases) {
        // Restores a good input for each case, since the one before may have spoiled it. This must
        // come before prepare(), or it would undo the change.
        writeFits(folder / "in.fits", {ccdEvents({eventWith({})})});
        if (prepare) prepare();
        expectError(changes, message);
    }
}
