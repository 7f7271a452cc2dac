/// Writes the effective area and the response of the Compton camera's units for a point source.

#include <algorithm>
#include <cmath>

#include "arithmetic/angles.h"
#include "focalplane.h"
#include "libqorfits_1.0/readtable.h"
#include "libzwutils_2.7/outputs.h"
#include "parametervalues/calibrationparameter.h"
#include "parametervalues/filelist.h"
#include "qorapp.h"
#include "qorgen.h"
#include "qormission.h"
#include "ratiogrid.h"
#include "responsefiles.h"
#include "toolrun/toolrun.h"

using qorlog::fail;
using qorlog::logDebug;
using qorlog::logInfo;
using namespace wkzarfgen;

namespace {

// The parameters as the user gave them, except that initialize replaces tranratfile by the name of
// the file it resolves to.
struct Par {
    std::string infile, rspfile, outfile;
    SkyPosition source;
    int ccid = 0;
    std::string tranratfile;
};

struct EnergyBin {
    double low = 0, high = 0;  ///< keV
};

/// What initialize finds out for doWork.
struct Run {
    // Both files stay open from initialize to finalize. Functions that move within them change the
    // current extension for whoever uses them next.
    qorfits::FilePtr events = nullptr, ratios = nullptr;
    ResponseFiles responses;
    SkyPosition nominal;
    double roll = 0;  ///< degrees
    std::vector<EnergyBin> energies;
};

Par getPar() {
    Par par;
    par.infile = qorapp::getParString("infile");
    par.rspfile = qorapp::getParString("rspfile");
    par.outfile = qorapp::getParString("outfile");
    par.source.ra = qorapp::getParDouble("ra");
    par.source.dec = qorapp::getParDouble("dec");
    qorapp::getParInt("wkzid");  // only to be recorded
    par.ccid = qorapp::getParInt("ccid");
    // Zero is allowed besides the unit numbers 1 to unitCount.
    if (par.ccid < 0 || par.ccid > unitCount) fail("Invalid input for CC ID");
    par.tranratfile = qorapp::getParString("tranratfile");
    return par;
}

// The outfile parameter "src" with unit 2 and ".arf" gives "src_wkz1_qk2.arf" before madeUpName
// handles it. checkOutputs and doWork both take their names from here, so the names checked are
// the names written.
std::string outputName(const Par& par, int unit, const char* ending) {
    return zwutils::madeUpName(par.outfile + "_wkz1_qk" + std::to_string(unit) + ending);
}

/// Tells before the work of outputs that mustn't be written.
void checkOutputs(const Par& par, const Run& run) {
    for (int unit = 1; unit <= unitCount; ++unit) {
        // Units count from 1 but are stored from 0. An empty name means that the unit has no
        // response file, and doWork skips the same units.
        if (run.responses.units[unit - 1].empty()) continue;
        for (const char* ending : {".arf", ".rsp"})
            zwutils::checkOutput(outputName(par, unit, ending));
    }
}

void logPointing(const SkyPosition& source, const SkyPosition& nominal, double roll) {
    using angles::radians;
    logInfo(2) << "Nominal coordinates [deg]: RA=" << nominal.ra << " Dec=" << nominal.dec
               << std::endl;
    logInfo(2) << "Source coordinates [deg]:  RA=" << source.ra << " Dec=" << source.dec
               << std::endl;
    logInfo(3) << "Input angles [rad]: RA_NOM=" << radians(nominal.ra)
               << " DEC_NOM=" << radians(nominal.dec) << " PA_NOM=" << radians(roll) << std::endl;
    logInfo(3) << "Source coordinates [rad]: RA=" << radians(source.ra)
               << " Dec=" << radians(source.dec) << std::endl;
}

/// Returns the instrument's name and the date, for the calibration database.
std::pair<std::string, std::string> readPointing(const Par& par, Run& run) {
    qorfits::open(par.infile, "", &run.events);
    logInfo(2) << "Opened input file " << par.infile << std::endl;
    // The file is left at this extension, from which writeArea later copies the keywords.
    qorfits::firstHDU(run.events, qorfits::binaryTable);
    const std::string instrument = qorfits::getKeyValStr(run.events, "INSTRUME");
    run.nominal.ra = qorfits::getKeyValDbl(run.events, "RA_NOM");
    run.nominal.dec = qorfits::getKeyValDbl(run.events, "DEC_NOM");
    run.roll = qorfits::getKeyValDbl(run.events, "PA_NOM");
    const std::string date = qorfits::getKeyValStr(run.events, "DATE-OBS");
    // Upper case serves only the comparison, and the caller gets the name as the file spells it.
    const std::string upper = qorgen::strtoupper(instrument);
    if (upper != "WKZ1" && upper != "WKZ2") fail("INSTRUME keyword should be WKZ1 or WKZ2.");
    logPointing(par.source, run.nominal, run.roll);
    return {instrument, date};
}

std::vector<EnergyBin> readEnergies(qorfits::FilePtr table) {
    // Must come before the rows are read, so that the edges arrive in keV as EnergyBin promises.
    qorfits::convertColumns(table, {"E_MIN", "E_MAX"}, "keV");
    std::vector<EnergyBin> energies;
    EnergyBin bin;
    // The router ties the two columns to bin, which each step of forEachRow fills anew before the
    // check.
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, "E_MIN", bin.low);
    row.connectScalar(qorfits::readOnly, "E_MAX", bin.high);
    qorfits::forEachRow(table, [&] {
        // Negated because a comparison with NaN is false. Edges of 5 and 3 are refused too, while
        // equal edges pass.
        if (!(bin.low <= bin.high))  // true for nulls
            fail(qorfits::fileName(table) + " has no valid energies in row " +
                 std::to_string(qorfits::currentRow(table)) + " of ART_ENERGIES");
        energies.push_back(bin);
    });
    return energies;
}

