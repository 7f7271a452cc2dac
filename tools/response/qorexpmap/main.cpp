/// Makes the exposure map of an observation: how long its target was where off the telescope's
/// axis, when, and what each pixel of the detector saw of it.

#include <algorithm>
#include <optional>

#include "efficiencymap.h"
#include "exposuremapfile.h"
#include "inputs.h"
#include "libzwutils_2.7/outputs.h"
#include "mapheader.h"
#include "mapimage.h"
#include "parametervalues/calibrationparameter.h"
#include "parametervalues/choice.h"
#include "qorapp.h"
#include "qormission.h"
#include "text/formatted.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using qorlog::fail;
using qorlog::logInfo;
using qorlog::logRow;
using qorlog::logWarning;
using namespace qorexpmap;

namespace {

// What the steps hand to each other. initialize gathers the inputs, doWork adds the mean pointing
// and the number of annuli to values and opens imageFile and output, and finalize closes the
// files.
struct Run {
    const Instrument* instrument = nullptr;
    std::string instmap_file;
    KeywordValues values;
    std::vector<Interval> goodTimes;
    AttitudeTable attitudes;
    WedgeGrid grid;
    // Counts all wedges of the grid, also those that get no exposure.
    long long num_bins = 0;
    std::vector<PixelTime> pixelTimes;
    bool efficiency_flag = false;
    merzoq::Image<double> effmap;  ///< empty unless an efficiency map is asked for
    qorfits::FilePtr imageFile = nullptr, output = nullptr;

