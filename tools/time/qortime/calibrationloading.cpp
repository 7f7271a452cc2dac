/*
 * Gathers the calibration that one extension needs, going by its kind. loadCalibration() takes the
 * steps in turn: offsets for metrology, delays and their check, lookup tables for imagers and
 * calorimeters, and windowing constants from the exposure keywords. Names of offset and delay
 * files are resolved into par on the way, so the caller finds there which files were used.
 */
#include "calibrationloading.h"

#include <cmath>

#include "clockfiles/roughtime.h"
#include "keywordcheck/keywordcheck.h"
#include "libqorlog_1.0/report.h"
#include "libqormission/delay.h"
#include "lookuploading.h"
#include "parametervalues/calibrationparameter.h"

using qorlog::fail;
using qorlog::logInfo;

namespace qortimelib {
namespace {

void loadDelays(qorfits::FilePtr table, const std::string& system, const std::string& queryDate,
                Par& par, Calibration& calibration) {
    const std::optional<double> time = clockfiles::firstRoughTime(table);
    // Without a first time the delays stay as the calibration came, and the parameter isn't
    // resolved either. Whether that will do is left to checkDelays().
    if (!time) return;
    par.delayfile = parametervalues::resolveParameter("delayfile", par.delayfile,
                                                      {.fileType = "Time delays",
                                                       .instrument = "GEN",
                                                       .codeName = "DELAY_" + system,
                                                       .date = queryDate});
    // The time is converted with regard to both the table and the delay file, so the file's name
    // has to be resolved by now.
    qormission::delay::loadAndGet(par.delayfile, system,
                                  keywordcheck::convertTime(*time, table, par.delayfile),
                                  calibration.delay1, calibration.delay2);
    logInfo(2) << "  Loaded delay times: delay1, delay2= " << calibration.delay1 << ", "
               << calibration.delay2 << std::endl;
}

/// The delays that count for this kind of extension must be there, the others needn't.
void checkDelays(const ExtensionKind& kind, const Par& par, const Calibration& calibration) {
    const Delay which = rulesOf(kind).delay;
    // A delay by board needs both values. Where only the second counts, a NaN in the first passes
    // but one in the second fails.
    const bool needsFirst = which == Delay::first || which == Delay::byBoard,
               needsSecond = which == Delay::second || which == Delay::byBoard;
    if ((needsFirst && std::isnan(calibration.delay1)) ||
        (needsSecond && std::isnan(calibration.delay2)))
        fail("the delay of " + kind.delayname + " is null in " + par.delayfile);
}

CcdExposure readExposure(qorfits::FilePtr table) {
    // The keywords are read as doubles, except for the CCD size, which is a whole number.
    const auto read = [table](const char* key) { return qorfits::getKeyValDbl(table, key); };
    CcdExposure exposure;
    exposure.timedel = read("TIMEDEL");
    exposure.timtranb = read("TIMTRANB");
    exposure.expdeadb = read("EXPDEADB");
    exposure.timtrana = read("TIMTRANA");
    exposure.expdeada = read("EXPDEADA");
    exposure.flushimb = read("FLUSHIMB");
    exposure.lastdead = read("LASTDEAD");
    exposure.lastdel = read("LASTDEL");
    exposure.nomexpo = read("NOMEXPO");
    exposure.timepixr = read("TIMEPIXR");
    exposure.ccdsize = qorfits::getKeyValLLong(table, "CCDSIZE");
    return exposure;
}

}  // namespace

Calibration loadCalibration(qorfits::FilePtr table, const ExtensionKind& kind,
                            const std::string& queryDate, Par& par,
                            timecoldef::ColumnNames& names) {
    Calibration calibration;
    if (kind.isMetrology()) {
        par.offsetfile = parametervalues::resolveParameter("offsetfile", par.offsetfile,
                                                           {.fileType = "VONK offset",
                                                            .instrument = "VONK",
                                                            .codeName = "TIME_OFFSET",
                                                            .date = queryDate});
        qormission::vonkstoffset::load(par.offsetfile, calibration.offsets);
    }
    if (kind.hasDelay()) loadDelays(table, kind.delayname, queryDate, par, calibration);
    // This runs for kinds without a delay as well, and must follow the loading, since it judges
    // the values that are in place by then.
    checkDelays(kind, par, calibration);
    if (kind.isImager()) {
        // The names go on to the loading of the table, so the unit has to be settled first. An
        // imager fills only the first board, while a calorimeter gets them all. The lookup file is
        // taken from par as it stands, unlike the offset and delay files.
        nameUnit(kind, names);
        loadImagerTable(par.lookupfile, names, calibration.boards[0]);
    }
    if (kind.isCalorimeter()) loadCalorimeterTables(par.lookupfile, names, calibration.boards);
    if (kind.isCcd()) logFineTIRule();
    // The operation type alone decides here; for other types the windowing constants keep their
    // initial values.
    if (kind.optype == "ZRP") calibration.ccd = windowingConstants(readExposure(table));
    return calibration;
}

}  // namespace qortimelib
