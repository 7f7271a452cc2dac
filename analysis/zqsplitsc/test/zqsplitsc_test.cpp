/*
 * Runs the whole tool on small made-up tables and checks the files and messages that it leaves.
 * The fixture writes inputs of 70 seconds in which the seven combinations of valid heads take
 * turns of 10 seconds, with one event in each second, so the times expected in each output follow
 * from simple sums. Tests write single inputs again or change parameters, and then run the tool
 * with the other programs on its PATH.
 */
#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "testing/calibrationdatabase.h"
#include "testing/fitstable.h"
#include "testing/tooltest.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace fs = std::filesystem;

namespace {

// The order sets the times: 12 stands at index 3, so heads 1 and 2 alone are valid from second 30
// to 39.
constexpr int combinations[] = {1, 2, 3, 12, 13, 23, 123};
constexpr int secondsEach = 10;

/// Whether a head is valid in a second: the combinations follow each other.
bool isValid(int head, int second) {
    // Second 35 gives index 3 and the code "12", which contains 1 and 2 but not 3. The second must
    // be below 70, or the index leaves the array.
    const std::string code = std::to_string(combinations[second / secondsEach]);
    return code.find(std::to_string(head)) != code.npos;
}

std::string pathToPrograms() {
    // Starts from the test program's own place, so the result doesn't depend on the working
    // folder. The built programs come before others of the same name on the PATH.
    const fs::path tests = fs::read_symlink("/proc/self/exe").parent_path();
    return (tests / "../bin:").string() + std::getenv("PATH");
}

class Splitter : public ToolTest {
protected:
    // Gives each test a full set of valid inputs. Parameters that aren't named here keep the
    // tool's defaults unless a test sets them.
    Splitter()
        : ToolTest("zqsplitsc", {"infile=obs0000000001A06_cl.evt", "chu123hkfile=heads.hk",
                                 "hkfile=module.hk", "chu123rangefile=range.fits", "outdir=out"}) {
        writeEvents("QZRA");
        writeHeads();
        writeRanges();
        FitsTable module("HK1FPM", {{"TIME", "1D"}, {"LIVETIME", "1E"}});
        // The live time is half of the time throughout, which halves the exposures that the tests
        // expect.
        module.row({0, 0.5}).row({60, 0.5});
        writeFits(folder / "module.hk", {FitsTable(), module});
    }

    ProgramResult split(const std::vector<std::string>& changes = {}) const {
        return run(changes, {{"PATH", pathToPrograms()}});
    }
    void expectFailure(const std::vector<std::string>& changes, const std::string& message) const {
        const ProgramResult result = split(changes);
        // A failure ends with status 1, and its message is expected in the standard output.
        EXPECT_EQ(result.status, 1) << message;
        EXPECT_THAT(result.out, HasSubstr(message));
    }

    void writeEvents(const char* instrument) const {
        FitsTable events("EVENTS", {{"TIME", "1D", "s"}, {"PI", "1J"}});
        // Events, good times and heads share one reference time, so that their seconds can be
        // compared directly.
        events.key("INSTRUME", instrument).key("MJDREFI", 55197).key("MJDREFF", 7.6601852e-04);
        events.key("DATE-OBS", "2015-01-01T00:00:00").key("DATE-END", "2015-01-01T00:01:10");
        // Events lie halfway between the heads' rows, which stand at whole seconds. So the event
        // at 9.5 shows whether the row at 9 holds up to the next one.
        for (int second = 0; second < 7 * secondsEach; ++second) events.row({second + 0.5, second});
        // LIST has a variable length, so its values stand in the heap behind the table's rows.
        FitsTable good("GTI", {{"START", "1D", "s"}, {"STOP", "1D", "s"}, {"LIST", "1PJ"}});
        good.key("MJDREFI", 55197).key("MJDREFF", 7.6601852e-04);
        good.row({0, 70, std::vector<double>{1, 2, 3}});
        writeFits(folder / "obs0000000001A06_cl.evt",
                  {FitsTable().key("INSTRUME", instrument), events, good});
    }