// The order matters: the events file provides the instrument and date for finding the ratio file,
// whose energies are then compared with those of the responses. Everything that can be checked
// early is checked here, before doWork creates files.
void initialize(Par& par, Run& run) {
    run.responses = findResponseFiles(parametervalues::filesOf("rspfile", par.rspfile), par.ccid);
    const auto [instrument, date] = readPointing(par, run);
    par.tranratfile = parametervalues::resolveParameter("tranratfile", par.tranratfile,
                                                        {.fileType = "transmission ratio",
                                                         .instrument = instrument,
                                                         .codeName = "ART_ENERGIES",
                                                         .date = date});
    qorfits::open(par.tranratfile, "ART_ENERGIES", &run.ratios);
    logInfo(2) << "Opened calibration file " << par.tranratfile << std::endl;
    run.energies = readEnergies(run.ratios);
    // writeResponse scales the nth matrix row by the nth ratio, which makes sense only if both
    // lists have the same length.
    if (run.responses.energyCount != static_cast<long long>(run.energies.size()))
        fail(
            "input RSP files have a different number of energies than the transmission ratio "
            "QUIRN file");
    if (run.responses.energyCount > maxElements)
        fail(par.tranratfile + " has " + std::to_string(run.energies.size()) +
             " energies; maximum supported number is " + std::to_string(maxElements));
    // Needs the list of units from findResponseFiles, and comes before any output is made.
    checkOutputs(par, run);
    qorapp::writeParametersToLog();
}

bool isValid(const GridPoint& point) {
    // The sum is a single test for both coordinates: a NaN or an infinity in either of them makes
    // it non-finite, even if two infinities of opposite sign meet.
    return std::isfinite(point.place.x + point.place.y) &&
           std::ranges::all_of(point.ratios, [](double ratio) { return std::isfinite(ratio); });
}

// Reads the unit's grid of positions, each with one ratio per energy, and lets RatioGrid work out
// the ratios at the source. The result has the order of run.energies, on which both writers rely.
std::vector<RatioAtSource> readRatios(const Par& par, const Run& run, int unit,
                                      const FocalPosition& source) {
    const std::string name = "TRANS_QK" + std::to_string(unit);
    qorfits::move(run.ratios, name);
    logInfo(3) << "Moved to extension " << name << " of calibration file." << std::endl;
    GridPoint point;
    // Must have its final size before the router gets the address of its data, since a later
    // resize could move the data.
    point.ratios.resize(run.energies.size());
    // The column is read into a buffer with one place per energy, so a row of any other length
    // must be refused first.
    if (qorfits::columnLength(run.ratios, "TRANS_RATIO") !=
        static_cast<long long>(point.ratios.size()))
        fail(
            "Number of energies in ART_ENERGIES extension does not match number of transmission "
            "ratios for a single positon");
    // The source's position is in arcmin, so the grid has to be too.
    qorfits::convertColumns(run.ratios, {"FOCX", "FOCY"}, "arcmin");
    qorfits::Router row(run.ratios);
    row.connectScalar(qorfits::readOnly, "FOCX", point.place.x);
    row.connectScalar(qorfits::readOnly, "FOCY", point.place.y);
    row.connectFixedLengthArray(qorfits::readOnly, "TRANS_RATIO", point.ratios.data(), nullptr,
                                point.ratios.size());
    RatioGrid grid(source);
    qorfits::forEachRow(run.ratios, [&] {
        point.row = qorfits::currentRow(run.ratios);
        if (!isValid(point))
            fail("row " + std::to_string(point.row) + " of " + name + " in " + par.tranratfile +
                 " has a missing position or ratio");
        // The same point is refilled by the next row, so whatever the grid keeps of it must be a
        // copy.
        grid.add(point);
    });
    return grid.atSource();
}

