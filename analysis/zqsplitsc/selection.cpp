/*
 * Finds the good times of each combination of camera heads and selects the events in them, by
 * running outside programs. The drafts must be open before prepare, which puts their paths into
 * scripts and commands. Then makeGoodTimes, dropWithoutGoodTimes, selectEvents, removeEmptyOutputs
 * and addLiveTimes follow in this order, each using the files of the steps before. They share the
 * SplitRun: a combination that loses its good time has its commands cleared, and the later steps
 * pass over it.
 */
#include "selection.h"

#include <unistd.h>

#include <cstring>
#include <fstream>

#include "expressions.h"
#include "fitscalls/fitscalls.h"
#include "fitscalls/times.h"
#include "highfits/checkedfile.h"
#include "reports/reports.h"
#include "vmqmisc/filenames.h"

using reports::Failure;
using reports::tell;

namespace zqsplitsc {
namespace {

/// As one word of a command in the selection program's language.
std::string quoted(const std::string& name) {
    std::string word;
    for (const char letter : name) {
        if (std::strchr(" \"$;[\\]{}#", letter)) word += '\\';
        word += letter;
    }
    return word;
}

// postfr tells how far a row's state holds towards the next row. With good rows at 0 to 9 seconds,
// the strict mode ends the interval at 9, so an event at 9.5 is lost; the normal mode reaches
// almost to 10 and keeps it. The "[1]" picks the first extension of the merged file.
Command goodTimeCommand(const SplitRun& run, const Combination& combination) {
    return {"vorstelg",
            "time=TIME",
            "prefr=0",
            run.par.isStrict ? "postfr=0" : "postfr=0.999999",
            "expr=" + combination.expression,
            "infile=" + run.mergedFile + "[1]",
            "outfile=" + combination.gtiFile,
            "clobber=no",
            "compact=no"};
}

// The program gets the draft itself as its infile, so the events must have been selected into it
// before this runs.
Command liveTimeCommand(const SplitRun& run, const Combination& combination) {
    return {"zqlivetime",
            "clobber=no",
            "outfile=NONE",
            "chatter=3",
            "hkfile=" + run.par.hkfile,
            "infile=" + combination.output->path(),
            "history=yes"};
}

void writeScript(const Params& par, const Combination& combination, const std::string& output) {
    std::ofstream script(combination.scriptFile);
    script << selectionScript(par, combination, output);
    // Closing writes what is still buffered, so the stream is checked after it. A full disk would
    // otherwise go unnoticed.
    script.close();
    if (!script)
        throw Failure()
            .line("Unable to create\n")
            .line("'%s' file.\n", combination.scriptFile.c_str());
}

/// How many good times a file has; extension is what messages call their table.
long long countGoodTimes(const std::string& path, const char* extension) {
    const char* name = path.c_str();
    highfits::ReportedFile file(name);
    highfits::checkOpened(file, name);
    int status = 0;
    // One status goes through both calls and is looked at once, before the number of rows is used.
    fitscalls::moveToGoodTimes(file, &status);
    const long long rows = fitscalls::countRows(file, &status);
    if (status)
        throw Failure().line("Unable to move in %s.\n", extension).line("in '%s' file.\n", name);
    return rows;
}

}  // namespace

std::string selectionScript(const Params& par, const Combination& combination,
                            const std::string& output) {
    // Without a slash rfind gives npos, and adding 1 wraps to 0, so the whole text is the name and
    // the folder is "./". For "/data/ev.fits" the start is 6, which gives "/data/" and "ev.fits".
    // The script needs the two on separate lines.
    const std::size_t nameStart = par.infile.rfind('/') + 1;
    const std::string folder = nameStart ? par.infile.substr(0, nameStart) : "./";
    // With the parameters' names, since a "=" in a file's name would end one.
    return "plov" + std::to_string(getpid()) + "\nread event\n" + folder + "\n" +
           par.infile.substr(nameStart) +
           "\nyes\nfilter time file timefile=" + quoted(combination.gtiFile) +
           "\nextract events copyall=yes\nsave events outfile=" + quoted(output) + "\nno\nquit\nno";
}

// Rewrites only scripts that exist, so a run that failed before prepare doesn't get new ones. The
// draft's path gives way to the final name.
void finishScripts(const SplitRun& run) {
    for (const Combination& combination : run.combinations)
        if (FileExists(combination.scriptFile.c_str()))
            writeScript(run.par, combination, combination.outFile);
}

// Reads all expressions before the first script is written, so a range file that can't be used
// fails the run without leaving scripts.
void prepare(SplitRun& run) {
    for (Combination& combination : run.combinations)
        combination.expression = readExpression(run.rangeFile, combination.code);
    for (Combination& combination : run.combinations) {
        combination.gtiCommand = goodTimeCommand(run, combination);
        // Filling this command is what makes the combination active, as isActive looks at nothing
        // else.
        combination.selectCommand = {"plovark", "@" + combination.scriptFile};
        combination.livetimeCommand = liveTimeCommand(run, combination);
        writeScript(run.par, combination, combination.output->path());
    }
}

// Runs for all combinations without asking isActive, since none can have been dropped before this
// step.
void makeGoodTimes(const SplitRun& run) {
    for (const Combination& combination : run.combinations)
        if (!execute(combination.gtiCommand))
            throw Failure().line("exec '%s' \n", joined(combination.gtiCommand).c_str());
}

void dropWithoutGoodTimes(SplitRun& run) {
    for (Combination& combination : run.combinations) {
        // A combination that never occurs still has a file here, with a table of no rows. A file
        // that can't be read throws instead of counting as empty.
        if (countGoodTimes(combination.gtiFile, "STDGTI") > 0) continue;
        tell(2, "Info: rows number=%d in file '%s'.\n", 0, combination.gtiFile.c_str());
        // The name of the good time file stays, for later messages and for the removal at the end.
        combination.deactivate();
    }
}

void selectEvents(const SplitRun& run) {
    for (const Combination& combination : run.combinations) {
        if (!combination.isActive())
            tell(2, "Info: file '%s' is empty.\n", combination.gtiFile.c_str());
        else if (!execute(combination.selectCommand, ".\n"))
            throw Failure().line("exec '%s'.\n", joined(combination.selectCommand).c_str());
    }
}

void removeEmptyOutputs(SplitRun& run) {
    for (Combination& combination : run.combinations) {
        if (!combination.isActive()) continue;
        const char* name = combination.outFile.c_str();
        // Good times of the heads alone don't guarantee good times in the event file, so the
        // selected result is counted as well.
        if (countGoodTimes(combination.output->path(), "GTI") > 0) {
            tell(4, "Info: File '%s' is not empty.\n", name);
            continue;
        }
        combination.deactivate();
        tell(2, "Info: Remove empty file '%s'.\n", name);
        // Deletes the draft, though the message shows the final name. An older file of that name
        // isn't touched here but in finishOutputs.
        if (unlink(combination.output->path().c_str()))
            throw Failure().line("Unable to remove\n").line("'%s' file.\n", name);
    }
}

void addLiveTimes(const SplitRun& run) {
    for (const Combination& combination : run.combinations)
        if (combination.isActive() && !execute(combination.livetimeCommand))
            throw Failure().line("exec '%s' \n", joined(combination.livetimeCommand).c_str());
}

}  // namespace zqsplitsc