    /// The second head's rows don't stand in their order, and the third has none for some seconds.
    void writeHeads(int missingFrom = 63, int missingTo = 65) const {
        std::vector<FitsTable> tables = {FitsTable().key("TELESCOP", "BeLVOR")};
        for (int head = 1; head <= 3; ++head) {
            std::vector<Column> columns = {{"TIME", "1D", "s"}, {"CHUQ", "4D"}};
            for (const char* name :
                 {"SEQUENCE", "CORR", "CHUID", "HIRATE", "BBO", "TIMEREF", "VALID", "RESIDUAL",
                  "LOCKS", "OBJECTS", "STARSFAIL", "AGCFLOOR", "AGCCEIL"})
                columns.push_back({name, "1I"});
            // Elsewhere than in the other heads.
            if (head == 3) std::swap(columns[4], columns[8]);
            FitsTable table("CHU" + std::to_string(head), columns);
            table.key("MJDREFI", 55197).key("MJDREFF", 7.6601852e-04).key("OBS_ID", "007");
            for (int i = 0; i < 7 * secondsEach; ++i) {
                // The second head runs backwards, from 69 down to 0, so the tool must sort it
                // before it can merge.
                const int second = head == 2 ? 7 * secondsEach - 1 - i : i;
                // The first bound is left out and the second is not: by default 63 and 64 are
                // missing, which leaves 68 seconds common to the heads.
                if (head == 3 && second >= missingFrom && second < missingTo) continue;
                // The last number tells the heads apart: 0.2 belongs to the second one.
                std::vector<Cell> cells = {second, std::vector<double>{0.5, 0.5, 0.5, head / 10.0}};
                // Each status column holds its own position as its value, except VALID. That one
                // is found by name, because it changes places with CHUID in the third head.
                for (int status = 2; status < 15; ++status)
                    cells.emplace_back(columns[status].name == "VALID" ? int(isValid(head, second))
                                                                       : status);
                table.row(cells);
            }
            tables.push_back(table);
        }
        writeFits(folder / "heads.hk", tables);
    }

    void writeRanges(const char* column = "PARNAME") const {
        std::vector<FitsTable> tables = {FitsTable()};
        for (const int code : combinations) {
            FitsTable table("CHU" + std::to_string(code), {{column, "20A"},
                                                           {"RANGE", "20A"},
                                                           {"SYNTAX_PAR", "4A"},
                                                           {"GROUP", "1B"},
                                                           {"SYNTAX_GROUP", "4A"}});
            for (int head = 1; head <= 3; ++head) {
                // Turns a code into the first second of its turn and asks which heads are valid
                // then. Code 12 has index 3, hence second 30, and so the heads 1 and 2 must be
                // valid and 3 must not.
                const bool isPart = isValid(
                    head, secondsEach * int(std::find(combinations, std::end(combinations), code) -
                                            combinations));
                // Halving puts the heads into groups 0, 1 and 1. For code 12 this gives
                // "(VALID1==1)&&(VALID2==1&&VALID3==0)", so that joiners within and between groups
                // are both used.
                table.row(
                    {"VALID" + std::to_string(head), isPart ? "==1" : "==0", "&&", head / 2, "&&"});
            }
            tables.push_back(table);
        }
        writeFits(folder / "range.fits", tables);
    }

    std::string outputOf(int code, const std::string& mode = "S") const {
        return folder /
               ("out/obs0000000001A06_chu" + std::to_string(code) + "_" + mode + "_cl.evt");
    }
    /// The temporary table of camera heads that has the part in its name.
    std::string fileWith(const std::string& part) const {
        // Good time files are passed over, since "_chu2_" is in their names as well as in that of
        // the second head's table.
        for (const std::string& file : filesIn("~out=(copy) [1]"))
            if (file.find(part) != file.npos && file.find("_gti_") == file.npos &&
                file.ends_with(".fits"))
                return file;
        return "none";
    }
    std::vector<std::string> filesIn(const std::string& name) const {
        std::vector<std::string> files;
        // The order of the entries is not defined, so tests count or search them.
        for (const auto& entry : fs::directory_iterator(folder / name))
            files.push_back(entry.path().filename());
        return files;
    }
};

// The end is left out: from 0 to 9 gives 0.5 up to 8.5.
std::vector<double> seconds(int from, int to) {
    std::vector<double> found;
    for (int second = from; second < to; ++second) found.push_back(second + 0.5);
    return found;
}

}  // namespace

// A run starts up to 31 programs, so that few must show much.

