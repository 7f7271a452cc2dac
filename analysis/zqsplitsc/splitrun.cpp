/*
 * Settles the names of a run's files at its start and runs the outside programs. As the
 * constructor works out all names at once, the steps and the clean-up agree on them even when the
 * run ends early. Temporary files and scripts carry the process number, which keeps runs that
 * share a folder apart; event files don't. A command stays a list of words until it is run and is
 * joined to one line for messages alone.
 */
#include "splitrun.h"

#include <unistd.h>

#include "libjyv/processes.h"
#include "names.h"
#include "qmb.h"
#include "reports/reports.h"
#include "stopping.h"
#include "vmqmisc/filenames.h"
#include "zwio.h"

namespace zqsplitsc {
namespace {

std::string checkLength(std::string name) {
    // The longest name allowed is one character shorter than QMBMAXLINE, which leaves room for the
    // closing zero in a buffer of that size. The message shows the first 200 characters.
    if (name.size() >= QMBMAXLINE)
        throw reports::Failure()
            .line("the name of a file is too long:\n")
            .line("'%.200s...'\n", name.c_str());
    return name;
}

}  // namespace

SplitRun::SplitRun(const Params& parameters, const Observation& observed)
    : par(parameters),
      observation(observed),
      rangeFile(parameters.chu123rangefile),
      hadSelectionLog(FileExists(selectionLog)),
      hadSelectionTimes(FileExists(selectionTimes)) {
    const std::string process = std::to_string(getpid());
    const std::string temporary = par.outdir + stemFor(par.chu123hkfile, par.stemout) + "_chu";
    // Heads count from 0 in the array but from 1 in names: for process 42, headFiles[0] ends in
    // "_chu1_42.fits".
    for (int head = 0; head < 3; ++head)
        headFiles[head] =
            checkLength(temporary + std::to_string(head + 1) + "_" + process + ".fits");
    mergedFile = checkLength(temporary + "123_merge_" + process + ".fits");
    // Must have as many codes as SplitRun has combinations, since one index serves both.
    constexpr std::array codes{1, 2, 3, 12, 13, 23, 123};
    const std::string stem = stemFor(par.infile, par.stemout);
    for (std::size_t i = 0; i < codes.size(); ++i) {
        Combination& combination = combinations[i];
        const std::string code = std::to_string(codes[i]);
        combination.code = codes[i];
        combination.gtiFile = checkLength(temporary + code + "_gti_" + process + ".fits");
        combination.scriptFile =
            checkLength(par.outdir + "plovark_chu" + code + "_" + process + ".xco");
        combination.outFile = zwutils::madeUpName(
            checkLength(par.outdir + eventFileName(stem, moduleOf(observation.instrument), codes[i],
                                                   par.isStrict)));
    }
}

// Puts final names in place of the drafts' paths. Blanks inside words aren't marked, so the line
// is for reading and not for running.
std::string joined(const Command& command) {
    std::string line;
    for (const std::string& word : command) line += (line.empty() ? "" : " ") + word;
    return zwutils::withFinalNames(line);
}

bool execute(const Command& command, const char* ending) {
    reports::tell(2, "Info: executing '%s'%s", joined(command).c_str(), ending);
    const int status = jyv::runProgram(command);
    // Comes before the status is judged. Ctrl-C often ends the started program too, and the run
    // should then report the stop and not a failed command.
    endIfAsked();
    return status == 0;
}

}  // namespace zqsplitsc
