/// Corrects the pulse heights of the CCD camera's events, grades them and finds their channels.

#include "eventcolumns.h"
#include "eventheader.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorgen_1.0/qorrandom.h"
#include "loaders.h"
#include "processing.h"
#include "qorapp.h"
#include "qorgen.h"
#include "qormission.h"
#include "toolrun/toolrun.h"
#include "zwio.h"

using qorlog::fail;
using qorlog::logInfo;
using qorlog::logWarning;
using namespace vendasklib;

namespace {

/// What initialize finds out for doWork.
struct Run {
    // Set by initialize, used for reading and writing by doWork, and closed by finalize.
    qorfits::FilePtr events = nullptr;
    Keywords keywords;
    std::vector<std::string> debugColumns;  ///< those to fill
    Calibration calibration;
};

void requireFile(bool corrects, const char* correction, const std::string& file,
                 const char* title) {
    if (corrects && file == "NONE")
        fail(std::string("Parameter ") + correction + " set to true but no " + title +
             " file given");
}

// Runs before loadCalibration and follows the same switches, so a correction without its file
// stops the tool before any calibration is read. Keep the two in step.
void checkCalibrationFiles(const Params& par) {
    requireFile(par.evnoddcor, "evnoddcor", qorgen::strtoupper(par.vtevnoddfile), "even odd");
    requireFile(par.chtrailcor, "chtrailcor", par.chtrailfile, "charge trail");
    requireFile(par.cticor, "cticor", par.ctifile, "CTI");
    requireFile(par.spthquirn, "spthquirn", par.spthfile, "split threshold");
    requireFile(par.gaincor, "gaincor", par.gainfile, "gain");
    if (par.startcol != "PHA" && par.patternfile == "NONE") fail("No grade file input.");
}

// Loads only what the switches ask for; the other members of calibration stay as they were
// constructed. par isn't const because the loaders take its file names by reference and may
// replace them. Housekeeping data serve the even-odd correction alone, and the tool can go without
// them.
void loadCalibration(Params& par, const Observation& observation, Calibration& calibration) {
    if (par.evnoddcor) {
        if (par.hkfile != "NONE") loadHK(par, observation, calibration.hk);
        loadEvenOdd(par.vtevnoddfile, observation, calibration.evenOdd);
    }
    if (par.chtrailcor) loadChargeTrail(par.chtrailfile, observation, calibration.chargeTrail);
    if (par.cticor) loadCTI(par.ctifile, observation, calibration.cti, calibration.anomalies);
    if (par.spthquirn) loadSpTh(par.spthfile, observation, calibration.splitThresholds);
    if (par.gaincor) loadGain(par.gainfile, observation, calibration.gains);
    if (par.startcol != "PHA") loadGrade(par.patternfile, observation, calibration.grades);
}

// The order counts: the clone comes first, as everything after it works on the output file, and
// the EVENTS table must be selected before its rows, times and keywords are read. The observation
// found there then steers the choice of calibration.
void initialize(Params& par, Run& run) {
    qorfits::clone(par.infile, par.outfile, &run.events, true);
    qorfits::selectTable(run.events, "EVENTS");
    if (qorfits::numRows(run.events) == 0) fail("No rows in input event file");
    keywordcheck::requireTimes(run.events, par.infile);
    const Observation observation = ccdcalibrationtable::readObservation(run.events);
    run.keywords = readKeywords(run.events, par);
    run.debugColumns = prepareColumns(run.events, par);
    checkCalibrationFiles(par);
    loadCalibration(par, observation, run.calibration);
    // Tests the same condition as the call of loadHK, so the epochs are compared just when the
    // housekeeping file is used.
    if (par.evnoddcor && par.hkfile != "NONE")
        keywordcheck::requireSameEpoch(run.events, qorfits::OpenFile(par.hkfile, par.hkext));
    qorapp::writeParametersToLog();
}

/// Tells where processing starts, and warns of corrections that the start column may already have.
void logStart(const Params& par) {
    const Stage start = stageOf(par.startcol);
    logInfo(2) << "Starting with " << par.startcol << "." << std::endl;
    if (start == Stage::phas || start == Stage::pha)
        logInfo(2) << (par.randomize          ? "Randomization will be applied to input PHAS."
                       : start == Stage::phas ? "No randomization will be applied to input PHAS."
                                              : "Randomization will not be applied to input PHAS.")
                   << std::endl;
    const struct {
        const char* name;
        Stage outcome;
        bool on;
    } corrections[] = {{"even-odd", Stage::evenOdd, par.evnoddcor},
                       {"charge trail", Stage::trailCorr, par.chtrailcor},
                       {"CTI", Stage::ctiCorr, par.cticor}};
    // Relies on the values of Stage rising in the order of processing. Starting at Stage::ctiCorr
    // with cticor on, for example, the outcome equals the start and the warning appears.
    for (const auto& [name, outcome, on] : corrections)
        if (on && outcome <= start)
            logInfo(2) << "WARNING:  Starting column is " << par.startcol << " but " << name
                       << " correction is turned on.  Correction "
                       << (start == Stage::pha
                               ? "will be applied to PHAS but not used to calculate PHA."
                               : "may have already been applied.")
                       << std::endl;
    if (par.cticor && !par.ctigrade)
        logInfo(2) << "Grade-dependent CTI correction will not be applied ." << std::endl;
    if (par.cticor && par.phcutvalue)
        logInfo(2) << "PH_CUT = " << par.phcut << "will be used in CTI correction, not QUIRN value."
                   << std::endl;
}

// Says nothing where hkfile is NONE, since no temperatures could be expected then.
void warnOfMissingTemperatures(const Params& par, long long events) {
    if (events > 0 && par.hkfile != "NONE")
        logWarning(1) << events << " events aren't corrected for the video temperature, as "
                      << par.hkfile << " has none for their times" << std::endl;
}

void doWork(const Params& par, Run& run) {
    logStart(par);
    // Has to come before the first event is processed, so that the same seed gives the same random
    // numbers.
    if (par.randomize) qorgen::seedRandom(par.seed);
    EventRow row;
    qormission::ProcStatus procStatus;
    qorfits::Router router(run.events);
    // Ties the columns to row and procStatus. From here on each step of forEachRow refills these
    // same objects, and writeRow puts the values that process left in them back into the table.
    connectColumns(router, row, procStatus, par, run.debugColumns);

    EventProcessor processor(par, run.keywords, run.calibration);
    qorfits::forEachRow(run.events, [&] {
        row.number = qorfits::currentRow(run.events);
        // Read afresh for each event, because procStatus holds the status of the current row only.
        row.usable = procStatus.isGood();
        processor.process(row);
        qorfits::writeRow(run.events);
    });
    writeLimits(run.events, par);
    // The counts are gathered over all rows, so they are read only after the loop.
    processor.counts().log();
    warnOfMissingTemperatures(par, processor.counts()[Counts::noVideoTemperature]);
    logInfo(2) << "Finished." << std::endl;
}

void finalize(Run& run) {
    qorfits::close(run.events);
    logInfo(2) << "Finished." << std::endl;
}

}  // namespace

int main(int argc, char** argv) {
    Params par;
    Run run;
    // The steps share par and run by reference, and each needs what the one before it left there:
    // parameters, then open file and calibration, then processed events.
    return toolrun::runTool(
        argc, argv,
        [&] {
            ZWIO_init();
            par = getPar();
        },
        [&] { initialize(par, run); }, [&] { doWork(par, run); }, [&] { finalize(run); });
}