TEST_F(Splitter, NormalModeReachesToTheNextRow) {
    // The range file is found through this database, as the run below asks for "quirn" instead of
    // a file.
    auto environment = writeCalibrationDatabase(
        folder.path(),
        {{"range.fits", "BeLVOR", "QZR", "chu123range", 1, "2010-01-01", "data(chu23)"}});
    environment["PATH"] = pathToPrograms();
    // Blanks, brackets, "=" and "~" in the folders' names show whether names get through commands,
    // scripts and file opening unchanged.
    fs::create_directory(folder / "copy [1]");
    for (const char* name : {"obs0000000001A06_cl.evt", "heads.hk", "module.hk"})
        fs::rename(folder / name, folder / ("copy [1]/" + std::string(name)));
    const ProgramResult result =
        run({"infile=copy [1]/obs0000000001A06_cl.evt", "chu123hkfile=copy [1]/heads.hk",
             "hkfile=copy [1]/module.hk", "splitmode=normal", "timecut=yes", "cleanup=no",
             "stemout=mine", "outdir=~out=(copy) [1]", "chu123rangefile=quirn"},
            environment);
    // Stops the test here on a failure, with the tool's output, since the files read below
    // wouldn't exist.
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    // The last second has no next row.
    for (int i = 0; i < 7; ++i)
        EXPECT_EQ(readColumn(folder / ("~out=(copy) [1]/mineA06_chu" +
                                       std::to_string(combinations[i]) + "_N_cl.evt"),
                             "EVENTS", "TIME"),
                  seconds(10 * i, 10 * i + (i < 6 ? 10 : 9)));
    // With cleanup=no, 25 files stay: seven event files, three tables of heads, the merged one,
    // and a good time file and a script for each combination.
    EXPECT_EQ(filesIn("~out=(copy) [1]").size(), 7U + 3U + 1U + 7U + 7U);
    for (const std::string& file : filesIn("~out=(copy) [1]"))
        if (file.ends_with(".xco")) {
            // The drafts no longer exist after the run, so a kept script that named one would be
            // useless.
            EXPECT_THAT(readText(folder / ("~out=(copy) [1]/" + file)), Not(HasSubstr(".draft-")));
        }

    const std::string merged = folder / ("~out=(copy) [1]/" + fileWith("_merge_"));
    EXPECT_EQ(countRows(merged, "CHU123"), 68) << "two seconds are missing";
    // One common TIME and, from each of the three heads, the 14 other columns: 1 + 3 * 14 = 43.
    EXPECT_EQ(columnNames(merged, "CHU123").size(), 43U);
    // Second 25 lies in the turn of the third head alone. Its VALID column has another position
    // than in the other heads, so copying by position would give a wrong value.
    EXPECT_EQ(readColumn(merged, "CHU123", "VALID3")[25], 1);
    // Index 3 is the fourth number of the first row, 2 / 10 for the second head.
    EXPECT_EQ(readColumn(merged, "CHU123", "CHUQ2")[3], 0.2);
    EXPECT_EQ(readKey(merged, "CHU123", "OBS_ID"), "007");
    EXPECT_EQ(readKey(merged, "CHU123", "MJDREFI"), "55197");
    EXPECT_EQ(readKey(merged, "CHU123", "TUNIT10"), "arscsec");
    EXPECT_EQ(readKey(folder / ("~out=(copy) [1]/" + fileWith("_chu2_")), "", "MJDREFI"), "55197");
}

