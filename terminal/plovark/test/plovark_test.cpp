/*
 * Runs the plovark program as a user would, in a scratch folder, and checks its exit status,
 * output, log and the FITS files it writes. The fixture supplies an event file and a file of good
 * times; runScript() passes the commands as a script, type() as typed lines. Many tests begin with
 * the lines in reading, then filter, extract and save, and read the columns of out.fits back. The
 * numbers are small enough to follow by hand: the events come every 10 s from 100 to 190 s.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "testing/fitstable.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// The date keys equal those of events(), so both count from the same epoch.
FitsTable goodTimes(const std::vector<std::pair<double, double>>& intervals,
                    const std::string& name = "STDGTI") {
    FitsTable table(name, {{"START", "1D", "s"}, {"STOP", "1D", "s"}});
    table.key("MJDREFI", 51910).key("MJDREFF", 0.5);
    for (const auto& [start, stop] : intervals) table.row({start, stop});
    return table;
}

// PI is the row's index, from 0 to 9, and so tells which events were kept. ONTIME is the 40 s of
// good times in the fixture's event file, the total against which EXPOSURE shrinks.
FitsTable events() {
    FitsTable table("EVENTS", {{"PI", "1J"}, {"TIME", "1D", "s"}});
    table.key("MJDREFI", 51910).key("MJDREFF", 0.5).key("ONTIME", 40.0).key("EXPOSURE", 20.0);
    for (int i = 0; i < 10; ++i) table.row({i, 100.0 + 10 * i});
    return table;
}

class Plovark : public testing::Test {
protected:
    Plovark() {
        // BADPIX has START and STOP too and stands before the good times: these columns alone must
        // not make it a table of them. Its 0-1 s would leave no events.
        FitsTable primary, pixels("BADPIX", {{"X", "1J"}, {"START", "1D"}, {"STOP", "1D"}});
        writeFits(folder / "events.fits",
                  {primary.key("EXPOSURE", 20.0), events(), pixels.row({7, 0, 1}),
                   goodTimes({{100, 120}, {150, 170}})});
        // With the events' own times, 100-120 and 150-170, the first row leaves 110-120 and
        // 150-155. The second touches them at 170 alone, which gives no interval, and the last two
        // are invalid for their NAN.
        writeFits(folder / "times.fits",
                  {goodTimes({{110, 155}, {170, 300}, {NAN, 400}, {100, NAN}})});
    }

    /// Runs the lines as a script.
    ProgramResult runScript(const std::string& lines) const {
        writeText(folder / "script.xco", lines);
        return runProgram("plovark", folder.path(), {"@script.xco"});
    }
    // Unlike a script, typed lines go on after an error, which still makes the exit status 1.
    ProgramResult type(const std::string& lines) const {
        return runProgram("plovark", folder.path(), {}, {{"ZJKNOREADLINE", "1"}}, lines);
    }

    const ScratchFolder folder;
    // Answers in the order of the questions: the session's name, the command, then the folder, the
    // file and whether to drop former time filters.
    const std::string reading = "plov1\nread event\n./\nevents.fits\nyes\n";
};

}  // namespace

TEST_F(Plovark, CopiesTheEventsOfGoodTimes) {
    // The time file's name is a link here. The program has to replace the link itself and leave
    // the file behind it alone, which the last two checks confirm.
    writeText(folder / "linked", "another's");
    std::filesystem::create_symlink("linked", folder / "plov_timefile.asc");
    const ProgramResult result =
        runScript(reading +
                  "filter time file times.fits\nextract events copyall=yes\nsave events out.fits\n"
                  "no\nquit\nno");
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_EQ(result.err,
              "times.fits: row 3 is no good time, with START nan and STOP 400 (the first of 2 such "
              "rows)\n");
    const std::string out = folder / "out.fits";
    EXPECT_THAT(readColumn(out, "EVENTS", "TIME"), ElementsAre(110, 120, 150));
    EXPECT_THAT(readColumn(out, "EVENTS", "PI"), ElementsAre(1, 2, 5));
    EXPECT_THAT(readColumn(out, "STDGTI", "START"), ElementsAre(110, 150));
    EXPECT_THAT(readColumn(out, "STDGTI", "STOP"), ElementsAre(120, 155));
    EXPECT_THAT(readColumn(out, "BADPIX", "X"), ElementsAre(7));
    // The primary header has the key as well, and both must shrink: 20 s times 15/40.
    for (const char* hdu : {"", "EVENTS"})
        EXPECT_EQ(std::stod(*readKey(out, hdu, "EXPOSURE")), 7.5) << "15 s of 40";
    EXPECT_THAT(readText(folder / "plovark.log"), HasSubstr("plov1> save events out.fits\n"));
    EXPECT_EQ(readText(folder / "plov_timefile.asc"), "110 120\n150 155\n");
    EXPECT_EQ(readText(folder / "linked"), "another's");
}

// Neighbouring choices share the ends 110 and 160, and an event there goes to the later one. Those
// at 120 and 170 are kept although they lie at a stop, because the file's own good times end
// there.
TEST_F(Plovark, EachEventBelongsToOneOfSeveralChoices) {
    // Also those at their ends, though times that have been days are off by some 1e-7 s.
    const struct {
        std::pair<double, double> times;
        std::vector<double> kept;
    } choices[] = {
        {{100 + 3e-7, 110}, {100}}, {{110, 160}, {110, 120, 150}}, {{160, 170 - 3e-7}, {160, 170}}};
    for (const auto& [times, kept] : choices) {
        writeFits(folder / "times.fits", {goodTimes({times})});
        // The "!" lets a round replace the out.fits of the round before.
        EXPECT_EQ(runScript(reading + "filter time file times.fits\nextract events\n"
                                      "save events !out.fits\nno\nquit\nno")
                      .status,
                  0);
        EXPECT_EQ(readColumn(folder / "out.fits", "EVENTS", "TIME"), kept);
    }
}

TEST_F(Plovark, ANameMayChooseTheTableOfGoodTimes) {
    writeFits(folder / "times.fits", {goodTimes({{110, 300}}), goodTimes({{95, 105}})});
    // Braces keep Tcl from running [2] as a command. The second table, 95-105, holds just the
    // event at 100; the first would have given 110, 120, 150, 160 and 170.
    EXPECT_EQ(runScript(reading + "filter time file {times.fits[2]}\nextract events\n"
                                  "save events out.fits\nno\nquit\nno")
                  .status,
              0);
    EXPECT_THAT(readColumn(folder / "out.fits", "EVENTS", "TIME"), ElementsAre(100));
}

// The message is due for two tables of the same name and for GTI0 beside GTI1. It isn't due where
// the name chooses a table, nor for GTI, STDGTI and GTI0 together.
TEST_F(Plovark, TellsWhereOnlyTheFirstTableCounts) {
    const FitsTable times = goodTimes({{100, 170}});
    writeFits(folder / "two.fits", {times, times});
    writeFits(folder / "one.fits",
              {goodTimes({{100, 170}}, "GTI"), times, goodTimes({{100, 120}}, "GTI0")});
    writeFits(folder / "events.fits",
              {events(), goodTimes({{100, 120}}, "GTI0"), goodTimes({{100, 120}}, "GTI1")});
    const std::string out = runScript(reading +
                                      "filter time file two.fits\nfilter time file {two.fits[2]}\n"
                                      "filter time file one.fits\nquit\nno")
                                .out;
    const std::string told = "Of its tables of good times only the first counts.\n",
                      filtered = "The events are filtered by the times of ";
    EXPECT_THAT(out, HasSubstr("Read ./events.fits.\n" + told + filtered + "two.fits.\n" + told +
                               filtered + "two.fits[2].\n" + filtered + "one.fits.\n"));
    // The message would follow the line about the filter, so the output must end with that line.
    EXPECT_TRUE(out.ends_with("one.fits.\n")) << out;
}

// Without ONTIME the total comes from the table of good times, 100-140. The filter leaves 110-140
// of it, so 20 s become 20 * 30/40 = 15. DEADC is a ratio and must stay.
TEST_F(Plovark, ExposuresShrinkAlsoWithoutATotalOfGoodTimes) {
    FitsTable events("EVENTS", {{"TIME", "1D", "s"}});
    writeFits(folder / "events.fits",
              {events.key("EXPOSURE", 20.0).key("DEADC", 0.9).row({120}), goodTimes({{100, 140}})});
    EXPECT_EQ(runScript(reading + "filter time file times.fits\nextract events\n"
                                  "save events out.fits\nno\nquit\nno")
                  .status,
              0);
    EXPECT_EQ(std::stod(*readKey(folder / "out.fits", "EVENTS", "EXPOSURE")), 15) << "30 s of 40";
    EXPECT_EQ(std::stod(*readKey(folder / "out.fits", "EVENTS", "DEADC")), 0.9);
}

// The file has no table of good times, so one is made from TSTART and TSTOP. Its numbers count
// from the events' zero point and would mean other times without the TIMEZERI and TIMEZERF keys.
TEST_F(Plovark, NewGoodTimesKeepTheEventsZeroPoint) {
    FitsTable events("EVENTS", {{"TIME", "1D", "s"}});
    events.key("MJDREFI", 51910).key("MJDREFF", 0.5).key("TIMEZERI", 7).key("TIMEZERF", 0.5);
    events.key("TSTART", 100.0).key("TSTOP", 200.0).row({120});
    writeFits(folder / "events.fits", {events});
    const ProgramResult result =
        runScript(reading + "extract events\nsave events out.fits\nno\nquit\nno");
    EXPECT_EQ(result.status, 0);
    EXPECT_THAT(result.out, HasSubstr("no good times: all from TSTART to TSTOP counts"));
    EXPECT_EQ(readKey(folder / "out.fits", "GTI", "TIMEZERI"), "7");
    EXPECT_EQ(std::stod(*readKey(folder / "out.fits", "GTI", "TIMEZERF")), 0.5);
    EXPECT_EQ(std::stod(*readKey(folder / "out.fits", "GTI", "TSTOP")), 200);
}

// A row holds just the length and place of its list, which is stored behind the table. The kept
// row is the third, so its list must still be found once the rows before it are gone.
TEST_F(Plovark, EventsKeepTheirListsAndWholeSecondsCountAsTimes) {
    FitsTable lists("EVENTS", {{"TIME", "1J", "s"}, {"HITS", "1PJ"}});
    lists.row({100, std::vector<double>{1, 2}}).row({130, std::vector<double>{3}});
    lists.row({160, std::vector<double>{4, 5, 6}});
    writeFits(folder / "events.fits", {lists, goodTimes({{150, 170}})});
    EXPECT_EQ(runScript(reading + "extract events\nsave events out.fits\nno\nquit\nno").status, 0);
    EXPECT_THAT(readColumn(folder / "out.fits", "EVENTS", "TIME"), ElementsAre(160));
    EXPECT_THAT(readColumn(folder / "out.fits", "EVENTS", "HITS"), ElementsAre(4, 5, 6));
}

// In seconds the events are at 119, 121 and 380, and the good times are 120-240 and 360-420. The
// filter of 100-200 leaves 120-200, so 121 remains. The new table is in minutes again, 2 to
// 200/60, and without the PIXELS column.
TEST_F(Plovark, TimesMayHaveAnyUnitAndGoodTimesOtherColumns) {
    FitsTable events("EVENTS", {{"TIME", "1D", "ms"}});
    FitsTable times("GTI", {{"PIXELS", "1PJ"}, {"START", "1D", "min"}, {"STOP", "1D", "min"}});
    times.row({std::vector<double>{1, 2}, 2, 4}).row({std::vector<double>{3}, 6, 7});
    writeFits(folder / "events.fits", {events.row({119e3}).row({121e3}).row({380e3}), times});
    writeFits(folder / "times.fits", {goodTimes({{100, 200}})});
    EXPECT_EQ(runScript(reading + "filter time file times.fits\nextract events\n"
                                  "save events out.fits\nno\nquit\nno")
                  .status,
              0);
    EXPECT_THAT(readColumn(folder / "out.fits", "EVENTS", "TIME"), ElementsAre(121e3));
    EXPECT_THAT(readColumn(folder / "out.fits", "GTI", "START"), ElementsAre(2));
    EXPECT_THAT(readColumn(folder / "out.fits", "GTI", "STOP"), ElementsAre(200 / 60.));
    EXPECT_EQ(readKey(folder / "out.fits", "GTI", "TFIELDS"), "2");
}

// The interval lies in the gap between 120 and 150. Having nothing in common is no error: the
// tables are written without rows.
TEST_F(Plovark, FilesWithoutCommonTimesHaveEmptyTables) {
    writeFits(folder / "none.fits", {goodTimes({{121, 149}})});
    EXPECT_EQ(runScript(reading + "filter time file none.fits\nextract events copyall=no\n"
                                  "save events out.fits\nno\nquit\nno")
                  .status,
              0);
    EXPECT_THAT(readColumn(folder / "out.fits", "EVENTS", "TIME"), IsEmpty());
    EXPECT_THAT(readColumn(folder / "out.fits", "STDGTI", "START"), IsEmpty());
    EXPECT_ANY_THROW(countRows(folder / "out.fits", "BADPIX")) << "copyall=no";
}

TEST_F(Plovark, AScriptEndsWithItsFirstError) {
    // Several cases go on with commands after the faulty one. These must not run, or out.fits
    // could appear or the status change. The last case also shows that a message gives the final
    // name of a draft.
    const struct {
        std::string lines, message;
    } cases[] = {
        {"plov1\nread event\n./\nmissing.fits\nyes\nsave events out.fits\n", "missing.fits"},
        {reading + "save events out.fits\nno\n", "extract the events first"},
        {reading + "extract events colour=red\nquit\nno\n", "colour"},
        {reading + "nonsense\nquit\nno\n", "invalid command name \"nonsense\""},
        {reading + "extract events\nsave events !events.fits\n", "events.fits is also an input"},
        {reading + "filter time file {times.fits[1]}\nextract events\nsave events !times.fits\n",
         "times.fits is also an input"},
        {reading + "filter time file script.xco\nquit\nno\n", "script.xco"},
        {reading + "filter time file ~nosuchuser/times.fits\nquit\nno\n", "~nosuchuser/times.fits"},
        {reading + "filter time file curve.fits\nquit\nno\n", "count from different dates"},
        {reading + "filter time file energies.fits\nquit\nno\n", "START must be in s, not keV"},
        {reading + "filter time file cut.fits\nquit\nno\n", "the good times of cut.fits"},
        {"plov1\nread event\n./\ncutevents.fits\nyes\n", "the events of ./cutevents.fits"},
        {reading + "extract events\nsave events times.fits\n", "times.fits exists"},
        {"plov1\nread event\n./\nbroken.fits\nyes\n", "the good times of ./broken.fits"},
        {"plov1\nread event\n./\nheadless.fits\nyes\n", "can't read the events of ./headless.fits"},
        {"plov1\nread event\n./\npacked.fits\nyes\n", "packed.fits is packed"},
        {reading + "extract events\nsave events none/out.fits.draft-12-34\n", "none/out.fits:"},
    };
    FitsTable curve("GTI", {{"START", "1D"}, {"STOP", "1D"}});
    // TIMEZERO moves these times by 1e8 s against the events', which makes the two dates differ.
    writeFits(folder / "curve.fits", {curve.key("TIMEZERO", 1e8).row({0, 50})});
    FitsTable energies("GTI", {{"START", "1D", "keV"}, {"STOP", "1D", "keV"}});
    writeFits(folder / "energies.fits", {energies.row({0, 50})});
    writeFits(folder / "cut.fits", {goodTimes({{110, 155}})});
    promiseRows(folder / "cut.fits");
    writeFits(folder / "cutevents.fits", {events()});
    promiseRows(folder / "cutevents.fits");
    writeFits(folder / "packed.fits", {events().key("ZTABLE", 1)});
    const std::string before = readText(folder / "events.fits"), extension = "XTENSION";
    std::string broken = before;
    // Spoils the header of the second extension, BADPIX. The events before it are still found, but
    // the search for good times fails there. Spoiling the first one too, below, hides the events
    // as well.
    broken[broken.find(extension, broken.find(extension) + 1)] = '?';
    writeText(folder / "broken.fits", broken);
    broken[broken.find(extension)] = '?';
    writeText(folder / "headless.fits", broken);
    for (const auto& [lines, message] : cases) {
        const ProgramResult result = runScript(lines);
        EXPECT_EQ(result.status, 1) << lines;
        EXPECT_THAT(result.err, HasSubstr(message));
        EXPECT_FALSE(std::filesystem::exists(folder / "out.fits"));
    }
    // The attempts to save over the input must leave it unchanged to the byte.
    EXPECT_EQ(readText(folder / "events.fits"), before);
    EXPECT_EQ(runProgram("plovark", folder.path(), {"@missing.xco"}).status, 1);
}

// The file's name is left out of the read command, so the next line answers the question for it.
// Tcl replaces ${name} in that answer too, and the log shows the result. Extracting without
// copyall asks nothing.
TEST_F(Plovark, AsksForWhatACommandLineLeavesOut) {
    const std::string out =
        type(
            "try\nset name events\nread event ./\n${name}.fits\nyes\nlparm read\nlcmd\n"
            "extract events\nquit\nno\n")
            .out;
    EXPECT_THAT(
        out,
        AllOf(HasSubstr("try> "), HasSubstr("Event file "), HasSubstr("Read ./events.fits.\n"),
              HasSubstr("              data[s] = event               Data to read (only event)\n"),
              HasSubstr("lparm,xlog,script,lcmd,term,read,filter,extract,save,"),
              Not(HasSubstr("Copy everything"))));
    EXPECT_THAT(readText(folder / "plovark.log"), HasSubstr("Event fileevents.fits\n"));
}

// Names end at the first blank, lose the marks * and @, and are cut to 15 characters; one made of
// marks alone keeps a single @. With the three special names before c3, a list that ends at c99
// has 100 names.
TEST_F(Plovark, CommandNamesLoseTheirMarks) {
    std::filesystem::create_directory(folder / "bin");
    const auto listed = [this] {
        return runProgram("plovark", folder.path(), {}, {{"QUVELS", folder.path()}}, "try\nlcmd\n");
    };
    EXPECT_THAT(listed().err, HasSubstr("Can not find the file: " + (folder / "bin/tplovark.cmd")));
    std::string names = "re*ad@@ and more\n@@@\n" + std::string(20, 'n') + "\n";
    for (int i = 3; i < 150; ++i) names += "c" + std::to_string(i) + "\n";
    writeText(folder / "bin/tplovark.cmd", names);
    EXPECT_THAT(listed().out, AllOf(HasSubstr("term,read,@," + std::string(15, 'n') + ",c3,"),
                                    HasSubstr(",c99\n")));
}

// The word event stands second, behind the named argument, so it isn't taken for the first
// parameter. The program therefore asks for the data, but not for the folder, which has its value
// by name.
TEST_F(Plovark, NamedArgumentsCountForTheirOwnParameters) {
    const std::string out = type("try\nread datadir=. event\nevent\nnone.fits\nyes\nquit no\n").out;
    EXPECT_THAT(out, AllOf(HasSubstr("Data to read"), Not(HasSubstr("Folder of"))));
}

TEST_F(Plovark, ShellScriptsKeepTheirStatusAndOutput) {
    writeText(folder / "good", "echo output\n");
    using std::filesystem::perms;
    // The script can't be executed at first. Running it adds the owner's rights and leaves those
    // of others alone, as checked below.
    std::filesystem::permissions(folder / "good", perms::owner_read | perms::others_read);
    writeText(folder / "bad", "exit 3\n");
    // A script in the folder must win over the system command of the same name.
    writeText(folder / "ls", "echo from here\n");
    const ProgramResult result = type("try\nshell good\nshell ls\nquit no\n");
    EXPECT_EQ(result.status, 0) << result.err;
    EXPECT_THAT(result.out, AllOf(HasSubstr("output\n"), HasSubstr("from here\n")));
    EXPECT_THAT(readText(folder / "plovark.log"), HasSubstr("\noutput\n"));
    EXPECT_EQ(std::filesystem::status(folder / "good").permissions(),
              perms::owner_all | perms::others_read);
    const ProgramResult failed = type("try\nshell bad\nquit no\n");
    EXPECT_EQ(failed.status, 1);
    EXPECT_THAT(failed.err, HasSubstr("the shell script bad failed"));
}

// The first lcmd runs with the terminal off and goes to the log alone, the second with the log off
// and goes to the terminal alone.
TEST_F(Plovark, TheTerminalAndTheLogAreSwitchedOnTheirOwn) {
    const std::string out =
        type("try\nxlog other\nterm off\nlcmd\nterm on\nxlog off\nlcmd\nquit no\n").out;
    EXPECT_EQ(out.find("lparm,xlog"), out.rfind("lparm,xlog"));
    const std::string log = readText(folder / "other.log");
    EXPECT_TRUE(log.starts_with("The log file is set to be other.log.\n")) << log;
    // The same place from both ends means that the list isn't there twice; the next check makes
    // sure that it is there.
    EXPECT_EQ(log.find("lparm,xlog"), log.rfind("lparm,xlog"));
    EXPECT_NE(log.find("lparm,xlog"), log.npos);
}

// Three typed commands fail: reading none.fits, saving before extracting, and extra. The script
// saved on quitting must lack them, since a script ends with status 1 at its first error.
TEST_F(Plovark, ASessionCanBeRunAgainWithoutItsErrors) {
    const std::string events = folder / "events.fits";
    EXPECT_EQ(type("again\nread event . none.fits\nyes\nread event . " + events +
                   " yes\nsave events !out.fits no\nextra\nextract events\n"
                   "save events !out.fits\nyes\nquit\nyes\n")
                  .status,
              1);
    // Removed so that the columns read below come from the second run.
    std::filesystem::remove(folder / "out.fits");
    EXPECT_EQ(runProgram("plovark", folder.path(), {"@again.xco"}).status, 0);
    // Without a filter the file's own times count, 100-120 and 150-170.
    EXPECT_THAT(readColumn(folder / "out.fits", "EVENTS", "PI"), ElementsAre(0, 1, 2, 5, 6, 7));
}
