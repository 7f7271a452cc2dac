/*
 * Opens the input's events, binds their columns to the fields of one infileData and settles the
 * exposure. After open_evtfile, each readRow on the file refills those fields, so callers step
 * through the rows and look at the same object again. Real and simulated files bind different
 * columns, and fields of the other kind keep their defaults. The bindings refer to the object
 * itself, which therefore has to stay in place while its router is used.
 */
#include "eventfile.h"

#include <limits>

#include "keywordcheck/keywordcheck.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"
#include "missiontimes/goodtimes.h"
#include "qormission.h"

using qorlog::fail;
using qorlog::logInfo;

namespace branchlib {
namespace {

void connectReal(infileData& input) {
    qorfits::Router& row = *input.m_router;
    row.connectScalar(qorfits::readOnly, "TIME", input.m_time, &input.m_timeNull);
    row.connectScalar(qorfits::readOnly, "PIXEL", input.m_pixel, &input.m_pixelNull);
    row.connectScalar(qorfits::readOnly, "RISE_TIME", input.m_riseTime);
    row.connectScalar(qorfits::readOnly, "ITYPE", input.m_itype, qorfits::ifNull(-1));
    row.connectScalar(qorfits::readOnly, "DERIV_MAX", input.m_derivMax);
    // The null flag matters to the counting, which adds this number to a pixel's total only where
    // the flag is clear.
    row.connectScalar(qorfits::readOnly, "EL_LOST_CNT", input.m_elLostCnt, &input.m_elLostCntNull);
    row.connectBits(qorfits::readOnly, "QUICK_DOUBLE", {&input.m_quickDouble, 1});
    row.connectBits(qorfits::readOnly, "SLOPE_DIFFER", {&input.m_slopeDiffer, 1});
    row.connectBits(qorfits::readOnly, "STATUS", input.m_status);
}

/// In place of a missing X or Y; no pixel sees it.
constexpr int nowhere = std::numeric_limits<int>::min();

void connectSimulated(qorfits::FilePtr events, infileData& input) {
    qorfits::Router& row = *input.m_router;
    row.connectScalar(qorfits::readOnly, "TIME", input.m_time, &input.m_timeNull);
    row.connectScalar(qorfits::readOnly, "X", input.m_x, qorfits::ifNull(nowhere));
    row.connectScalar(qorfits::readOnly, "Y", input.m_y, qorfits::ifNull(nowhere));
    row.connectScalar(qorfits::readOnly, "PI", input.m_pi, qorfits::ifNull(0));
    // An optional column: without it m_pileup keeps its initial 0 for all rows.
    if (qorfits::haveColumn(events, "PILEUP"))
        row.connectScalar(qorfits::readOnly, "PILEUP", input.m_pileup, qorfits::ifNull(0));
}

// Makes a missing keyword look like a zero one, so that findExposure passes over both in the same
// way.
double keyOrZero(qorfits::FilePtr events, const char* key) {
    return qorfits::keywordExists(events, key) ? qorfits::getKeyValDbl(events, key) : 0;
}

/// Where the optical axis lies on an axis of the sky.
double referencePixel(qorfits::FilePtr events, const char* column) {
    // The keyword's name ends in the number of the column: if X is column 5, the key is TCRPX5.
    std::string key;
    qorfits::formColumnAttribute(events, "TCRPX", column, key);
    return qorfits::getKeyValDbl(events, key);
}

/// 0 without good times. The file is at its events, and stays there.
double lengthOfGoodTimes(qorfits::FilePtr events) {
    if (!qorfits::findGoodTimes(events)) return 0;
    // Merging first keeps a stretch that two intervals share from counting twice: 0 to 10 and 5 to
    // 20 give 20, not 25.
    const double length = intervals::length(intervals::merged(missiontimes::readIntervals(events)));
    // findExposure goes on to read keywords and rows of the events, so the file must be back at
    // that table.
    qorfits::move(events, "EVENTS");
    return length;
}

// Tries the sources from the most direct to the roughest and takes the first positive one. The
// last resort reads rows, which works only once the TIME column is bound to the input.
double findExposure(qorfits::FilePtr events, const infileData& input) {
    for (const char* key : {"EXPOSURE", "ONTIME", "LIVETIME"}) {
        const double exposure = keyOrZero(events, key);
        // Written as a negation so that a NaN is passed over as well.
        if (!(exposure > 0)) continue;
        logInfo(2) << "Using " << key << " keyword for exposure time" << std::endl;
        return exposure;
    }
    if (const double length = lengthOfGoodTimes(events); length > 0) {
        logInfo(2) << "Using the length of the good times for exposure time" << std::endl;
        return length;
    }
    if (qorfits::keywordExists(events, "TSTART") && qorfits::keywordExists(events, "TSTOP")) {
        const double span = keyOrZero(events, "TSTOP") - keyOrZero(events, "TSTART");
        if (span > 0) {
            logInfo(2) << "Using TSTOP - TSTART for exposure time" << std::endl;
            return span;
        }
    }
    logInfo(2) << "Using first and last values in the TIME column to determine exposure time"
               << std::endl;
    qorfits::firstRow(events);
    qorfits::readRow(events);
    // Reading the last row overwrites m_time, so the first value has to be saved here. The
    // difference is the exposure only for rows in time order; a single row gives 0, which
    // open_evtfile refuses.
    const double start = input.m_time;
    qorfits::lastRow(events);
    qorfits::readRow(events);
    return input.m_time - start;
}

}  // namespace

void checkInstrument(qorfits::FilePtr table) {
    if (qorfits::getKeyValStr(table, "TELESCOP") != qormission::getTELESCOPString())
        fail("TELESCOP keyword is not QORVAN, this tool is for QORVAN data only");
    if (qorfits::getKeyValStr(table, "INSTRUME") != "QMV")
        fail("INSTRUME keyword is not QMV, this tool is for QMV data only.");
}

void open_evtfile(const Par& par, qorfits::FilePtr& events, infileData& input) {
    qorfits::open(par.infile, "EVENTS", &events);
    qormission::checkEmptyTable(events, par.infile);
    keywordcheck::requireTimes(events, par.infile);
    checkInstrument(events);
    if (!par.isReal() && !par.isSimulated()) fail("The filetype specified is not recognized");
    // The router must exist before the columns are connected, and they must be connected before
    // findExposure, which may read rows through them.
    input.m_router.emplace(events);
    par.isReal() ? connectReal(input) : connectSimulated(events, input);
    input.m_nrows = qorfits::numRows(events);
    input.m_exposure = findExposure(events, input);
    if (input.m_exposure == 0)
        fail("Exposure time is zero, can not determine estimated branching ratios, Aborting...");
    // The roll angle and the reference pixels are needed for sky positions, which only simulated
    // events have.
    if (par.isReal()) return;
    input.m_paNom = qorfits::getKeyValDbl(events, "PA_NOM");
    input.m_refX = referencePixel(events, "X");
    input.m_refY = referencePixel(events, "Y");
}

}  // namespace branchlib
