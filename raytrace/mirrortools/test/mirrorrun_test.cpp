/*
 * Runs the small mirrortool program as a separate process and judges it by exit status, output,
 * error text and the file out.txt. Each test gets a fresh scratch folder with a parameter file and
 * an old out.txt, and overrides single parameters on the command line. The tests cover the order
 * of steps, failure in each step, a failed start and the lookup of calibration files by date.
 */
#include <gmock/gmock.h>

#include "testing/calibrationdatabase.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

struct MirrorRun : testing::Test {
    MirrorRun() {
        // The defaults let a run succeed: no step is called "none", and own.fits is a plain file
        // name that needs no calibration database.
        writeText(folder / "mirrortool.par",
                  "step,s,h,none,,,\"Failing step\"\n"
                  "file,s,hl,own.fits,,,\"Calibration file\"\n"
                  "date,s,h,-,,,\"Its date\"\n"
                  "chatter,i,h,2,0,3,\"Verbosity\"\n"
                  "clobber,b,h,yes,,,\"Replace outputs?\"\n"
                  "history,b,h,yes,,,\"Write history?\"\n"
                  "logfile,s,h,NONE,,,\"Log file\"\n"
                  "debug,b,h,no,,,\"Debug mode?\"\n");
        // This content shows afterwards whether a run replaced its output: "old" means that it did
        // not.
        writeText(folder / "out.txt", "old");
    }
    ProgramResult run(const std::vector<std::string>& arguments,
                      const std::map<std::string, std::string>& environment = {}) const {
        return runProgram("../test/mirrortool", folder.path(), arguments, environment);
    }

    ScratchFolder folder;
};

TEST_F(MirrorRun, RunsAllStepsInOrder) {
    const ProgramResult result = run({});
    EXPECT_EQ(result.status, 0);
    EXPECT_EQ(result.out,
              "mirrortool: getPar\nmirrortool: initialize\nmirrortool: doWork\n"
              "mirrortool: finalize\n");
    EXPECT_EQ(result.err, "");
    EXPECT_EQ(readText(folder / "out.txt"), "new");
}

TEST_F(MirrorRun, FinalizesAfterAFailureAndKeepsTheOldOutput) {
    // Debug mode must change neither the status nor the fate of the output, so each failure is
    // tried both ways.
    for (const char* debug : {"debug=no", "debug=yes"})
        for (const std::string step : {"getPar", "initialize", "doWork", "finalize"}) {
            const ProgramResult result = run({"step=" + step, debug});
            EXPECT_EQ(result.status, 1) << step;
            EXPECT_THAT(result.out, HasSubstr("finalize\n")) << step;
            EXPECT_THAT(result.err,
                        AllOf(HasSubstr(step == "finalize" ? "During finalize: " : "During main: "),
                              HasSubstr(" -> no luck\n")))
                << step;
            // A failure before finalize logs the parameter list, which then holds the failing
            // step's name. When finalize itself fails, the list is there only in debug mode.
            EXPECT_EQ(result.out.find("'step=" + step + "'") != std::string::npos,
                      step != "finalize" || debug == std::string("debug=yes"));
            EXPECT_EQ(readText(folder / "out.txt"), "old") << step;
        }
}

TEST_F(MirrorRun, ReportsAFailedStart) {
    // The log file's folder doesn't exist, so the start-up fails. No step has run by then, and
    // finalize must not run either.
    const ProgramResult result = run({"logfile=missing/run.log"});
    EXPECT_EQ(result.status, 1);
    EXPECT_THAT(result.err, HasSubstr("startUp returned status 1, not 0 as expected.\n"));
    EXPECT_THAT(result.out, Not(HasSubstr("finalize")));
}

TEST_F(MirrorRun, LooksUpItsCalibrationFile) {
    // Both files describe the same surface and differ in their start of validity. The new one
    // takes over at noon on 2016-02-17, and the old one serves earlier dates.
    const auto database =
        writeCalibrationDatabase(folder.path(), {{.file = "old.fits",
                                                  .telescope = "QORVAN",
                                                  .instrument = "M1",
                                                  .codeName = "SURFACE",
                                                  .extension = 3},
                                                 {.file = "new.fits",
                                                  .telescope = "QORVAN",
                                                  .instrument = "M1",
                                                  .codeName = "SURFACE",
                                                  .validFrom = "2016-02-17T12:00:00"}});
    const struct {
        // The dates lie a second to either side of noon. A date without a time falls before noon
        // and so picks the old file, while "-" and "now" in any case pick the new one.
        const char *date, *file;
    } cases[] = {
        {"-", "new.fits[1]"},
        {"NoW", "new.fits[1]"},
        {"2016-02-17", "old.fits[3]"},
        {"2016-02-17T11:59:59", "old.fits[3]"},
        {"2016-02-17T12:00:01", "new.fits[1]"},
    };
    for (const auto& [date, file] : cases) {
        // The lower-case value shows that the database keyword is recognised in any case.
        const ProgramResult result = run({"file=quirn", std::string("date=") + date}, database);
        EXPECT_EQ(result.status, 0) << result.err;
        EXPECT_THAT(result.out, AllOf(HasSubstr("   CODENAME:   SURFACE\n"),
                                      HasSubstr("QUIRN surface file: " + (folder / file) + "\n")))
            << date;
    }
    // The failing step is only a means to get the parameter list logged.
    EXPECT_THAT(run({"file=QUIRN", "step=doWork"}, database).out,
                HasSubstr("'file=" + (folder / "new.fits[1]") + "'"))
        << "the parameter list tells which file was used";
    EXPECT_THAT(run({"file=QUIRN", "date=17/02/2016 12:00"}, database).err,
                HasSubstr("resolve() -> The datetime parameter (17/02/2016 12:00)"));
    // A date before the validity of both files must be an error, not a fall back to the oldest
    // file.
    EXPECT_THAT(run({"file=QUIRN", "date=1999-01-01"}, database).err,
                HasSubstr("resolve() -> No surface file found in QUIRN\n"));
}

TEST_F(MirrorRun, NamesTheMissingVariableOfTheDatabase) {
    // QUIRN is set here but QUIRNCONFIG is not, so the lookup gets past the first variable and
    // fails at the second.
    EXPECT_THAT(run({"file=QUIRN"}, {{"QUIRN", "."}}).err,
                HasSubstr("resolve() -> $QUIRNCONFIG environment variable not defined\n"));
}

}  // namespace
