/// Writes a row for each signal of the occurrences of the strip imager or the Compton camera.

#include "expandedtable.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "occurrencefiles/inputcheck.h"
#include "occurrencefiles/layercounts.h"
#include "occurrencefiles/recoflags.h"
#include "parametervalues/calibrationparameter.h"
#include "parametervalues/choice.h"
#include "qorapp.h"
#include "qorgen.h"
#include "qormission.h"
#include "toolrun/toolrun.h"

using qorlog::debugLine;
using qorlog::logInfo;
using qorlog::logOut;
using namespace jvdwkzexpandlib;

namespace {

struct Par {
    std::string infile, outfile, remapfile, badpixfile;
    // A negative number means every occurrence.
    long long occurrenceid;
    std::string expandcol;
};

// Filled by initialize, passed as const to doWork, and its files closed by finalize.
struct Run {
    qorfits::FilePtr input = nullptr, output = nullptr;
    std::string family;
    jvdwkzevtid::remap::DataType channels;
    int fullReadout = 0;
};

Par getPar() {
    using qorapp::getParInt, qorapp::getParString;
    // The braces make the parameters be asked for in this order.
    return Par{getParString("infile"),     getParString("outfile"),   getParString("remapfile"),
               getParString("badpixfile"), getParInt("occurrenceid"), getParString("expandcol")};
}

/// Returns the family.
std::string checkInstrument(const std::string& instrument, const std::string& detector) {
    using occurrencefiles::checkKeyword;
    // Checked first, so that the first three letters can only be JVD or WKZ and the else below
    // means WKZ.
    checkKeyword("INSTRUME", instrument, {"JVD1", "JVD2", "WKZ1", "WKZ2"});
    const std::string family = instrument.substr(0, 3);
    if (family == "JVD")
        checkKeyword("DETNAM", detector, {"CAMERA"});
    else
        checkKeyword("DETNAM", detector, {"QK1", "QK2", "QK3"});
    return family;
}

/// What the calibration files depend on. The first two are in upper case.
struct Observation {
    std::string instrument, detector, date, dataMode;
};

// Instrument and detector are put in upper case, so wkz1 in a file passes checkInstrument; the
// date and data mode stay as written.
Observation readObservation(qorfits::FilePtr input) {
    const auto key = [input](const char* name) { return qorfits::getKeyValStr(input, name); };
    for (const char* name : {"INSTRUME", "DETNAM", "DATAMODE", "DATE-OBS"})
        logInfo(2) << name << " = " << key(name) << std::endl;
    return {qorgen::strtoupper(key("INSTRUME")), qorgen::strtoupper(key("DETNAM")), key("DATE-OBS"),
            key("DATAMODE")};
}

// Replaces the two names in par by what they resolve to. The remapping is looked up by family, one
// for JVD1 and JVD2 alike, the bad pixels by the single instrument and detector, and the
// thresholds also by the data mode's suffix.
void loadCalibration(Par& par, const Observation& observation, Run& run) {
    const auto& [instrument, detector, date, dataMode] = observation;
    par.remapfile = parametervalues::resolveParameter(
        "remapfile", par.remapfile,
        {.fileType = "remapping", .instrument = run.family, .codeName = "REMAPPING", .date = date});
    jvdwkzevtid::remap::load(par.remapfile, run.family, run.channels);
    logInfo(2) << "Remapping file read" << std::endl;

    const std::string suffix = jvdwkzevtid::dataModeSuffix(dataMode);
    par.badpixfile = parametervalues::resolveParameter("badpixfile", par.badpixfile,
                                                       {.fileType = "bad pixel",
                                                        .instrument = instrument,
                                                        .codeName = "BADPIX",
                                                        .date = date,
                                                        .detector = detector});
    // Thresholds aren't applied to the signals here: the table lives only for this call, and of
    // what is loaded only fullReadout is kept.
    jvdwkzevtid::badpix::ThresholdTable thresholds;
    jvdwkzevtid::badpix::loadThreshold(par.badpixfile, instrument, detector, suffix, thresholds,
                                       run.fullReadout);
    logInfo(2) << "Bad pixel file read" << std::endl;
}

// The order is needed: the keywords come from the EVENTS table, the family from the keywords, and
// the calibration and the output's columns depend on the family. The input must still be at EVENTS
// when the output is created, because the header is taken from its current table.
void initialize(Par& par, Run& run) {
    qorfits::open(par.infile, "", &run.input);
    qorfits::selectTable(run.input, "EVENTS");
    const Observation observation = readObservation(run.input);
    run.family = checkInstrument(observation.instrument, observation.detector);
    loadCalibration(par, observation, run);
    createOutputFile(run.input, par.outfile, run.family, run.output);
    qorapp::writeParametersToLog();
}

// A value that is neither choice isn't an error: EPI is used instead, and the log says so.
std::string chooseColumn(const std::string& expandcol) {
    const std::initializer_list<std::string_view> choices = {"EPI", "PHA"};
    if (!parametervalues::findChoice(expandcol, choices))
        logInfo(3) << "Invalid value of expandcol parameter; expanding on EPI column" << std::endl;
    const std::string column(parametervalues::choiceOf("expandcol", expandcol, choices, "EPI"));
    logOut() << "Output expanded on " << column << " columns" << std::endl;
    return column;
}

struct Counts {
    long long processed = 0, badStatus = 0, noSignals = 0, signals = 0;
    occurrencefiles::LayerCounts layers = {};
};

// Writes at least one row for the occurrence: an empty one if its status is bad or it has no
// signals, otherwise one for each signal. Three signals thus add 1 to processed, 3 to signals and
// three rows to the table.
void expand(const jvdwkzevtid::SFFRowData& row, long long number, const Run& run,
            ExpandedTable& table, Counts& counts) {
    using namespace occurrencefiles;
    debugLine("Processing row: ", number, "   Num signals: ", row.signalCount());
    ++counts.processed;
    // The bits stay in the table between calls and would otherwise carry over from the occurrence
    // before.
    table.resetRecoStatus();
    if (!row.m_proc_status.isGood()) {
        debugLine("Found bad PROC_STATUS in row ", number);
        ++counts.badStatus;
        setRecoBadStatus(table.recoStatus());
        return table.writeEmpty();
    }
    if (row.signalCount() == 0) {
        debugLine("No signals in row ", number);
        ++counts.noSignals;
        setRecoNoSignals(table.recoStatus());
        return table.writeEmpty();
    }
    // Marked once before the loop, so that the rows of all the signals carry the mode.
    markOccurrenceMode(run.family, row, run.fullReadout, table.recoStatus());
    for (long long i = 0; i < row.signalCount(); ++i) {
        const auto& channel = run.channels[row.m_readout_id_rmap.values[i]];
        // As an unsigned number a negative layer is huge, so one comparison keeps out both it and
        // a layer past the last. The signal still gets its row.
        const auto layer = static_cast<std::size_t>(channel.layer);
        if (layer < counts.layers.size()) ++counts.layers[layer];
        table.writeSignal(i, channel);
    }
    counts.signals += row.signalCount();
}

void logColumns(bool isWKZ) {
    logInfo(3) << "Copying columns: TIME, OCCURRENCE_ID, CATEGORY, "
               << "FLAG_SEU, FLAG_LCHK, FLAG_TRIG, FLAG_TRIGPAT, "
               << "FLAG_HITPAT, FLAG_FASTBGO, LIVETIME, STATUS, PROC_STATUS"
               << (isWKZ ? ", FLAG_LCHKQXO, FLAG_CCBUSY, FLAG_HITPAT_CC, FLAG_CALMODE" : "")
               << std::endl;
}

void logCounts(const Par& par, const Run& run, const Counts& counts) {
    logInfo(2) << "Finished processing SFF file " << par.infile << std::endl;
    logInfo(2) << "OCCURRENCE COUNTS: " << std::endl;
    logInfo(2) << "  TOTAL PROCESSED (ROWS):                  " << counts.processed << std::endl;
    logInfo(2) << "  BAD STATUS:                              " << counts.badStatus << std::endl;
    logInfo(2) << "  NO SIGNALS:                              " << counts.noSignals << std::endl;
    logInfo(2) << "  EXPANDED SIGNALS:                        " << counts.signals << std::endl;
    logInfo(2) << std::endl;
    // Layers are counted for either family but listed for JVD alone.
    if (run.family == "JVD") occurrencefiles::logLayerCounts(counts.layers);
}

void doWork(const Par& par, const Run& run) {
    const std::string column = chooseColumn(par.expandcol);
    // This one object is read from the input and written to the output, so the occurrence's
    // columns pass through without being copied here. It is declared before the table, which
    // refers to it, and so outlives it.
    jvdwkzevtid::SFFRowData row(run.family);
    qorfits::Router inputColumns(run.input);
    row.connectOccurrence(inputColumns, qorfits::readOnly);
    // The table is given the same column name below, because it has to know how to turn these
    // energies into PI.
    row.connectSignals(inputColumns, column);
    logOut() << "All input files read" << std::endl;
    ExpandedTable table(run.output, row, column);
    if (par.occurrenceid >= 0)
        logOut() << "Only processing occurrence ID " << par.occurrenceid << std::endl;
    logColumns(row.isWKZ);

    Counts counts;
    qorfits::forEachRow(run.input, [&] {
        // Comes before the comparison, so occurrenceid is matched against the shortened number,
        // the one that is also written out. The loop doesn't stop at a match: each row with that
        // number is expanded.
        row.shortenOccurrenceId();
        if (par.occurrenceid < 0 || row.m_occurrence_id == par.occurrenceid)
            expand(row, qorfits::currentRow(run.input), run, table, counts);
    });
    logCounts(par, run, counts);
}

void finalize(Run& run) {
    qorfits::close(run.input);
    qorfits::close(run.output);
}

}  // namespace

int main(int argc, char** argv) {
    Par par;
    Run run;
    // The steps share par and run by reference, which is why both are declared outside them.
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { finalize(run); });
}