    // Holds only after attitudes.open has read RA_OBJ and DEC_OBJ; until then both are 0.
    Target target() const { return {values.m_ra_obj, values.m_dec_obj}; }
};

void checkWedgeParameters(const Params& par) {
    // Written as a negation so that NaN, for which every comparison is false, is rejected too.
    if (!(par.m_delta > 0))
        fail(text::formatted("DELTA parameter = %g; should be positive.  Exiting.", par.m_delta));
    if (par.m_numphi <= 0)
        fail("NUMPHI parameter = " + std::to_string(par.m_numphi) +
             "; should be positive.  Exiting.");
}

// Sizes the grid to the off-axis angles that the preview met: annuli run from the one with the
// smallest angle to the one with the largest, each split into numphi wedges.
void layOutWedges(const Params& par, const Preview& preview, Run& run) {
    const double thetaMin = preview.thetaMin(), thetaMax = preview.thetaMax();
    run.grid = {.delta = par.m_delta, .numphi = par.m_numphi};
    // Beyond this their numbers wouldn't fit.
    constexpr double mostInAnnulus = 1e9;
    // An estimate from above that counts annuli from the axis: with thetaMax 3, delta 0.5 and
    // numphi 4 it is (6 + 1) * 4 = 28. It is done in floating point, before anything is converted
    // to an integer, and the negation also catches NaN.
    if (!((thetaMax / par.m_delta + 1) * static_cast<double>(par.m_numphi) < mostInAnnulus))
        fail("too many wedges: delta must be larger, or numphi smaller");
    run.grid.min_theta_bin = run.grid.annulus(thetaMin);
    // Both ends count, hence the 1: annuli 2 to 5 are four.
    const long long num_theta_bins = run.grid.annulus(thetaMax) - run.grid.min_theta_bin + 1;
    run.num_bins = run.grid.wedgeCount(num_theta_bins);
    logInfo(2) << "Minimum OFFAXIS angle (theta) = " << thetaMin
               << ", first theta bin = " << run.grid.min_theta_bin << std::endl;
    logInfo(2) << "Maximum OFFAXIS angle (theta) = " << thetaMax
               << ", number of theta bins = " << num_theta_bins << std::endl;
    logInfo(2) << "Number of phi bins per theta bin = " << par.m_numphi
               << ", total number of bins = " << run.num_bins << std::endl;
    if (run.num_bins <= 20) return;
    logInfo(2) << "Large number of theta,phi bins=" << run.num_bins
               << "; consider increasing DELTA parameter, which is currently " << par.m_delta
               << " arcmin" << std::endl;
    logInfo(2) << "Or consider decreasing NUMPHI parameter, which is currently " << par.m_numphi
               << std::endl;
}

// The first pass over the housekeeping table, which finds the range of angles that the grid needs
// before the second pass can sort time into wedges.
void previewAttitudes(const Params& par, Run& run) {
    Preview preview(run.goodTimes, run.target());
    // add() may stop the pass early by returning false; end() is called only when the rows ran out
    // first.
    if (run.attitudes.forEachRow([&](const EHKrow& row) { return preview.add(row); }))
        preview.end();
    preview.report();
    // Must precede layOutWedges, which needs angles from at least some good time.
    if (!preview.hasGoodTime())
        fail("the EHK file " + par.m_ehkfile + " covers no good time of " + par.m_gtifile);
    layOutWedges(par, preview, run);
}

// The order is binding: the telescope's name serves to resolve the instrument map, the good times
// supply the epoch for the housekeeping table, and that table supplies the target for the preview.
void initialize(Params& par, Run& run) {
    run.instrument = &findInstrument(par.m_instrume);
    const Instrument& instrument = *run.instrument;
    run.values.m_telescop = qormission::getTELESCOPString();
    run.instmap_file = parametervalues::resolveParameter("instmap", par.m_instmap,
                                                         {.fileType = "instrument map",
                                                          .instrument = instrument.name,
                                                          .codeName = instrument.mapCode,
                                                          .telescope = run.values.m_telescop});
    // Done before the tables are read, so an unusable image stops the run early.
    checkBadPixelImage(par, instrument);
    readInstrumentMap(run.instmap_file, instrument, run.values);
    checkWedgeParameters(par);

    run.goodTimes = readGoodTimes(par, instrument, run.values);
    run.attitudes.open(par, instrument, run.values);
    previewAttitudes(par, run);
    if (instrument.hasImage() && !text::isNone(par.m_pixgtifile))
        run.pixelTimes = readPixelTimes(par, instrument, run.values.m_epoch);
    else
        logInfo(2) << "No pixel GTI data; npix = 0" << std::endl;

    run.efficiency_flag =
        parametervalues::choiceOf("outmaptype", par.m_outmaptype, {"EXPOSURE", "EFFICIENCY"},
                                  "EXPOSURE") == "EFFICIENCY";
    // Comes after readGoodTimes, which settles the calorimeter's filter in par. The condition
    // matches that of writeWedges, where weights are applied only if there is an image, so effmap
    // is never read while empty.
    if (run.efficiency_flag && instrument.hasImage())
        run.effmap = calcEfficiencyMap(par, run.values, instrument);
    zwutils::checkOutput(par.m_outfile);
    qorapp::writeParametersToLog();
}

struct Exposure {
    Wedges wedges;
    double seconds = 0;
};

// The second pass, now with the grid known. It also completes run.values, so it must run before
// any header is written from them.
Exposure walkThroughGoodTime(Run& run) {
    Walk walk(run.goodTimes, run.target(), run.grid);
    if (run.attitudes.forEachRow([&](const EHKrow& row) { return walk.add(row); })) walk.end();
    walk.report(!run.pixelTimes.empty());
    const double goodTime = intervals::length(run.goodTimes);
    // Allows for 1% of gaps: of 10000 s of good time, less than 9900 s covered gives the warning.
    // The run goes on with the exposure it found.
    if (walk.exposure() < 0.99 * goodTime)
        logWarning(1) << text::formatted("The EHK file covers only %.0f of %.0f s of good times, ",
                                         walk.exposure(), goodTime)
                      << "so the map tells too little exposure" << std::endl;
    const Pointing mean = walk.meanPointing();
    run.values.m_ra_pnt = mean.ra_pnt;
    run.values.m_dec_pnt = mean.dec_pnt;
    run.values.m_numtheta = static_cast<long long>(walk.annulusCount());
    return {walk.takeWedges(), walk.exposure()};
}

FlagImage makeFlags(const Params& par, Run& run) {
    FlagImage flags = readFlags(par, run.instmap_file, *run.instrument, run.imageFile);
    // The strip imager's flags have no meaningful size to compare and no single pixels to switch
    // off.
    if (!run.instrument->hasImage()) return flags;
    // The detector is square, so one size serves for both the rows and the columns.
    const auto size = static_cast<size_t>(run.values.m_det_xsiz);
    if (flags.size() != size || flags.front().size() != size)
        fail(qorfits::fileName(run.imageFile) + " has " + std::to_string(flags.front().size()) +
             " x " + std::to_string(flags.size()) + " pixels, but the detector " +
             std::to_string(size) + " x " + std::to_string(size));
    // Marks the pixels that were off for part of the time, which exposedShares then treats by
    // wedge; hence flags and pixelTimes must be passed on together.
    flagPartialPixels(flags, run.pixelTimes);
    return flags;
}

void logIdleWedges(const Run& run, const Wedges& wedges) {
    // Spares the loop, which may run over nearly 1e9 wedges, when its lines wouldn't be shown.
    if (qorlog::get_chatter() < 3) return;
    for (long long wedge = 0; wedge < run.num_bins; ++wedge)
        if (!wedges.contains(wedge))
            logRow() << "Wedge bin " << wedge
                     << " contains no exposure, will not write histogram row.\n";
}

/// What the image gets of a wedge: seconds, or a share of the mean efficiency.
void weightPixels(const Run& run, double seconds, double share, PixelRows<double>& pixels) {
    // pixels has its rows, y, first, but effmap has x first. For a wedge with 300 of 1200 s, a
    // pixel exposed for half of it gets 0.5 * 300 = 150 s, or with an efficiency of 0.8, 0.5 *
    // 0.25 * 0.8 = 0.1.
    for (size_t y = 0; y < pixels.size(); ++y)
        for (size_t x = 0; x < pixels[y].size(); ++x)
            pixels[y][x] *= run.efficiency_flag ? share * run.effmap[x][y] : seconds;
}

// Rows may not be empty, as max_element would then have nothing to point to.
double largestOf(const PixelRows<double>& pixels) {
    double largest = 0;
    for (const std::vector<double>& row : pixels)
        largest = std::max(largest, *std::ranges::max_element(row));
    return largest;
}

void writeWedges(const Run& run, const FlagImage& flags, const Exposure& exposure,
                 MapImage* image) {
    // Numbers only wedges with exposure, while index is the place in the grid: wedges 2 and 5 get
    // numbers 1 and 2. These link the tables to the histogram's rows.
    long long number = 0;
    double sum = 0;
    for (const auto& [index, wedge] : exposure.wedges) {
        ++number;
        if (!run.efficiency_flag) writeIntervals(run.output, number, run.values, wedge.intervals);
        // Without an image the intervals are all that a wedge yields.
        if (!image) continue;
        PixelRows<double> pixels = exposedShares(flags, run.pixelTimes, wedge.intervals);
        // Must precede weightPixels, which overwrites the shares in place.
        if (!run.efficiency_flag) writePartialPixels(run.output, number, run.values, pixels);
        weightPixels(run, wedge.seconds(), wedge.seconds() / exposure.seconds, pixels);
        const double largest = largestOf(pixels);
        // Adds up the peaks of the wedges' images for the log only; nothing else depends on it.
        sum += largest;
        logInfo(3) << "i=" << index << " num_expo=" << number << " max(offaxis_image)=" << largest
                   << " sum=" << sum << std::endl;
        image->add(pixels, wedge.meanPointing());
    }
}

// The walk comes first because the image and all headers use the pointing it stores. The flags are
// checked before the output is created, so a detector of the wrong size leaves no file begun.
void doWork(const Params& par, Run& run) {
    const Exposure exposure = walkThroughGoodTime(run);
    const FlagImage flags = makeFlags(par, run);
    std::optional<MapImage> image;
    // Stays empty for the strip imager, which then gets neither partial pixels nor an image.
    if (run.instrument->hasImage()) image.emplace(findStopSystem(par.m_stopsys), run.values);

    // The housekeeping file serves as the source of header values here and for the histogram, so
    // it stays open until finalize.
    createExposureMap(par.m_outfile, run.attitudes.file(), *run.instrument, run.values,
                      exposure.seconds, run.output);
    logIdleWedges(run, exposure.wedges);
    writeHistogram(run.output, run.attitudes.file(), *run.instrument, run.values, exposure.wedges,
                   {.target = run.target(), .grid = run.grid, .exposure = exposure.seconds});
    writeWedges(run, flags, exposure, image ? &*image : nullptr);
    // The image can be finished only after writeWedges has added every wedge to it.
    if (image)
        writeImage(run.output, image->finish(), findStopSystem(par.m_stopsys), run.values,
                   static_cast<long long>(exposure.wedges.size()));
}

void finalize(Run& run) {
    qorfits::close(run.attitudes.file());
    logInfo(2) << "Closed EHK file" << std::endl;
    qorfits::close(run.imageFile);
    logInfo(2) << "Closed bad pixel file or instrument map after EHK processing" << std::endl;
    qorfits::close(run.output);
    logInfo(2) << "Closed output FITS file" << std::endl;
}

}  // namespace

int main(int argc, char** argv) {
    Params par;
    Run run;
    // The steps share par and run by reference; both live in main and so outlast the call.
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { finalize(run); });
}
