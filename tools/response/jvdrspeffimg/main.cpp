/// Makes the effective area and the response of the hard X-ray imager from ray-traced photons, and
/// the image of an even field.

#include <algorithm>
#include <list>
#include <memory>
#include <numeric>
#include <optional>
#include <ranges>

#include "efficiency.h"
#include "exposuremap.h"
#include "exposuremap/exposuremap.h"
#include "flatfield.h"
#include "flatimage.h"
#include "layermatrices.h"
#include "libzwutils_2.7/outputs.h"
#include "parametervalues/filelist.h"
#include "qorapp.h"
#include "qorgen.h"
#include "response.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using photonhistory::AreaPoints;
using qorlog::fail;
using qorlog::logError;
using qorlog::logInfo;
using namespace jvdrspeffimg;

namespace {

// What the steps of the tool hand on to each other: initialize() fills the inputs, doWork() the
// results, and finalize() writes the results and closes the files.
struct Run {
    ExposureMap map;
    std::vector<TimeBin> bins;
    EfficiencyMap qemap;  ///< at the coarse energies

    // For the flat field:
    StopSystem system = StopSystem::sky;
    // Made only if a flat field is wanted, as its size and weights are known late.
    std::unique_ptr<FlatField> flatfield;
    // Null until the first image is added to it.
    regridding::ImagePointer flatimage;

    // For the response:
    std::optional<LayerMatrices> matrices;
    // Stays open from readPhotons() until finalize(), because the arrived photons are read from it
    // only in makeResponse().
    qorfits::FilePtr photons = nullptr;
    std::optional<photonhistory::TracedPhotons> traced;
    // Both start as the areas on the axis; telescopeArea() scales a copy of the fine one for the
    // source's place.
    AreaPoints coarse, fine;  ///< on the axis; the coarse one at the traced energies
    // One for each traced direction, or empty if no region is wanted.
    std::vector<merzoq::Region> regions;
    Matrix outrmf;
    // The sums of the rows of outrmf.
    std::vector<double> outarf;
    // Then outrmf and outarf stay empty, and finalize() fails after it has written a flat field,
    // if one is wanted.
    bool insufficientphotons = false;