TEST_F(Splitter, StrictModeReplacesOldFilesWhenItMay) {
    // The third head has rows up to second 19 only, none of them valid. As its last row is held,
    // the turns of 13, 23 and 123 look like those of 1, 2 and 12.
    writeHeads(20, 70);  // the third head is never valid
    fs::create_directory(folder / "out");
    writeText(outputOf(12), "old");
    expectFailure({}, "Please set the parameter 'clobber' to yes to overwrite it.");
    writeRanges("OTHER");
    expectFailure({"clobber=yes"}, "'PARNAME' column does not exist");
    // Even with clobber set, a run that fails must leave the older file as it was.
    EXPECT_EQ(readText(outputOf(12)), "old");

    writeRanges();
    // This log is there before the run and so must outlast it, unlike the time list, which the run
    // itself causes.
    writeText(folder / "plovark.log", "the user's\n");
    const ProgramResult result = split({"clobber=yes"});
    ASSERT_EQ(result.status, 0) << result.out << result.err;
    // Head 1 is alone in its own turn and, with the third head held as not valid, in that of 13.
    // The strict mode loses the last event of both, 9.5 and 49.5.
    std::vector<double> times = seconds(0, 9);
    std::ranges::copy(seconds(40, 49), std::back_inserter(times));
    EXPECT_EQ(readColumn(outputOf(1), "EVENTS", "TIME"), times);
    // The second head has 10 to 19 and 50 to 59, which the strict mode counts as 9 seconds each.
    // Of these 18, the live time of one half leaves 9.
    EXPECT_EQ(std::stod(*readKey(outputOf(2), "", "EXPOSURE")), 9);
    EXPECT_TRUE(readKey(outputOf(2), "EVENTS", "CHECKSUM"));
    EXPECT_THAT(result.out, AllOf(HasSubstr("chu2_S_cl.evt' = 9.00000000000 seconds\n"),
                                  HasSubstr("chu123_S_cl.evt' = 0 seconds\n"),
                                  HasSubstr("zqsplitsc_0.1.1: Exit with success.\n")));
    EXPECT_THAT(result.out + result.err, Not(HasSubstr(".draft-")));
    // Outputs are left for 1, 2 and 12. The combinations with the third head have no good time,
    // and the temporary files are removed.
    EXPECT_EQ(filesIn("out").size(), 3U);
    EXPECT_TRUE(fs::exists(folder / "plovark.log"));
    EXPECT_FALSE(fs::exists(folder / "plov_timefile.asc"));

    const std::string before = readText(outputOf(12));
    EXPECT_THAT(before, Not(HasSubstr(".draft-")));
    // One of its outputs would make a new one of the same name.
    expectFailure({"clobber=yes", "infile=" + outputOf(12)}, "is named by the parameter infile");
    // The last step can't be done.
    expectFailure({"clobber=yes", "hkfile=heads.hk"}, "exec 'zqlivetime clobber=no");
    // Neither of the two failed runs may change the finished file or leave others beside it.
    EXPECT_EQ(readText(outputOf(12)), before);
    EXPECT_EQ(filesIn("out").size(), 3U);
}

TEST_F(Splitter, LeavesNothingBehindWhenItIsStopped) {
    fs::create_directory(folder / "bin");
    // Stands in for the selection program: it sends SIGTERM to its parent, the tool, and goes on
    // for about a second. If it got to its end before the tool did, "late" would be in the folder
    // and the last check would fail.
    writeText(folder / "bin/plovark",
              "#!/bin/sh\nkill $PPID\nfor i in 1 2 3 4 5 6 7 8 9 10; do sleep 0.1; done\n"
              "touch out/late\n");
    fs::permissions(folder / "bin/plovark", fs::perms::owner_all);
    // The test's own bin folder comes first, so its script is found instead of the real program.
    const ProgramResult result = run({}, {{"PATH", (folder / "bin:") + pathToPrograms()}});
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.out, HasSubstr("stopped: Terminated"));
    // The tables and scripts made before the stop must be gone as well as the drafts.
    EXPECT_THAT(filesIn("out"), testing::IsEmpty());
}

TEST_F(Splitter, TellsWhatIsWrong) {
    // Each case changes one parameter of a run that would otherwise work, so the message can be
    // traced to it. The last one asks for a calibration database where none was set up.
    const std::pair<const char*, const char*> cases[] = {
        {"infile=none", "Unable to open input SCIENCE_SC(06) FITS Event File\n"},
        {"hkfile=none", "Unable to open input Housekeeping FITS File\n"},
        {"chu123rangefile=none", "Unable to open input fits CHU123RANGE file\n"},
        {"infile=heads.hk", "Unable to find 'EVENTS' extension in\n"},
        {"chu123hkfile=module.hk", "unable to create temporary CHU File for extension 'CHU1'\n"},
        {"outdir=none/none", "Unable to create the directory 'none/none'\n"},
        {"outdir=a\nb", "Unable to get 'outdir' parameter.\n"},
        {"splitmode=LOOSE", "Unable to get 'splitmode' parameter.\n"},
        {"chu123rangefile=quirn", "in the calibration database.\n"},
    };
    for (const auto& [change, message] : cases) expectFailure({change}, message);
    // Comes after the cases, because it replaces the events file that they use.
    writeEvents("OTHER");
    expectFailure({}, "INSTRUME is 'OTHER'");
}
