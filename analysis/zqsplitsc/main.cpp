/// Splits the events of one module into a file for each combination of star-tracker camera heads
/// that were valid together.

#include "headtables.h"
#include "observation.h"
#include "parameters.h"
#include "report.h"
#include "results.h"
#include "selection.h"
#include "splitrun.h"
#include "stopping.h"
#include "zwinitrun/olderrun.h"
#include "zwutils.h"

using namespace zqsplitsc;

namespace {

// Each step builds on the files of the one before. The guard is made first, so it acts however
// this function ends, by an exception too, and before split stamps the outputs.
void makeOutputs(SplitRun& run) {
    const CleanUp atTheEnd(run);
    prepare(run);
    sortHeads(run);
    mergeHeads(run);
    makeGoodTimes(run);
    dropWithoutGoodTimes(run);
    selectEvents(run);
    removeEmptyOutputs(run);
    addLiveTimes(run);
}

// Inputs are checked and the range file is found before any output is opened, so a wrong parameter
// leaves no new files. Signals are deferred just before that.
void split(const Params& par) {
    checkInputs(par);
    const Observation observation = readObservation(par);
    SplitRun run(par, observation);
    run.rangeFile = findRangeFile(par, observation);
    deferSignals();
    openOutputs(run);
    makeOutputs(run);
    stampOutputs(run);
    finishOutputs(run);
    reportResults(run);
}

void tellEnd(const char* result) {
    drawLine(0);
    reports::tell(0, "Exit with %s.\n", result);
    drawLine(0);
}

void run() {
    set_toolname("zqsplitsc");
    set_toolversion("0.1.1");
    Params par;
    // Without parameters the run ends here, before any closing banner.
    if (reports::statusOf(nullptr, [&] { par = getParams(); })) throw zwinitrun::ReportedFailure{1};
    const int status = reports::statusOf(nullptr, [&] { split(par); });
    // Told on success and on failure, before the status is passed on.
    tellEnd(status ? "Error" : "success");
    if (status) throw zwinitrun::ReportedFailure{status};
}

}  // namespace

int main(int argc, char** argv) { return zwinitrun::runOlderTool(argc, argv, run); }
