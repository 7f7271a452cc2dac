/// Reconstructs the events of the hard X-ray strip imager from its occurrences.

#include <optional>

#include "classification.h"
#include "libqorfits_1.0/selecttable.h"
#include "occurrencefiles/inputcheck.h"
#include "outputtables.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "qormission.h"
#include "screening.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using qorlog::debugLine;
using qorlog::fail;
using qorlog::logInfo;
using qorlog::logOut;
using namespace jvdevtidlib;
using occurrencefiles::checkKeyword;

namespace {

// getPar fills this by position, so the order of the members must match its list. A negative
// occurrenceid selects all occurrences. loadCalibration replaces the calibration file names with
// the resolved ones.
struct Par {
    std::string infile, outfile, remapfile, fluorefile, badpixfile, enecutfile;
    long long occurrenceid;
    bool rejectbgo;
    std::string outcalfile, datamode;
    bool skipreco;
};

// calibration stays null when outcalfile is NONE, and doWork takes that to mean that no such table
// is wanted.
struct Files {
    qorfits::FilePtr input = nullptr, events = nullptr, calibration = nullptr;
};

// Loaded once and constant during the loop over the rows. channels and thresholds are looked up by
// readout ID, cuts by layer.
struct Calibration {
    jvdwkzevtid::remap::DataType channels;
    jvdwkzevtid::badpix::ThresholdTable thresholds;
    int fullReadout = 0;
    jvdwkzevtid::fluor::DataType lines;
    EnergyCuts cuts;
};

Par getPar() {
    using qorapp::getParBool, qorapp::getParInt, qorapp::getParString;
    // The braces make the parameters be asked for in this order.
    const Par par{
        getParString("infile"),     getParString("outfile"),    getParString("remapfile"),
        getParString("fluorefile"), getParString("badpixfile"), getParString("enecutfile"),
        getParInt("occurrenceid"),  getParBool("rejectbgo"),    getParString("outcalfile"),
        getParString("datamode"),   getParBool("skipreco")};
    // npos comes back for an empty string as well as for one of blanks only, so both are refused.
    if (par.outcalfile.find_first_not_of(' ') == std::string::npos)
        fail("outcalfile cannot be blank or null: use NONE or give filename");
    return par;
}

// Leaves EVENTS as the current table. The keywords read here and in loadCalibration come from it,
// and the output tables take their header from it.
void openInput(const Par& par, qorfits::FilePtr& input) {
    qorfits::open(par.infile, "", &input);
    qorfits::selectTable(input, "EVENTS");
    qormission::checkEmptyTable(input, par.infile);
    checkKeyword("INSTRUME", qorfits::getKeyValStr(input, "INSTRUME"), {"JVD1", "JVD2"});
    checkKeyword("DETNAM", qorfits::getKeyValStr(input, "DETNAM"), {"CAMERA"});
}

// The parameter wins over the keyword of the input unless it is empty or NONE.
std::string chooseDataMode(const Par& par, qorfits::FilePtr input) {
    const std::string ofInput = qorfits::getKeyValStr(input, "DATAMODE");
    if (par.datamode.empty() || text::isNone(par.datamode)) {
        logInfo(2) << "DATAMODE taken from event file: " << ofInput << std::endl;
        return ofInput;
    }
    logInfo(2) << "DATAMODE in event file=" << ofInput
               << "; overridden with datamode parameter: " << par.datamode << std::endl;
    return par.datamode;
}

// Needs the input open at EVENTS, because the instrument, date and data mode that choose the files
// are its keywords. Of the four files, only the thresholds depend on the data mode.
void loadCalibration(Par& par, qorfits::FilePtr input, Calibration& calibration) {
    const std::string dataMode = jvdwkzevtid::dataModeSuffix(chooseDataMode(par, input));
    const std::string instrument = qorfits::getKeyValStr(input, "INSTRUME"),
                      date = qorfits::getKeyValStr(input, "DATE-OBS");
    // Overwrites the file name in par, so the load after each call gets the resolved name. The
    // defaults for unit and detector suit the files that both instruments share; the others pass
    // their own.
    const auto resolve = [&date](const char* parameter, std::string& file, const char* fileType,
                                 const char* codeName, const std::string& unit = "JVD",
                                 const std::string& detector = "-") {
        file = parametervalues::resolveParameter(parameter, file,
                                                 {.fileType = fileType,
                                                  .instrument = unit,
                                                  .codeName = codeName,
                                                  .date = date,
                                                  .detector = detector});
    };

    resolve("remapfile", par.remapfile, "remapping", "REMAPPING");
    jvdwkzevtid::remap::load(par.remapfile, "JVD", calibration.channels);
    resolve("fluorefile", par.fluorefile, "fluorescence", "LINE_ENERGY");
    jvdwkzevtid::fluor::load(par.fluorefile, "JVD", calibration.lines);
    resolve("badpixfile", par.badpixfile, "bad pixel", "BADPIX", instrument, "CAMERA");
    jvdwkzevtid::badpix::loadThreshold(par.badpixfile, instrument, "CAMERA", dataMode,
                                       calibration.thresholds, calibration.fullReadout);
    // One file has both limits. It is looked up by the code name of the lower one, and then both
    // of its extensions are loaded.
    resolve("enecutfile", par.enecutfile, "energy cut", "ECUT_LOWER", instrument, "CAMERA");
    for (const auto& [extension, cut] :
         {std::pair{"LOWER", &calibration.cuts.lower}, {"UPPER", &calibration.cuts.upper}})
        qormission::spline::load(par.enecutfile, extension, "LAYER", instrument, "CAMERA", *cut);
}

// The input comes first, since the calibration lookup and both output files read its header.
void initialize(Par& par, Files& files, Calibration& calibration) {
    openInput(par, files.input);
    loadCalibration(par, files.input, calibration);
    createOutputFile(files.input, par.outfile, files.events);
    if (!text::isNone(par.outcalfile))
        createCalibrationFile(files.input, par.outcalfile, files.calibration);
    qorapp::writeParametersToLog();
}

void logProgress(long long row, long long rows) {
    // Reports rows 1, 25001, 50001 and so on, since rows count from 1. An input of 25000 rows or
    // fewer reports nothing.
    constexpr int step = 25000;
    if (rows > step && row % step == 1)
        logOut() << "Processing row " << row << "/" << rows << " of input SFF" << std::endl;
}

// Each step reads what the one before it left in layers or result. Afterwards layers describes
// this occurrence, as the calibration table requires.
void reconstruct(const jvdwkzevtid::SFFRowData& row, const Calibration& calibration, Layers& layers,
                 OccurrenceResult& result) {
    debugLine("Separate signals by layer");
    separateSignalsByLayer(row, calibration.channels, calibration.thresholds, layers);
    checkLayerHits(row.m_occurrence_id, calibration.cuts, layers, result);
    classifyEvent(row.m_occurrence_id, layers, calibration.lines, result);
}

void doWork(const Par& par, const Files& files, const Calibration& calibration) {
    const ScreeningRules rules{par.rejectbgo, par.skipreco, calibration.fullReadout};
    // The routers and tables below keep references to row and result, so the loop has to change
    // these objects in place. They are declared first so that they are destroyed last.
    jvdwkzevtid::SFFRowData row("JVD");
    OccurrenceResult result;
    Layers layers;
    qorfits::Router inputColumns(files.input);
    row.connectOccurrence(inputColumns, qorfits::readOnly);
    row.connectSignals(inputColumns);
    EventTable events(files.events, row, result);
    std::optional<CalibrationTable> sides;
    if (files.calibration) sides.emplace(files.calibration, row);

    RunCounts counts;
    const long long rows = qorfits::numRows(files.input);
    for (long long number = 1; qorfits::readRowAt(files.input, number); ++number) {
        // Has to come before the ID is compared with the parameter and used in messages.
        row.shortenOccurrenceId();
        if (par.occurrenceid >= 0 && row.m_occurrence_id != par.occurrenceid) continue;
        logProgress(number, rows);
        debugLine("Processing row: ", number);
        debugLine("Num signals: ", row.signalCount());

        // Columns that later steps leave alone would otherwise show the values of the previous
        // occurrence.
        initOccurrenceResult(result);
        const bool isReconstructed = !screenOut(row, rules, result, counts);
        if (isReconstructed) reconstruct(row, calibration, layers, result);
        // Counted and written even when screened out, so the event table has a row for each
        // occurrence that was selected.
        counts.add(result);
        debugLine("Write to output file");
        events.write();
        // A screened-out occurrence never reached separateSignalsByLayer, so layers still holds
        // the signals of an earlier one and must not be written to the calibration table.
        if (!isReconstructed) continue;
        if (sides) sides->write(result, layers);
        // Ends the search at the first reconstructed occurrence with the wanted ID. One that was
        // screened out does not end it, because of the continue above.
        if (par.occurrenceid >= 0) break;
    }
    reportRunCounts(counts);
}

void finalize(Files& files) {
    qorfits::close(files.input);
    qorfits::close(files.events);
    qorfits::close(files.calibration);
}

}  // namespace

int main(int argc, char** argv) {
    // These live outside the steps because the steps share them by reference: getPar's result is
    // changed by initialize and then read by doWork.
    Par par;
    Files files;
    Calibration calibration;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, files, calibration); },
        [&] { doWork(par, files, calibration); }, [&] { finalize(files); });
}
