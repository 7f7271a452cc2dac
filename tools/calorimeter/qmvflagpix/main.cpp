/// Flags calorimeter events by good times, coincidences with the anti-coincidence detector and with
/// each other, and pulses of the calibration source.

#include "anticocheck.h"
#include "crosstalkcheck.h"
#include "goodtimecheck.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "outputcolumns/outputcolumns.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "sourcecheck.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using outputcolumns::addColumn;
using qorfits::selectTable;
using qorlog::fail;
using qorlog::logInfo;
using namespace qmvflagpix;

namespace {

// What the examination of the inputs hands on to the work and to the closing. events is the handle
// that clone gives for the output, not the input, and it stays null when nothing is to be changed.
struct Run {
    qorfits::FilePtr events = nullptr, antico = nullptr;
    Windows windows;
    qmvpixelmap::DataType pixelMap;
    std::vector<int> leds;  ///< those with pulses
};

bool hasGoodTimes(const Par& par) { return !text::isNone(par.gtifile); }

// Decides both whether createOutput runs and whether doWork does anything, so the two agree on
// run.events being there. A new check has to be added here, or a run with that check alone would
// do nothing.
bool changesEvents(const Par& par) {
    return par.resetflags || hasGoodTimes(par) || par.calcant || par.calcctrec || par.calcctel ||
           par.calcctel2 || par.calcprox || par.calczdq;
}

void checkInstrument(qorfits::FilePtr events) {
    keywordcheck::requireKeyword(events, "INSTRUME", {"QMV"}, "input file");
    keywordcheck::requireKeyword(events, "DETNAM", {"PIXEL", "BASELINE"}, "input file");
}

// Leaves the file open at its EVENTS table, because checkAntico gets the handle later; finalize
// closes it.
void openAntico(const Par& par, qorfits::FilePtr& antico) {
    qorfits::open(par.inantfile, "", &antico);
    selectTable(antico, "EVENTS");
    const std::string detector = qorfits::getKeyValStr(antico, "DETNAM");
    if (detector != "ANTICO")
        fail("DETNAME keyword in Antico file should be ANTICO, not " + detector);
    logInfo(2) << "Open antico file: " << par.inantfile << "["
               << qorfits::getKeyValStr(antico, "EXTNAME") << "]" << std::endl;
}

void loadPixelMap(Par& par, qmvpixelmap::DataType& map) {
    // The resolved name replaces the parameter's value, so the log line and load both use the file
    // that was really chosen.
    par.pixdeffile = parametervalues::resolveParameter(
        "pixdeffile", par.pixdeffile,
        {.fileType = "pixel map", .instrument = "QMV", .codeName = "PIXMAP"});
    logInfo(3) << "Using pixel map file: " << par.pixdeffile << std::endl;
    qmvpixelmap::load(par.pixdeffile, map);
}

void examineSource(const Par& par, qorfits::FilePtr events, std::vector<int>& leds) {
    double start = 0, stop = 0;
    // findLeds leaves start and stop at -1 when no LED has pulses, and then there is no range to
    // compare.
    leds = findLeds(par.inzdqgti, events, start, stop);
    const double tableStart = qorfits::getKeyValDbl(events, "TSTART");
    const double tableStop = qorfits::getKeyValDbl(events, "TSTOP");
    // Ranges that only touch are accepted: a stop of 2000 against a tableStart of 2000 passes.
    if (start >= 0 && stop >= 0 && (stop < tableStart || tableStop < start))
        fail("TSTART/TSTOP range for input and GTI files not compatible");
}

/// Checks the inputs and reads all that the run needs besides the events.
void examineInputs(Par& par, Run& run) {
    // This handle serves the examination only; the rows to be flagged are reached through the
    // clone.
    const qorfits::OpenFile events(par.infile);
    selectTable(events, "EVENTS");
    qormission::checkEmptyTable(events, par.infile);
    keywordcheck::requireTimes(events, par.infile);
    logInfo(2) << "Input file, extension: " << par.infile << ", "
               << qorfits::getKeyValStr(events, "EXTNAME") << std::endl;
    checkInstrument(events);
    run.windows = settleWindows(par, events);
    if (par.calcant) {
        openAntico(par, run.antico);
        keywordcheck::requireTimes(run.antico, par.inantfile);
        keywordcheck::requireSameEpoch(events, run.antico);
        if (!keywordcheck::haveCommonTime(events, run.antico))
            fail("TSTART/TSTOP range for input and Antico files not compatible");
    }
    // Times can be compared only if they count from the same date, so this is settled before any
    // interval is read.
    if (hasGoodTimes(par)) keywordcheck::requireSameEpoch(events, par.gtifile);
    // One map serves both electrical checks, so it is loaded once if either is on.
    if (par.calcctel || par.calcctel2) loadPixelMap(par, run.pixelMap);
    if (par.calczdq) examineSource(par, events, run.leds);
}

void addColumns(const Par& par, qorfits::FilePtr events) {
    // The multiplicities go with their check alone, while the delay columns also need dtflag. Good
    // times, proximity and the source appear here with no column, since they only set flags.
    const struct {
        bool needed;
        const char *name, *format, *description;
    } columns[] = {
        {par.calcctel, "CTMULT", "I", "Record multiplicity for electrical cross-talk"},
        {par.calcctel && par.dtflag, "DTCTEL", "D", "Seconds between electrical cross-talk events"},
        {par.calcctel2, "CTMULT2", "I", "Record multiplicity for 2nd electrical cross-talk"},
        {par.calcctel2 && par.dtflag, "DTCTEL2", "D",
         "Seconds between 2nd electrical cross-talk events"},
        {par.calcctrec && par.dtflag, "DTCTREC", "D", "Seconds between recoil cross-talk events"},
        {par.calcant && par.dtflag, "DTANT", "D", "Seconds between pixel and antico events"},
    };
    for (const auto& [needed, name, format, description] : columns)
        if (needed && addColumn(events, {name, format, description}))
            logInfo(2) << "Creating column: " << name << std::endl;
}

void createOutput(const Par& par, Run& run) {
    qorfits::clone(par.infile, par.outfile, &run.events, true);
    selectTable(run.events, "EVENTS");
    addColumns(par, run.events);
}

void initialize(Par& par, Run& run) {
    // Comes before createOutput, so an input that is refused here stops the run before anything is
    // cloned.
    examineInputs(par, run);
    if (changesEvents(par))
        createOutput(par, run);
    else
        logInfo(2) << "All checks are off; there is no output" << std::endl;
    qorapp::writeParametersToLog();
}

using EventChecks = std::vector<std::unique_ptr<EventCheck>>;

/// One walk through the rows for all checks.
void flagEvents(const Par& par, EventChecks& checks, CrosstalkCheck& crosstalk,
                qorfits::FilePtr events) {
    EventRow event;
    // One router gathers the event's columns and whatever the checks and the cross-talk connect,
    // all of it before the walk begins.
    qorfits::Router columns(events);
    event.connect(columns, par.ckrisetime);
    for (const auto& check : checks) check->connect(columns, event);
    crosstalk.connect(events, columns, event);
    qorfits::forEachRow(events, [&] {
        // Has to be the first step of a row: after the checks it would wipe the flags that they
        // have just set.
        if (par.resetflags) qorqmv::clear_status(event.status);
        for (const auto& check : checks) check->flag(event);
        crosstalk.writeRow();
    });
    // The last group has no later row to end it, so it is finished here, before the counts are
    // logged.
    crosstalk.finishGroup();
    for (const auto& check : checks) check->logCounts();
    crosstalk.logCounts();
}

void doWork(const Par& par, const Run& run) {
    // Repeats the question of initialize: without a clone run.events is null and there is nothing
    // to walk through.
    if (!changesEvents(par)) return;
    EventChecks checks;
    // The order of these lines is the order in which the checks see each row. The good-time file
    // is read here, when the output already exists.
    if (hasGoodTimes(par)) checks.push_back(checkGoodTimes(par.gtifile));
    if (par.calcant) checks.push_back(checkAntico(run.antico, par, run.windows));
    if (par.calczdq) checks.push_back(checkSource(par.inzdqgti, run.leds, run.windows.zdqdt));
    // Built and run even if no cross-talk check is on, unlike the checks above, which are left out
    // when off.
    CrosstalkCheck crosstalk(par, run.windows, run.pixelMap);
    flagEvents(par, checks, crosstalk, run.events);
}

void finalize(Run& run) {
    qorfits::close(run.events);
    qorfits::close(run.antico);
}

}  // namespace

int main(int argc, char** argv) {
    Par par;
    Run run;
    // The steps share par and run by reference: the first fills par, the second completes it and
    // fills run, and the last two use the results.
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { finalize(run); }, {.tag = zwutils::laterReleaseTag});
}
