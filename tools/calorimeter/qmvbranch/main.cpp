/// Tells which share of the calorimeter's events falls into each grade: by Poisson statistics from
/// the count rate, and by counting the events of a file or of a simulated source.

#include <algorithm>
#include <numeric>

#include "eventpass.h"
#include "libqorgen_1.0/qorfile.h"
#include "libqorgen_1.0/qorrandom.h"
#include "libzwutils_2.7/outputs.h"
#include "outputfile.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "simulatedfile.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using qorlog::debugLine;
using qorlog::fail;
using qorlog::logInfo;
using qorlog::logOut;
using namespace branchlib;

namespace {

// What the steps of a run hand on to each other. Without an input file events stays null, and
// simulatedCopy is passed on only for simulated input; finalize hands all three pointers to close
// regardless.
struct Run {
    qorfits::FilePtr events = nullptr, simulatedCopy = nullptr, output = nullptr;
    infileData input;
    PixelArray pixels{};
};

// Sets the defaults first, all pixels on and even fractions, and replaces them only from files
// that exist. A file that is named but absent doesn't stop the run; it is reported through logOut,
// not just at a higher log level.
void readPixelTexts(const Par& par, PixelArray& pixels) {
    pixels.mask.fill(1);
    if (text::isNone(par.pixmask)) {
        logInfo(2) << "No mask - using all pixels" << std::endl;
    } else {
        logInfo(2) << "Setting up mask array." << std::endl;
        if (qorgen::fileExists(par.pixmask))
            pixels.mask = readMask(par.pixmask);
        else
            logOut() << "pixmask file not found; using all pixels" << std::endl;
    }
    pixels.pixFrac = evenFractions();
    if (text::isNone(par.pixfrac))
        logInfo(2) << "No pixfrac file - assuming uniform array illumnation" << std::endl;
    else if (qorgen::fileExists(par.pixfrac))
        pixels.pixFrac = readFractions(par.pixfrac);
    else
        logOut() << "pixfrac file not found; assuming uniform illumination" << std::endl;
    // Must follow the choice of fractions, as drawEvents picks pixels by these sums. Fractions
    // 0.2, 0.3, 0.1 become 0.2, 0.5, 0.6.
    std::partial_sum(pixels.pixFrac.begin(), pixels.pixFrac.end(), pixels.cumFrac.begin());
}

void checkMerging(const Par& par) {
    if (!par.flagmerge) return;
    if (!(par.dtmerge < par.dtlowmidSec)) fail("dtmerge must be smaller than dtlowmid");
    if (!(par.dtmerge <= par.dtmax)) fail("dtmerge must be smaller than dtmax");
}

void initialize(Par& par, Run& run) {
    logInfo(2) << "Start Initialize." << std::endl;
    // Seeding comes before anything is drawn, so that the same seed and parameters repeat a run.
    qorgen::seedRandom(par.seed);
    // These stay 0 and empty without an input file, or where its header lacks the keywords.
    double start = 0;
    std::string date;
    if (par.hasInput()) {
        open_evtfile(par, run.events, run.input);
        if (qorfits::keywordExists(run.events, "TSTART"))
            start = qorfits::getKeyValDbl(run.events, "TSTART");
        if (qorfits::keywordExists(run.events, "DATE-OBS"))
            date = qorfits::getKeyValStr(run.events, "DATE-OBS");
    }
    getdt(par, run.events, start, date);
    checkMerging(par);
    readPixelTexts(par, run.pixels);
    // The parameter is replaced by the file that it resolves to, which mkproxmat then reads for
    // the neighbours and quadrants.
    par.ctelpixfile = parametervalues::resolveParameter(
        "ctelpixfile", par.ctelpixfile,
        {.fileType = "pixel map", .instrument = "QMV", .codeName = "PIXMAP"});
    mkproxmat(par.ctelpixfile, run.pixels);
    // The outputs are checked before the events are processed, so that a long run doesn't get to
    // its end first. The copy's name derives from the input, which must be open by now.
    zwutils::checkOutput(par.outfile);
    if (par.isSimulated()) zwutils::checkOutput(copyName(run.events));
    qorapp::writeParametersToLog();
    logInfo(2) << "Finished Initialize" << std::endl;
}

void logEvents(const simevents& events) {
    for (size_t i = 0; i < events.size(); ++i)
        debugLine("event ", i, ", time = ", events[i].m_time, ", pixel = ", events[i].m_pixel,
                  ", pile up flag = ", events[i].m_pileup);
}

/// Simulated events, from a file or the source's description, merged as the parameters say.
simevents makeEvents(const Par& par, Run& run) {
    // Serves simulated events only; doWork sends real files to countReal instead.
    simevents events;
    if (!par.isSimulated()) {
        events = drawEvents(par, run.pixels.cumFrac);
        logOut() << "Processing event list with " << events.size() << " events" << std::endl;
        if (par.flagmerge)
            events = mergeNone(par, events);
        else
            logEvents(events);
    } else {
        logOut() << "Processing simulated event file with " << run.input.m_nrows << " events"
                 << std::endl;
        events = readSimulated(run.events, run.input);
        if (par.flagmerge) events = mergeSim(par, std::move(events));
        logOut() << "Number of simulated events before merging = " << run.input.m_nrows
                 << std::endl;
        logOut() << "Number of simulated events after merging = " << events.size() << std::endl;
    }
    // Unmerged events from drawEvents are in time order already; after merging the order is set up
    // anew, before cross-talk and grades are worked out.
    if (par.flagmerge) sortSim(events);
    return events;
}

// The rate that branch_est_arr spreads over the pixels. For real files the calibration pixel is
// taken out, because the estimate gives it calpixrate instead of a share: 13000 events, 1000 of
// them there, in 6000 s make 2 counts/s. A simulated file counts by its rows, so merging doesn't
// lower the rate.
double findCountRate(const Par& par, const Run& run, const Nevtgr& counts) {
    if (!par.hasInput()) return par.countrate;
    if (par.isSimulated()) return run.input.m_nrows / run.input.m_exposure;
    const auto& all = counts.m_all;
    // The 0LL keeps the sum in long long. The exposure can't be 0, as open_evtfile has refused
    // that.
    return (std::accumulate(all.begin(), all.end(), 0LL) - all[calibrationPixel]) /
           run.input.m_exposure;
}

void doWork(const Par& par, Run& run) {
    // The estimate has a single interval for both limits, so it may differ from the counted grades
    // when the parameters set them apart.
    if (par.dtmidhighSec != par.dtprimarySec)
        logInfo(2) << "For semi-analytic calculation, dtprimary=dtmidhigh assumed; using dtmidhigh"
                   << std::endl;
    logOut() << "Start: Calculate grades and compile statistics" << std::endl;
    Nevtgr counts;
    if (par.isReal()) {
        counts = countReal(par, run.events, run.input);
    } else {
        simevents events = makeEvents(par, run);
        counts = gradeEvents(par, run.pixels.quadrant, events);
        // Comes after gradeEvents, which fills in the grades of these events.
        if (par.isSimulated()) writeSim(par, run.events, events, run.simulatedCopy);
    }
    logCounts(counts);

    const double countRate = findCountRate(par, run, counts);
    // The negation also catches a NaN. Both checks stand before the estimate and the output, so a
    // run without usable events writes no ratios.
    if (!(countRate > 0))
        fail(
            "Total count rate is less than or equal to 0 can not determine estimated branching "
            "ratio");
    if (std::ranges::none_of(counts.m_good, [](long long count) { return count > 0; }))
        fail("Total number of good events is 0, can not determine branching ratios, Aborting...");
    const BranchEstimate estimate = branch_est_arr(countRate, par, run.pixels);
    // Must be the exposure that the counts belong to: the file's own where there is one, the
    // parameter for drawn events.
    const double exposure = par.hasInput() ? run.input.m_exposure : par.exposure;
    writeOutput(par, run.pixels, calcBranch(par, exposure, estimate, run.pixels.mask, counts),
                run.output);
    logInfo(2) << "Completed calculations and output." << std::endl;
}

void finalize(Run& run) {
    logOut() << "Finished QMVBRANCH." << std::endl;
    qorfits::close(run.events);
    qorfits::close(run.simulatedCopy);
    qorfits::close(run.output);
}

}  // namespace

int main(int argc, char** argv) {
    // Both live outside the steps, which capture them by reference: getPar fills par, initialize
    // completes it and opens the files in run, and doWork and finalize use the result.
    Par par;
    Run run;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { finalize(run); });
}