    // While it's false, finalize() writes nothing and only closes the files.
    bool isComplete = false;  ///< the outputs were calculated
};

void checkOutputs(const Par& par) {
    // A list leaves its elements where they are as it grows, so the drafts needn't be copied or
    // moved.
    std::list<zwutils::OutputDraft> checked;  // so that two of the same name are noticed
    for (const std::string& output : {par.arffile, par.rspfile, par.outflatfile}) {
        if (text::isNone(output)) continue;
        zwutils::checkOutput(output);
        checked.emplace_back(output);
    }
}

/// The flat field needs a time bin within good time. For the response it's enough that good time
/// lies between the bins: a burst may be shorter than their distance.
bool coversGoodTimes(const Par& par, const Run& run) {
    // Also guards front() and back() below.
    if (run.bins.empty()) return false;
    // With both outputs wanted, this stricter demand holds for the response too.
    if (par.doflatfield())
        return std::ranges::any_of(binsInside(run.map.goodTimes, run.bins),
                                   [](const std::vector<TimeBin>& bins) { return !bins.empty(); });
    // The bins are in time order, so this is the whole span. With bins at 100 s and 116 s, good
    // time from 105 s to 107 s contains no bin but meets the span: enough for a response, not for
    // a flat field.
    const intervals::Interval span{run.bins.front().time, run.bins.back().time};
    // The good times are kept apart by off-axis bin; joined, it doesn't matter in which of them
    // the overlap lies.
    return std::ranges::any_of(run.map.goodTimes | std::views::join,
                               [&](const auto& time) { return intervals::meet(time, span); });
}

void readTimes(const Par& par, Run& run) {
    // The map comes first, since the time bins are read with its help.
    readExposureMap(par, run.map);
    run.bins = readTimeBins(par, run.map);
    if (!coversGoodTimes(par, run))
        fail("no time of " + (text::isNone(par.dattfile) ? par.emapfile : par.dattfile) +
             " lies in a good time interval of the exposure map");
}

void readPhotons(const Par& par, Run& run) {
    qorfits::open(par.vmqevtfile, "", &run.photons);
    run.traced.emplace(run.photons);
    // Fractions of the time are matched with traced directions later on, so a photon file made for
    // another number of off-axis bins can't be used.
    if (run.traced->sourceCount != photonhistory::directionsFor(run.map.fractions))
        fail(
            "Number of off-axis angles in raytracing event file does not match\n"
            "number of off-axis angles in exposure map file; exiting" +
            photonhistory::whatToTrace(run.map.file));
    photonhistory::checkDirections(*run.traced, par.vmqevtfile, run.map.fractions.size(),
                                   run.map.file);
}

// Needs the traced photons and the layer matrices, so readPhotons() and the matrices' constructor
// must have run.
void readAreas(const Par& par, Run& run) {
    const std::vector<double>& traced = run.traced->energies;
    logInfo(3) << "Reading coarse ARF file " << par.onaxiscfile << std::endl;
    const AreaPoints coarse = photonhistory::readArea(par.onaxiscfile);
    // Counts the coarse points that the traced energies span. Tracing from 10 to 20 keV with
    // coarse points at 5, 15 and 30 keV leaves one, which is too few.
    if (const std::size_t count = photonhistory::pointsWithin(traced, coarse).energies.size();
        count <= 1) {
        logError() << "Number of coarse energy bins in raytracing file = " << count << std::endl;
        fail("At least 2 are required; a wider raytracing energy range is needed; exiting");
    }
    // From here on an index means the same energy in the traced ones, in run.coarse and in the
    // sums of the photon pairs.
    run.coarse = photonhistory::pointsAtTraced(traced, coarse, par.onaxiscfile);
    for (std::size_t i = 0; i < traced.size(); ++i)
        photonhistory::checkOnAxis(run.coarse.areas[i], traced[i]);
    logInfo(3) << "Reading fine ARF file " << par.onaxisffile << std::endl;
    run.fine = photonhistory::readFineArea(par.onaxisffile, traced);
    // The area is needed at the centre of each energy bin of the matrices, so the mismatch is
    // looked for before the photons are read.
    photonhistory::checkCoverage(run.coarse.energies, run.matrices->bins().centre, par.rmffile);
    logInfo(3) << "Read coarse and fine ARFs" << std::endl;
}

void readRegions(const Par& par, Run& run) {
    const std::size_t directions = run.traced->directions.size();
    std::vector<std::string> files = parametervalues::filesOf("regionfile", par.regionfile);
    // A single file serves all directions: with 7 of them its name is repeated 7 times. Longer
    // lists are passed on as they are.
    if (files.size() == 1) files.resize(directions, files.front());
    run.regions = photonhistory::readRegions(files, directions);
}

void prepareFlatField(const Par& par, Run& run) {
    const RawGrid& raw = run.map.raw;
    const CRKeywords& keys = run.map.crkeys;
    run.system = findStopSystem(par.stopsys);
    // FlatField takes one ACT size for both axes.
    if (keys.actxsiz != keys.actysiz)
        fail(par.emapfile + ": ACT must be square, not " + std::to_string(keys.actxsiz) + " x " +
             std::to_string(keys.actysiz) + " pixels");
    // An exposure map keeps these weights of 1, so its pixels hold plain seconds. The order is
    // [x][y], as FlatField reads them.
    merzoq::Image<double> weights(raw.x.size, std::vector<double>(raw.y.size, 1));
    std::optional<Vignetting> vignetting;
    if (par.isEfficiencyMap()) {
        weights =
            flatEfficiency(par, raw,
                           par.doresponse() ? run.coarse.energies
                                            : photonhistory::readArea(par.onaxiscfile).energies);
        // Vignetting belongs to an efficiency map only; an exposure map ignores the file.
        if (!text::isNone(par.vigfile)) {
            vignetting = {merzoq::readqorvignetfile(par.vigfile, par.instrume),
                          (par.emin + par.emax) / 2, keys.arcminpermm()};
            logInfo(3) << "Read vignetting file" << std::endl;
        }
    }
    run.flatfield =
        std::make_unique<FlatField>(raw, keys.actxsiz, std::move(weights), std::move(vignetting));
}

// Order matters here. Checks that need little reading come first, so that a wrong parameter shows
// before the long work. The matrices precede readAreas(), which needs their bins, and the areas
// precede the efficiencies and the flat field, which need the coarse energies.
void initialize(const Par& par, Run& run) {
    checkOutputs(par);
    // The result is dropped; prepareFlatField() looks it up again to keep it.
    if (par.doflatfield()) findStopSystem(par.stopsys);
    if (par.doresponse()) run.matrices.emplace(par.rmffile, par.numlayers());
    checkQeInstrument(par);
    readTimes(par, run);
    if (par.doresponse()) {
        readPhotons(par, run);
        readAreas(par, run);
        run.qemap = readEfficiencies(par, run.map.raw, run.coarse.energies);
    }
    if (par.doflatfield()) prepareFlatField(par, run);
    // Regions are wanted only together with a response, so the traced directions are known by now.
    if (par.doregions()) readRegions(par, run);
    qorapp::writeParametersToLog();
}

/// Adds the off-axis bins' time bins in the pointing of each or, without pointings, in the nominal
/// one. Returns their exposure, s.
double sumFlatField(Run& run, const std::vector<exposuremap::Pointing>& pointings) {
    const CRKeywords& keys = run.map.crkeys;
    const std::vector<std::vector<TimeBin>> groups = binsInside(run.map.goodTimes, run.bins);
    // take() empties the flat field, so each pointing gets just the bins added since the last one.
    const auto takeAt = [&](const exposuremap::Pointing& pointing) {
        addTo(run.flatimage, inSystem(run.system, keys, pointing, run.flatfield->take()));
    };
    double exposure = 0;
    std::size_t count = 0;
    for (std::size_t group = 0; group < groups.size(); ++group) {
        for (const TimeBin& bin : groups[group]) {
            // The count has already gone up when it's logged, hence the minus 1: the first bin is
            // logged as 0, the 501st as 500.
            if (count++ % 500 == 0)
                logInfo(1) << "VONK time index " << count - 1 << " of " << run.bins.size()
                           << std::endl;
            exposure += bin.exposure;
            run.flatfield->add(bin);
        }
        // A group without bins would cost a regridding and add nothing. The pointings are indexed
        // like the groups, so there must be one for each off-axis bin.
        if (!pointings.empty() && !groups[group].empty()) takeAt(pointings[group]);
    }
    // Without pointings all groups share one regridding. With them, coversGoodTimes() has made
    // sure that some group has a bin, so the image isn't null afterwards either way.
    if (pointings.empty()) takeAt({keys.ranom, keys.decnom, keys.panom});
    return exposure;
}

void makeFlatField(const Par& par, Run& run) {
    logInfo(3) << "Computing flat field image" << std::endl;
    logInfo(3) << "Number of VONK times to be processed=" << run.bins.size() << std::endl;
    const bool isSky = run.system == StopSystem::sky;
    // Only a sky image depends on where the satellite pointed; an empty list makes sumFlatField()
    // move everything at once.
    const double exposure = sumFlatField(run, isSky ? exposuremap::readPointings(run.map.file)
                                                    : std::vector<exposuremap::Pointing>());
    double goodTime = 0;
    for (const auto& times : run.map.goodTimes) goodTime += intervals::length(times);
    logInfo(2) << "Total exposure in VONK time bins used = " << exposure << std::endl;
    logInfo(2) << "Total exposure in GTI                 = " << goodTime << std::endl;
    // Turns seconds times weights into a mean efficiency: a pixel with weight 0.8 holds 800 after
    // 1000 s and becomes 0.8.
    if (par.isEfficiencyMap()) multiply(*run.flatimage, 1 / exposure);
}

// Builds two transforms from one description of the focal plane: the full one leads to the
// regions' coordinates, the reduced one to the detector's.
Imager makeImager(const Par& par, const Run& run) {
    const CRKeywords& keys = run.map.crkeys;
    photonhistory::FocalPlane plane{.optaxisx = keys.optaxisx,
                                    .optaxisy = keys.optaxisy,
                                    .detxscl = keys.rawxscl,
                                    .detyscl = keys.rawyscl,
                                    .optxflip = keys.optxflip,
                                    .optyflip = keys.optyflip,
                                    .rotation = keys.optrotd};
    // Has to be made before the plane is changed for the second transform.
    const photonhistory::DetTransform toRegion(plane);
    // The telescope is turned against DET, whose axes RAW may run against.
    plane.optaxisx = plane.optaxisy = 0;
    // With flips in place of the scales, lengths keep their unit and only the direction of an axis
    // can change.
    plane.detxscl = keys.detxflip;
    plane.detyscl = keys.detyflip;
    return {.raw = run.map.raw,
            .toRegion = toRegion,
            .toDetector = photonhistory::DetTransform(plane),
            .apertures = par.baffle.apertures,
            .regions = run.regions};
}

void selectPhotons(Run& run, PhotonPairs& pairs) {
    long long accepted = 0;
    // Goes through the file once. Each arrived photon is matched by its number with the place it
    // was traced from, and add() tells whether it counts.
    for (photonhistory::ArrivedPhotons photons(run.photons); photons.next();) {
        if (!pairs.add(*photons, run.traced->originOf(photons->number))) continue;
        // Logs the 1st accepted photon, the 10001st, the 20001st and so on.
        if (++accepted % 10000 == 1)
            logInfo(1) << "Raytracing event file rows processed = " << accepted << std::endl;
    }
    logInfo(1) << "Read all raytracing event file rows = " << qorfits::numRows(run.photons)
               << " rows" << std::endl;
    logInfo(1) << "Of these, " << accepted << " have correct raytracing path code and are inside "
               << "region" << std::endl;
}

void logPairs(const Run& run, const PhotonPairs& pairs) {
    logInfo(3) << "     i           energy   photons per energy per VONK time" << std::endl;
    for (std::size_t i = 0; i < run.coarse.energies.size(); ++i) {
        // The hits are summed over all time bins, so 3000 hits with 20 bins are logged as 150.
        const auto passed = static_cast<double>(pairs.sums()[i].hitCount);
        char line[80];
        std::snprintf(line, sizeof line, "%7zu  %15.7f %15.7f", i, run.coarse.energies[i],
                      passed / static_cast<double>(run.bins.size()));
        logInfo(3) << line << std::endl;
    }
}

/// The telescope's area for the source, on the fine grid of energies.
AreaPoints telescopeArea(const Run& run, const PhotonPairs& pairs, const TracedPairs& traced) {
    constexpr int highestDegree = 5;
    AreaPoints telescope = run.fine;
    logInfo(3) << "Computing ratios of weights" << std::endl;
    const std::vector<double> coarseRatios = offAxisRatios(pairs.sums(), traced, run.coarse);
    logInfo(3) << "Fitting polynomial" << std::endl;
    std::vector<long long> photons;
    // The fit gets the number of photons behind each ratio along with the ratio.
    for (const PhotonPairs::AtEnergy& sum : pairs.sums()) photons.push_back(sum.photonCount);
    const std::vector<double> ratios = photonhistory::smoothRatios(
        {run.coarse.energies, coarseRatios, photons}, highestDegree, telescope.energies);
    // The ratios were computed at these very energies, so the indices agree. An area of 300 with a
    // ratio of 0.9 becomes 270.
    for (std::size_t i = 0; i < ratios.size(); ++i) telescope.areas[i] *= ratios[i];
    return telescope;
}

// Follows the photons to the response: the detector's moments are paired with the traced photons,
// the pairs give the telescope's area and each layer's share, and both together give the areas
// that weight the layers' matrices.
void makeResponse(const Par& par, Run& run) {
    // Takes the bins around good time, not just those inside as for the flat field, so a short
    // burst between two bins has moments too.
    std::vector<std::vector<Moment>> moments =
        momentsOf(binsAround(run.map.goodTimes, run.bins), run.map.raw, par.baffle);
    // Must be computed before the moments are moved into the pairs below.
    const TracedPairs traced = tracedPairs(*run.traced, run.map.fractions, moments);
    PhotonPairs pairs(makeImager(par, run), std::move(moments), run.traced->directions,
                      run.traced->blockCount());
    selectPhotons(run, pairs);
    // The poorest block decides: with minphoton at 100, blocks of 250, 99 and 400 photons are
    // insufficient.
    run.insufficientphotons = par.minphoton > *std::ranges::min_element(pairs.blocks());
    if (run.insufficientphotons) {
        logInfo(1) << "Number of raytrace photons is too low; statistical errors" << std::endl;
        logInfo(1) << "in ARF will be too large to make a viable ARF." << std::endl;
        // An early return, not a failure: doWork() still counts as complete, so that a flat field
        // gets written.
        return;
    }
    logPairs(run, pairs);

    const AreaPoints telescope = telescopeArea(run, pairs, traced);
    const merzoq::Curves shares = layerShares(pairs.sums(), run.qemap, run.coarse.energies);
    Matrix areas;
    // One row for each energy bin of the matrices, in their order, as response() expects.
    for (const double energy : run.matrices->bins().centre)
        areas.push_back(layerAreas(energy, telescope, shares));
    logInfo(3) << "Energy grids remapped" << std::endl;
    run.outrmf = run.matrices->response(areas);
    logInfo(3) << "Response matrix calculated" << std::endl;
    // Summing the finished response keeps the two output files consistent: a row of 2, 3 and 5
    // gives an area of 10.
    for (const std::vector<double>& row : run.outrmf)
        run.outarf.push_back(std::accumulate(row.begin(), row.end(), 0.0));
}

void doWork(const Par& par, Run& run) {
    if (par.doflatfield()) makeFlatField(par, run);
    if (par.doresponse()) makeResponse(par, run);
    // Set last, so that an exception in either part leaves it false.
    run.isComplete = true;
}

void writeResponse(const Par& par, Run& run) {
    if (run.insufficientphotons) {
        logInfo(2) << "JVD ARF file " << par.arffile << " and RSP file " << par.rspfile
                   << " not written: insufficient photons" << std::endl;
        return;
    }
    const merzoq::s_rmfegrid& bins = run.matrices->bins();
    // The area file takes its times from the map, which must stand at the right extension when
    // it's written.
    exposuremap::moveToDate(run.map.file);
    merzoq::writearffile(par.arffile,
                         {.instrume = qorgen::strtoupper(par.instrume),
                          .detnam = run.map.detnam,
                          .geomarea = run.traced->geometricArea,
                          .emapfile = par.emapfile,
                          .tstart = run.map.tstart,
                          .vmqevtfile = par.vmqevtfile,
                          .times = run.map.file},
                         bins.low, bins.high, run.outarf);
    logInfo(2) << "JVD ARF file " << par.arffile << " written" << std::endl;
    // The response is large and not needed again, so it's moved; run.outrmf mustn't be used after
    // this.
    run.matrices->writeResponseFiles(par.rspfile, std::move(run.outrmf));
    logInfo(2) << "JVD response matrix file " << par.rspfile << " written" << std::endl;
}

void writeFlatField(const Par& par, const Run& run) {
    writeimg(run.system, run.map.file, par.outflatfile, run.map.crkeys, *run.flatimage);
    logInfo(2) << (par.isEfficiencyMap() ? "Flat field (efficiency map) " : "Exposure map [s] ")
               << par.outflatfile << " written" << std::endl;
    logInfo(2) << "in " << qorgen::strtoupper(par.stopsys) << " coordinate system" << std::endl;
}

void finalize(const Par& par, Run& run) {
    // The response goes first. If photons were insufficient, writeResponse() only logs that, and
    // the flat field still follows.
    if (run.isComplete && par.doresponse()) writeResponse(par, run);
    if (run.isComplete && par.doflatfield()) writeFlatField(par, run);
    qorfits::close(run.photons);
    qorfits::close(run.map.file);
    // Comes after the writing and closing, so the flat field is kept even though the tool fails.
    if (run.isComplete && run.insufficientphotons)
        fail("there are too few photons for an effective area: " + std::to_string(par.minphoton) +
             " must reach the detector from each direction at each energy");
}

}  // namespace

int main(int argc, char** argv) {
    // The steps below capture both objects by reference; that's how each finds what the earlier
    // ones left.
    Par par;
    Run run;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { finalize(par, run); });
}
