/// Writes the response matrix of the CCD camera for a spectrum, whose map tells where on the
/// detector its events were counted.

#include <algorithm>

#include "lineprofile.h"
#include "parameters.h"
#include "qorapp.h"
#include "responsematrix/energytable.h"
#include "responsematrix/matrixfile.h"
#include "subregions.h"
#include "subregionweights.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using qorlog::debugLine;
using qorlog::fail;
using qorlog::logInfo;
using namespace zrprmf;

namespace {

// Passed from step to step: initialize() fills it, doWork() calculates and writes the rows, and
// the last step in main() closes the matrix. matrix.file is null when no matrix is wanted.
struct Run {
    WeightMap map;
    ResponseData subregions;
    responsematrix::EnergyBins input;
    responsematrix::Channels channels;
    std::vector<double> shares;  ///< of the counts, by subregion
    vosket::RMFData matrix;
};

// Divides the counts within each subregion by their total: 30 and 10 counts become 0.75 and 0.25.
// Subregions without counts stay in the list with 0, so that an index means the same subregion
// here and in the response data.
std::vector<double> findShares(const ResponseData& subregions, const WeightMap& map) {
    logInfo(2) << "Calculating weights from WMAP." << std::endl;
    std::vector<double> weights;
    double total = 0;
    for (size_t i = 0; i < subregions.size(); ++i) {
        weights.push_back(countsWithin(subregions.cornerDetx[i], subregions.cornerDety[i], map));
        total += weights[i];
        logInfo(2) << "Weight for region " << i << " is " << weights[i] << ", sum is " << total
                   << std::endl;
    }
    if (total == 0) fail("Sum of all weights in subregions is zero, when it should not be");
    for (double& weight : weights) weight /= total;
    return weights;
}

// Needs the bins and channels already in run, since both go into the new file.
void createOutput(const Params& par, Run& run) {
    if (text::isNone(par.outfile)) return;
    const ccdcalibrationtable::Observation& observation = run.map.observation;
    responsematrix::createMatrixFile(run.matrix, par.outfile,
                                     {.telescope = observation.telescope,
                                      .instrument = observation.instrument,
                                      .date = observation.date,
                                      .text = "ZRP RMF based on ground calibration",
                                      .threshold = par.rmfthresh},
                                     run.input, run.channels);
    // Keys go to the current extension, so the file has to be at EBOUNDS before CISTATUS is
    // written.
    qorfits::move(run.matrix.file, "EBOUNDS");
    qorfits::writeKeyValLLong(run.matrix.file, "CISTATUS", observation.ciStatus,
                              "Charge inject 1=on/ 0=off");
    // Channels are numbered from 0, so 1024 of them give CHAN(0-1023).
    responsematrix::writeValidity(run.matrix, "MATRIX",
                                  "CHAN(0-" + std::to_string(run.channels.size() - 1) + ")",
                                  "CISTATUS(" + std::to_string(observation.ciStatus) + ")");
}

// The order matters: the map is needed to load the subregions, both are needed for the shares, and
// the output comes after the bins and channels that describe it. A failure in reading the map or
// the subregions, or a map without counts in them, thus ends the run before the file is created.
void initialize(Params& par, Run& run) {
    run.map = readWeightMap(par.infile);
    run.subregions = loadResponseData(par.rmfparam, run.map);
    run.shares = findShares(run.subregions, run.map);
    run.input = responsematrix::inputBins(par.eminin, par.intervals);
    constexpr double piWidth = 6;  // eV
    run.channels = responsematrix::outputChannels(par.eminout, par.deout, par.nchanout, piWidth);
    createOutput(par, run);
    qorapp::writeParametersToLog();
}

// Reads all values at one place in the subregion's own energy grid, which is looked up once. The
// three values of each peak are given by position and have to keep LowerPeak's order: offset,
// amplitude, width.
LineProfile profileAt(double energy, const ResponseData& data, size_t subregion,
                      qormath::IndexType& hint) {
    const responsematrix::EnergyPlace place(energy, data.energy[subregion], hint);
    const auto in = [&](const ResponseData::Values& values) { return place.in(values[subregion]); };
    return {.primaryFwhm = in(data.primaryFwhm),
            .secondary = {in(data.secondaryOffset), in(data.secondaryAmp), in(data.secondaryFwhm)},
            .escape = {in(data.escapeOffset), in(data.escapeAmp), in(data.escapeFwhm)},
            .fluor = {in(data.fluorOffset), in(data.fluorAmp), in(data.fluorFwhm)},
            .constAmp = in(data.constAmp)};
}

void doWork(Run& run) {
    if (!run.matrix.file) return;  // nobody wants the matrix
    logInfo(2) << "Looping over matrix grid." << std::endl;
    std::vector<double> row(run.channels.size());
    // Handed on from one lookup to the next, across subregions and bins.
    qormath::IndexType hint = 0;
    for (int bin = 0; bin < run.input.size(); ++bin) {
        responsematrix::logProgress(bin, run.input.size());
        debugLine("Initializing response and weighted response for bin ", bin);
        // makeResponse() adds to the row, so what the bin before left there has to go first.
        std::ranges::fill(row, 0);
        for (size_t i = 0; i < run.subregions.size(); ++i) {
            // This also skips the checks in makeResponse(), so a profile it would refuse doesn't
            // end the run if its subregion has no counts.
            if (run.shares[i] == 0) continue;
            debugLine("Calculating bin ", bin, " subregion ", i, ".");
            debugLine("Interpolating response components.");
            const double energy = run.input.mid[bin];
            const LineProfile profile = profileAt(energy, run.subregions, i, hint);
            debugLine("Creating response for channel ", bin, ", subregion ", i);
            debugLine("Combining with weight ", run.shares[i], " to current matrix.");
            makeResponse(run.channels, energy, profile, run.shares[i], row);
        }
        debugLine("Writing matrix row ", bin, " to RMF");
        vosket::writeMatrixRow(&run.matrix, row.data(), run.channels.size(), bin, 1);
    }
    logInfo(2) << "Finished calculating response matrix, closing RMF file." << std::endl;
}

}  // namespace

// The steps share par and run by reference, so both are declared outside them. Closing the matrix
// is a step of its own, apart from doWork().
int main(int argc, char** argv) {
    Params par;
    Run run;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); }, [&] { doWork(run); },
        [&] { vosket::closeRMFFile(&run.matrix); });
}
