/// Turns the pulse heights of the strip imager's and the Compton camera's signals into energies.

#include "energyconverter.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorgen_1.0/qorrandom.h"
#include "occurrencefiles/occurrencecopy.h"
#include "parametervalues/calibrationparameter.h"
#include "qorapp.h"
#include "qorgen.h"
#include "qormission.h"
#include "text/text.h"
#include "toolrun/toolrun.h"

using qorlog::debugLine;
using qorlog::logInfo;
using namespace jvdwkzphalib;

namespace {

struct Params {
    std::string infile, outfile, gainfile, badpixfile;
    bool outnsubcol = false;
    std::string datamode;
    bool randomize = false;
    int seed = 0;
};

/// What initialize finds out for doWork.
struct Run {
    qorfits::FilePtr events = nullptr;
    std::string family;
    Calibration calibration;
};

Params getPar() {
    using qorapp::getParBool, qorapp::getParInt, qorapp::getParString;
    // The braces make the parameters be asked for in this order.
    return Params{getParString("infile"),     getParString("outfile"),  getParString("gainfile"),
                  getParString("badpixfile"), getParBool("outnsubcol"), getParString("datamode"),
                  getParBool("randomize"),    getParInt("seed")};
}

void addHeightColumn(qorfits::FilePtr events, const std::string& family) {
    const char* column = "PHA_NSUB";
    if (!qorfits::haveColumn(events, column))
        qorfits::insertColAfter(events, column, family == "WKZ" ? "1PI(13312)" : "1PI(1280)",
                                "PHA");
    qorfits::setColumnDescription(events, column, "PHA with common mode noise subtracted");
}

std::string chooseDataMode(const Params& par, qorfits::FilePtr events) {
    const bool isGiven = !par.datamode.empty() && !text::isNone(par.datamode);
    return jvdwkzevtid::dataModeSuffix(isGiven ? par.datamode
                                               : qorfits::getKeyValStr(events, "DATAMODE"));
}

void loadCalibration(Params& par, Run& run) {
    // The calibration tables hold them in upper case.
    const std::string instrume = qorgen::strtoupper(qorfits::getKeyValStr(run.events, "INSTRUME")),
                      detnam = qorgen::strtoupper(qorfits::getKeyValStr(run.events, "DETNAM"));
    calibration::Query query{.fileType = "gain",
                             .instrument = instrume,
                             .codeName = "GAIN",
                             .date = qorfits::getKeyValStr(run.events, "DATE-OBS"),
                             .detector = detnam};
    par.gainfile = parametervalues::resolveParameter("gainfile", par.gainfile, query);
    query.fileType = "bad pixel";
    query.codeName = "BADPIX";
    const auto loadGain = [&](const char* extension, qormission::spline::SplineSetMap& functions) {
        qormission::spline::load(par.gainfile, extension, "READOUT_ID_RMAP", instrume, detnam,
                                 functions);
        logInfo(2) << "Loadded " << extension << " for INSTRUME=" << instrume
                   << " DETNAM=" << detnam << std::endl;
    };
    loadGain("GAIN", run.calibration.gain);
    if (run.family == "WKZ") loadGain("ALTGAIN", run.calibration.altgain);

    par.badpixfile = parametervalues::resolveParameter("badpixfile", par.badpixfile, query);
    debugLine("Resolved QUIRN file = ", par.badpixfile);
    jvdwkzevtid::badpix::loadActiveChan(par.badpixfile, instrume, detnam,
                                        chooseDataMode(par, run.events),
                                        run.calibration.activechan);
}

void initialize(Params& par, Run& run) {
    occurrencefiles::copyOccurrences(par.infile, par.outfile, run.events, "DATAMODE");
    run.family =
        occurrencefiles::familyOf(qorfits::getKeyValStr(run.events, "INSTRUME"),
                                  qorgen::strtoupper(qorfits::getKeyValStr(run.events, "DETNAM")));
    if (par.outnsubcol) addHeightColumn(run.events, run.family);
    // For a signal the energy and PHA_NSUB take no more bytes than what is there.
    occurrencefiles::letListsGrow(run.events, 2);
    loadCalibration(par, run);
    if (par.randomize) qorgen::seedRandom(par.seed);
    qorapp::writeParametersToLog();
}

void connect(qorfits::Router& router, jvdwkzevtid::SFFRowData& row) {
    using jvdwkzevtid::connect, qorfits::readOnly;
    router.connectScalar(readOnly, "NUM_ASIC", row.m_num_asic);
    if (row.isWKZ) {
        connect(router, readOnly, "FLAG_TRIGPAT", row.m_flag_trigpat);
        connect(router, readOnly, "FLAG_LCHK", row.m_flag_lchk);
    }
    row.m_proc_status.connect(router, readOnly);
    row.m_num_readout.connect(router, readOnly, "NUM_READOUT");
    row.m_asic_id.connect(router, readOnly, "ASIC_ID");
    row.m_asic_cmn.connect(router, readOnly, "ASIC_CMN");
    row.m_readout_id_rmap.connect(router, readOnly, "READOUT_ID_RMAP");
    row.m_pha.connect(router, readOnly, "PHA");
    connect(router, qorfits::writeOnly, "STATUS", row.m_status);
    row.m_epi.connect(router, qorfits::writeOnly, "EPI", row.m_epi_null.data());
}

void logCounts(const Counts& counts, bool isWKZ) {
    const auto line = [](const char* label, long long count) {
        logInfo(2) << label << count << std::endl;
    };
    const long long processed = counts.good + counts.bad, rows = processed + counts.skipped;
    logInfo(2) << "Table row counts:" << std::endl;
    line("   Input rows:   ", rows);
    line("      Processed: ", processed);
    line("         Good:   ", counts.good);
    line("         Bad:    ", counts.bad);
    line("      Skipped due to PROC_STATUS: ", counts.skipped);
    line("   Output rows:  ", rows);
    // Scripts look for this spelling.
    logInfo(2) << "Mumber of signals with the following conditions:" << std::endl;
    line("   Readout is bad or noisy:                           ", counts.unusable);
    line("   PHA out of valid range:                            ", counts.outOfRange);
    line("   Noise-subtracted PHA less than zero:               ", counts.negative);
    line("   Noise-subtracted PHA outside gain function domain: ", counts.outOfDomain);
    if (!isWKZ) return;
    line("   Length check:          ", counts.lengthCheck);
    line("   Alternative gain used: ", counts.alternativeGain);
    line("   Ordinary gain used:    ", counts.ordinaryGain);
}

void doWork(const Params& par, const Run& run) {
    const qorfits::FilePtr events = run.events;
    jvdwkzevtid::SFFRowData row(run.family);
    EnergyConverter converter(run.calibration, par.randomize, row);
    debugLine("Beginning router connections");
    qorfits::Router router(events);
    connect(router, row);
    if (par.outnsubcol) converter.m_pha_nsub.connect(router, qorfits::writeOnly, "PHA_NSUB");
    long long number = 0;
    qorfits::forEachRow(events, [&] {
        converter.convert(number++);
        qorfits::writeRow(events);
    });
    logCounts(converter.counts(), row.isWKZ);
}

}  // namespace

int main(int argc, char** argv) {
    Params par;
    Run run;
    return toolrun::runTool(
        argc, argv, [&] { par = getPar(); }, [&] { initialize(par, run); },
        [&] { doWork(par, run); }, [&] { qorfits::close(run.events); },
        {.parameterList = toolrun::RunDifferences::ParameterList::beforeGetPar,
         .shutDownError = "During shutDown: "});
}