void writeArea(const std::string& name, const Run& run, const std::vector<RatioAtSource>& ratios) {
    qorfits::FilePtr output = nullptr;
    qorfits::create(name, "", &output);
    qorfits::addEmptyTbl(output, "TRANS_RATIO");
    qorfits::move(output, "TRANS_RATIO");
    // The events file still stands at the extension that readPointing chose, so it is that header
    // which is copied.
    qormission::keyword::copyAllKeywords(run.events, output, qormission::keyword::extension);
    for (const char* column : {"ENERG_LO", "ENERG_HI", "SPECRESP"})
        qorfits::insertColAfter(output, column, "E", "");
    for (const char* column : {"ENERG_LO", "ENERG_HI"}) qorfits::setTUnit(output, column, "keV");

    EnergyBin bin;
    double ratio = 0;
    qorfits::Router row(output);
    row.connectScalar(qorfits::writeOnly, "ENERG_LO", bin.low);
    row.connectScalar(qorfits::writeOnly, "ENERG_HI", bin.high);
    row.connectScalar(qorfits::writeOnly, "SPECRESP", ratio);
    // Row, ratio and energy bin share one index. The writer has to be moved on after each row,
    // which the loop's last expression does.
    for (std::size_t energy = 0; energy < ratios.size(); ++energy, qorfits::nextRow(output)) {
        bin = run.energies[energy];
        // SPECRESP receives the transmission ratio at the source as it is, without a further
        // factor.
        ratio = ratios[energy].ratio;
        // Asking first saves putting the message together for each energy when debugging is off.
        if (qorlog::get_debug())
            logDebug() << "Emin=" << bin.low << " Emax=" << bin.high
                       << " a=" << ratios[energy].below << " b=" << ratios[energy].above
                       << " result=" << ratio << std::endl;
        qorfits::writeRow(output);
    }
    qorfits::close(output);
}

void writeResponse(const std::string& name, const std::string& input,
                   const std::vector<RatioAtSource>& ratios) {
    qorfits::FilePtr output = nullptr;
    // The output starts as a copy of the input response, and the loop below changes nothing but
    // the matrix, in place.
    qorfits::clone(input, name, &output, true);
    // A copy that stands at the primary array has no MATRIX column there, so the first table is
    // taken. Any other position is kept.
    if (qorfits::isPrimary(output)) qorfits::firstHDU(output, qorfits::binaryTable);
    std::vector<double> elements(maxElements);
    // Reading a row sets this to the length of that row's array, and writing uses it again, so
    // each row keeps its length. Elements beyond it are left over from earlier rows and must not
    // be used.
    long long count = 0;
    qorfits::Router row(output);
    row.connectVariableLengthArray(qorfits::readWrite, "MATRIX", elements.data(), count, nullptr,
                                   maxElements);
    qorfits::firstRow(output);
    for (const RatioAtSource& place : ratios) {
        qorfits::readRow(output);
        // With a ratio of 0.5, the elements 0.2 and 0.5 become 0.1 and 0.25.
        for (long long i = 0; i < count; ++i) elements[i] *= place.ratio;
        qorfits::writeRow(output);
        qorfits::nextRow(output);
    }
    qorfits::close(output);
}

void doWork(const Par& par, const Run& run) {
    // The position depends only on the pointing, so one calculation serves all units.
    const FocalPosition source = focalPosition(par.source, run.nominal, run.roll);
    logInfo(3) << "FOC source [arcmin]     x=" << source.x << " y=" << source.y << std::endl;
    for (int unit = 1; unit <= unitCount; ++unit) {
        const std::string& response = run.responses.units[unit - 1];
        if (response.empty()) continue;
        // Both outputs of a unit are made from the same ratios, so the grid is read and evaluated
        // once.
        const std::vector<RatioAtSource> ratios = readRatios(par, run, unit, source);
        writeArea(outputName(par, unit, ".arf"), run, ratios);
        writeResponse(outputName(par, unit, ".rsp"), response, ratios);
    }
}

void finalize(Run& run) {
    qorfits::close(run.events);
    qorfits::close(run.ratios);
}

}  // namespace

int main(int argc, char** argv) {
    // These live outside the steps and are captured by reference, which is how one step hands its
    // results to the next.
    Par par;
    Run run;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { finalize(run); }, {.shutDownError = "During shutDown: "});
}
