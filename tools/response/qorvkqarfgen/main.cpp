/// Makes the effective area of the CCD camera or the calorimeter from ray-traced photons.

#include <algorithm>
#include <iomanip>
#include <optional>

#include "arithmetic/gridplace.h"
#include "effectivearea.h"
#include "exposuremap.h"
#include "libzwutils_2.7/outputs.h"
#include "parameters.h"
#include "parametervalues/filelist.h"
#include "photonhistory/regions.h"
#include "qorapp.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;
using qorlog::logOut;
using namespace qorvkqarfgen;

namespace {

// What the steps of the tool hand on to each other. initialize() fills the first two groups,
// doWork() the last, and finalize() writes the results and closes the two files.
struct Run {
    ExposureMap map;
    qorfits::FilePtr photons = nullptr;
    std::optional<photonhistory::TracedPhotons> traced;

    merzoq::s_rmfegrid bins;                 ///< of the response
    photonhistory::AreaPoints coarse, fine;  ///< on the axis; the coarse one at the traced energies
    std::vector<merzoq::Region> regions;
    Detector detector;

    bool isComplete = false;  ///< what follows was calculated
    std::vector<double> areas;
    std::vector<long long> photonsPerEnergy;
    // Doesn't stop the calculation, but keeps the output from being written.
    bool toofewphotons = false;
};

// Needs the exposure map, since the photons must have been traced from just the directions that
// its histogram calls for.
void readPhotons(const Par& par, Run& run) {
    qorfits::open(par.vmqevtfile, "", &run.photons);
    run.traced.emplace(run.photons);
    if (run.traced->sourceCount != run.map.rayDirections) {
        logDebug() << "rtnumoffaxisfull = " << run.map.rayDirections << std::endl;
        logDebug() << "evtData.m_evtnumoffaxis = " << run.traced->sourceCount << std::endl;
        fail(
            "The number of off-axis angles in the VMQ event file does not match the number of "
            "off-axis angles in the exposure map file" +
            photonhistory::whatToTrace(run.map.file));
    }
    photonhistory::checkDirections(*run.traced, par.vmqevtfile, run.map.fractions.size(),
                                   run.map.file);
}

// Runs after readPhotons, whose traced energies decide where the coarse areas are taken. The fine
// table keeps its own energies, at which the final curve is built.
void readAreas(const Par& par, Run& run) {
    const std::vector<double>& traced = run.traced->energies;
    run.coarse = photonhistory::pointsAtTraced(traced, photonhistory::readArea(par.onaxiscfile),
                                               par.onaxiscfile);
    run.fine = photonhistory::readFineArea(par.onaxisffile, traced);
    // Uses the centres of the response's bins, so the response must have been read by now.
    photonhistory::checkCoverage(run.coarse.energies, run.bins.centre, par.rmffile);
}

void readRegions(const Par& par, Run& run) {
    // Leaves regions empty, which selectPhotons then hands on as they are.
    if (!par.hasRegions()) return;
    run.regions = photonhistory::readRegions(parametervalues::filesOf("regionfile", par.regionfile),
                                             run.map.fractions.size());
}

// Puts together what a photon meets at the detector: the transform to DET coordinates, the pixels,
// and their efficiencies at the given energies. Those must be the energies of the fine table, as
// fineAreas multiplies the two index by index.
Detector makeDetector(const Par& par, const ExposureMap& map, const std::vector<double>& energies) {
    // The time has to be in the contamination file's system only if that file is used and no
    // column densities were given by hand.
    const bool needsTime = !text::isNone(par.contamifile) && par.colslist.empty();
    const double time =
        needsTime ? keywordcheck::convertTime(map.tstart, exposuremap::readEpoch(map.file),
                                              par.contamifile, "COLUMN")
                  : map.tstart;
    const merzoq::EfficiencyQuery query{.time = time,
                                        .qefile = par.qefile,
                                        .contamifile = par.contamifile,
                                        .numdetx = static_cast<long>(map.grid.columns()),
                                        .numdety = static_cast<long>(map.grid.rows()),
                                        .energies = energies,
                                        .abund = par.abundlist,
                                        .cols = par.colslist,
                                        .covfac = par.covfaclist};
    const bool isCalorimeter = par.instrume == "QMV";
    Detector detector{
        .toDet = photonhistory::DetTransform(map.focalPlane),
        .grid = map.grid,
        .efficiencies =
            isCalorimeter ? merzoq::qmvefficiencies(query, {.obffile = par.obffile,
                                                            .filter = map.filter,
                                                            .fwfile = par.fwfile,
                                                            .gatevalveclosed = map.gateValveClosed,
                                                            .gatevalvefile = par.gatevalvefile})
                          : merzoq::zrpefficiencies(query),
        .pixelWeights = merzoq::Image<double>(
            map.grid.columns(), std::vector<double>(map.grid.rows(), map.pixelAreaShare)),
        .hasFilter = map.hasFilter};
    // The ZRP has no gaps to allow for, so its weights stay at the default share of 1.
    if (!isCalorimeter) return detector;
    // A pixel's weight is the product of its area share, gate valve and filter: 0.64 * 0.5 * 0.9 =
    // 0.288. These don't depend on the energy, so they can be applied once here.
    for (std::size_t x = 0; x < map.grid.columns(); ++x)
        for (std::size_t y = 0; y < map.grid.rows(); ++y)
            detector.pixelWeights[x][y] *= detector.efficiencies.gatevalvepixeltrans[x][y] *
                                           detector.efficiencies.filterpixeltrans[x][y];
    return detector;
}

// The order matters: the map is needed for the photons, the photons' energies for the areas, and
// the fine energies for the detector. readExposureMap may also change par.fwfile, which
// makeDetector reads.
void initialize(Par& par, Run& run) {
    merzoq::rmfproc(par.rmffile, run.bins);
    readExposureMap(par, run.map);
    zwutils::checkOutput(par.outfile);
    readPhotons(par, run);
    readAreas(par, run);
    readRegions(par, run);
    run.detector = makeDetector(par, run.map, run.fine.energies);
    qorapp::writeParametersToLog();
}

PhotonSums selectPhotons(Run& run) {
    PixelExposure exposure(run.map);
    // The lambda names its return type because it would otherwise return a copy of the image
    // rather than a reference to the one that exposure holds. That image changes with the next
    // bin, so exposure must live as long as the selection.
    PhotonSelection selection(
        run.detector, run.regions,
        [&](std::size_t bin) -> const merzoq::Image<double>& { return exposure.read(bin); },
        {run.traced->energies.size(), run.traced->directions.size(), run.traced->blockCount()});
    // Goes through the photons once, one at a time; a photon's number tells which of the traced
    // directions and energies it came from.
    for (photonhistory::ArrivedPhotons photons(run.photons); photons.next();)
        selection.add(*photons, run.traced->originOf(photons->number));
    return selection.sums();
}

// Judges whether the photons suffice and logs how they fared. It only sets a flag, so that the
// counts can still be reported before finalize() fails.
void checkPhotons(const Par& par, const PhotonSums& sums, Run& run) {
    // A block is one energy from one direction, so a single poor one is enough to reject the run.
    // With minphoton 100, a fewest of 99 is too low and 100 will do. There must be at least one
    // block.
    const long long fewest = *std::ranges::min_element(sums.blocks);
    run.toofewphotons = par.minphoton > fewest;
    if (run.toofewphotons)
        logOut() << "Number of raytrace photons too low: statistical errors on ARF will be too "
                    "large to make a viable ARF- aborting"
                 << std::endl;
    // The other sources may miss their regions.
    const bool mayMiss = par.hasRegions() && !text::isEqualNoCase(run.traced->sourceModel, "POINT");
    if (mayMiss && sums.counts.accepted == 0)
        logInfo(2) << "WARINNG: No raytracing phtons passed through region, calculating effective "
                      "area for no regions"
                   << std::endl;
    // Only the photons from the last direction.
    run.photonsPerEnergy.assign(sums.blocks.end() - run.traced->energies.size(), sums.blocks.end());

    logDebug() << "minevtphotons = " << fewest << " parameter minphton = " << par.minphoton
               << std::endl;
    const PhotonSums::Counts& counts = sums.counts;
    logDebug() << counts.besidePixels << " events were outside the detector area" << std::endl;
    logDebug() << counts.otherPath << " events were double reflection events" << std::endl;
    logDebug() << counts.withoutQe << " events had negative QE" << std::endl;
    logDebug() << counts.besideRegion << " events were outside the regions" << std::endl;
    logDebug() << counts.besideFilter << " events were outside the filter (QMV only)" << std::endl;
    logDebug() << "Total number of event rows = " << counts.rows << std::endl;
}

/// The photons of all directions at each energy.
std::vector<long long> photonsAtEnergies(const Run& run, const PhotonSums& sums) {
    std::vector<long long> photons(run.traced->energies.size());
    // The remainder is the energy's index: with 3 energies and 2 directions, energy 1 gets blocks
    // 1 and 4.
    for (std::size_t block = 0; block < sums.blocks.size(); ++block)
        photons[block % photons.size()] += sums.blocks[block];
    return photons;
}

/// The effective area at each energy of the fine table.
std::vector<double> fineAreas(const Run& run, const PhotonSums& sums) {
    constexpr int highestDegree = 10;
    // The braces make a RayTrace that only refers to the data in run, which outlives the call.
    const std::vector<double> ratios = offAxisRatios(
        {run.traced->geometricArea, run.traced->directions, run.map.fractions, run.coarse},
        sums.weights);
    // A single ratio gives no curve to carry over to the fine energies.
    if (ratios.size() <= 1)
        fail(
            "A wider energy range must be selected in order for the arf to be calculated "
            "correctly.");
    // The ratios are known only at the few traced energies, so a smooth curve through them
    // supplies the values in between. The photon counts go along with them.
    const std::vector<double> fineRatios =
        photonhistory::smoothRatios({run.coarse.energies, ratios, photonsAtEnergies(run, sums)},
                                    highestDegree, run.fine.energies);
    const std::vector<double> transmissions = meanTransmissions(run.detector.efficiencies, sums);
    std::vector<double> areas = run.fine.areas;
    // All three are given at the fine energies. An area of 500 cm^2 on the axis, a ratio of 0.8
    // and a transmission of 0.6 make 240 cm^2.
    for (std::size_t i = 0; i < areas.size(); ++i) areas[i] *= fineRatios[i] * transmissions[i];
    return areas;
}

void doWork(const Par& par, Run& run) {
    const PhotonSums sums = selectPhotons(run);
    checkPhotons(par, sums, run);
    const std::vector<double> fine = fineAreas(run, sums);
    // Bins whose centre lies outside the traced energies get an area of 0 instead of an
    // extrapolated one, so areas keeps one entry per bin of the response.
    for (const double energy : run.bins.centre)
        run.areas.push_back(photonhistory::isWithin(run.coarse.energies, energy)
                                ? gridplace::interpolated(run.fine.energies, fine, energy)
                                : 0);
    // Set last, so that finalize() writes nothing unless there is an area for each bin.
    run.isComplete = true;
}

void writeResults(const Par& par, const Run& run) {
    logInfo(2) << "ENERGY      PHOTONS PER ENERGY" << std::endl;
    for (std::size_t i = 0; i < run.photonsPerEnergy.size(); ++i)
        logInfo(2) << std::setw(6) << run.traced->energies[i] << std::setw(24)
                   << run.photonsPerEnergy[i] << std::endl;
    // The table above is logged even so, to show which energies were short of photons.
    if (run.toofewphotons) return;
    // Precedes the writing, which is handed this file for the times.
    exposuremap::moveToDate(run.map.file);
    merzoq::arfkeywords keywords{.instrume = par.instrume,
                                 .geomarea = run.traced->geometricArea,
                                 .emapfile = par.emapfile,
                                 .tstart = run.map.tstart,
                                 .vmqevtfile = par.vmqevtfile,
                                 .times = run.map.file};
    // Empty for the ZRP, where the keyword's default is left as it is.
    if (!run.map.filter.empty()) keywords.filter = run.map.filter;
    merzoq::writearffile(par.outfile, keywords, run.bins.low, run.bins.high, run.areas);
}

void finalize(const Par& par, Run& run) {
    if (run.isComplete) writeResults(par, run);
    qorfits::close(run.map.file);
    qorfits::close(run.photons);
    // Comes after both files are closed, and turns a run that wrote no output into a failure.
    if (run.isComplete && run.toofewphotons)
        fail(par.outfile + " was not written: there are too few photons");
}

}  // namespace

int main(int argc, char** argv) {
    // Both live here because the steps below share them by reference. The parameters are read
    // first, and initialize() may still change them.
    Par par;
    Run run;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { finalize(par, run); });
}
