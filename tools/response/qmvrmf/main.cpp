/// Writes the response matrix of the calorimeter, for one pixel or a weighted sum of several, and
/// on request the same with effective areas.

#include <cmath>

#include "libqorgen_1.0/qortest.h"
#include "lineresponse.h"
#include "merzoq.h"
#include "parameters.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "qormission.h"
#include "responsematrix/matrixfile.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using qorlog::fail;
using qorlog::logInfo;
using namespace qmvrmf;

namespace {

// What the steps of main share: initialize fills it, doWork writes from it and finalize closes its
// files. LineResponse keeps a reference to the model, so this must stay in place while rows are
// calculated.
struct Run {
    ResponseModel model;
    std::vector<double> arfArea;  ///< of each input bin, cm^2
    vosket::RMFData rmfData, rspData;
};

std::string resolve(const char* parameter, const std::string& value, const std::string& time) {
    return parametervalues::resolveParameter(parameter, value,
                                             {.fileType = "RMF paramenter file",
                                              .instrument = "QMV",
                                              .codeName = "RMFPARAM1",
                                              .date = time});
}

/// Parts of the response beyond the core are left out where the tables are made for different
/// energies.
void loadTau(Params& par, ResponseModel& model) {
    par.rmftau = resolve("rmftau", par.rmftau, par.time);
    model.tauTable = qmvrmf_tau::load(par.rmftau);
    const std::vector<double>&sigma = model.sigmaTable.energy, &tau = model.tauTable.energy;
    if (sigma.front() == tau.front() || sigma.back() == tau.back()) return;
    logInfo(2) << "Energy grid in QUIRN files do not match." << std::endl;
    logInfo(2) << "Calculating only the small matrix" << std::endl;
    model.size = coreOnly;
}

// The order matters: the weightings choose which curves are read from the sigma table, and loadTau
// compares its own energies with those of the sigma table. The resolved file names replace the
// ones in par.
void loadModel(Params& par, ResponseModel& model) {
    model.size = par.whichrmf;
    // This is in keV since getPar, while the grid parameters used below are still in eV.
    model.emincont = par.emincont;
    par.rmfsigma = resolve("rmfsigma", par.rmfsigma, par.time);
    // Without a weighting file there is a single pair of weight 1, so pixel and resolIndex count
    // only here.
    if (text::isNone(par.infile))
        model.weightings.add(par.pixel, par.resolIndex, 1);
    else
        model.weightings = readWeightings(par.infile);
    model.sigmaTable =
        qmvrmf_sigma::load(par.rmfsigma, model.weightings.pixelList, model.weightings.gradeList);
    if (model.size != coreOnly) loadTau(par, model);
    constexpr double piWidth = 0.5;  // eV
    model.channels = responsematrix::outputChannels(par.eminout, par.deout, par.nchanout, piWidth);
    model.input = responsematrix::inputBins(par.eminin, par.intervals);
}

// Gives one area for each input bin, in the order of the bins, so that doWork can index the result
// by bin. Without an ARF each area is 1, which makes the RSP's factors the same as the RMF's.
std::vector<double> readAreas(const std::string& arffile, const responsematrix::EnergyBins& input) {
    if (text::isNone(arffile)) return std::vector<double>(input.size(), 1);
    merzoq::s_rmfegrid grid;
    std::vector<double> areas;
    merzoq::getarfdata(arffile, grid, areas);
    if (areas.size() != input.mid.size()) fail("arf and rmf input energy grid sizes are not equal");
    for (size_t bin = 0; bin < areas.size(); ++bin) {
        // Only the upper edges are compared, after the check that there are as many areas as bins.
        if (!qorgen::isEqual(grid.high[bin], input.high[bin], 1e-7))
            fail("arf and rmf input energy grids are not the same");
        // An area that is NaN or infinite would otherwise become the factor of a whole matrix row.
        // Rows are reported from 1, so bin 0 is named as row 1.
        if (!std::isfinite(areas[bin]))
            fail(arffile + " has no SPECRESP in row " + std::to_string(bin + 1));
    }
    return areas;
}

void createOutput(const Params& par, const std::string& file, const std::string& text,
                  const ResponseModel& model, vosket::RMFData& output) {
    // Returning here leaves output without an open file, which is how doWork knows to skip it.
    if (text::isNone(file)) return;
    responsematrix::createMatrixFile(output, file,
                                     {.telescope = qormission::getTELESCOPString(),
                                      .instrument = "QMV",
                                      .date = par.time,
                                      .text = text,
                                      .threshold = par.rmfthresh},
                                     model.input, model.channels);
    // Both extensions get the same pixel and grade expressions, taken from all pairs in the
    // weightings.
    for (const char* extension : {"EBOUNDS", "MATRIX"})
        responsematrix::writeValidity(output, extension, model.weightings.pixelExpr(),
                                      model.weightings.gradeExpr());
}

// loadModel comes first because the areas are checked against its input grid. The areas are read
// before either output is created, so an ARF that doesn't fit is found while there is no new file
// yet.
void initialize(Params& par, Run& run) {
    loadModel(par, run.model);
    if (par.outrsp) run.arfArea = readAreas(par.arffile, run.model.input);
    createOutput(par, par.outfile, "QMV RMF based on ground calibration", run.model, run.rmfData);
    if (par.outrsp)
        createOutput(par, par.rspfile, "QMV RSP with rmf based on ground calibration and arffile",
                     run.model, run.rspData);
    qorapp::writeParametersToLog();
}

void logWeightings(const Weightings& weightings) {
    logInfo(3) << "Computing response for these pixels, resolutions and weights" << std::endl;
    for (size_t i = 0; i < weightings.size(); ++i) {
        logInfo(3) << "Pixel: " << weightings.pixelList[i] << std::endl;
        logInfo(3) << "Resolution: " << weightings.gradeList[i] << std::endl;
        logInfo(3) << "Weight: " << weightings.weightList[i] << std::endl;
    }
}

// Calculates the rows one by one and writes each before asking for the next, so the whole matrix
// is never held in memory.
void doWork(Run& run) {
    logInfo(2) << "Interpolating line spread function parameters onto input energy grid"
               << std::endl;
    LineResponse response(run.model);
    logInfo(2) << "Calculating response matrix elements" << std::endl;
    logWeightings(run.model.weightings);
    const int bins = run.model.input.size(), channels = run.model.channels.size();
    for (int bin = 0; bin < bins; ++bin) {
        responsematrix::logProgress(bin, bins);
        // The pointer leads into a buffer that the next call of row reuses, so both files must be
        // written within this pass.
        double* row = response.row(bin).data();
        if (run.rmfData.file) vosket::writeMatrixRow(&run.rmfData, row, channels, bin, 1);
        // The RSP reuses the calculated row and differs just in the last argument, 1 for the RMF
        // and the bin's area here. Indexing arfArea is in bounds because rspData is opened only
        // where outrsp is set, and then the areas were read first.
        if (run.rspData.file)
            vosket::writeMatrixRow(&run.rspData, row, channels, bin, run.arfArea[bin]);
    }
    logInfo(3) << "Processing completed." << std::endl;
}

void finalize(Run& run) {
    vosket::closeRMFFile(&run.rmfData);
    vosket::closeRMFFile(&run.rspData);
}

}  // namespace

// The callbacks hold par and run by reference, so each step sees what an earlier one left there;
// both must outlive runTool.
int main(int argc, char** argv) {
    Params par;
    Run run;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); }, [&] { doWork(run); },
        [&] { finalize(run); });
}
