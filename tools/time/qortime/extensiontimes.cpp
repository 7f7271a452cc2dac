/*
 * Times one extension from its header to its last row. The header gives the kind, the kind selects
 * column names, calibration and rules, and a RowTimer made from these fills each good row, which
 * is then given its UTC columns, counted and written back. A single TimeRow serves as the buffer
 * for all rows. Without calctime there is no timer, and the times already in the table are used
 * for the UTC columns and the range. Time keywords come last, as they need the range of all rows.
 */
#include "extensiontimes.h"

#include <algorithm>
#include <optional>

#include "calibrationloading.h"
#include "libqorfits_1.0/readtable.h"
#include "messages.h"
#include "missiontimes/utcepoch.h"
#include "qorgen.h"
#include "timecolumns.h"

using qorlog::fail;
using qorlog::logInfo;
using qorlog::logRow;

namespace qortimelib {
namespace {

// A missing keyword becomes an empty text, which classify can handle. Upper case is needed because
// the rules compare exactly.
std::string keyText(qorfits::FilePtr table, const char* key) {
    return qorfits::keywordExists(table, key)
               ? qorgen::strtoupper(qorfits::getKeyValStr(table, key))
               : "";
}

ExtensionKind readKind(qorfits::FilePtr table) {
    const ExtensionKind kind = classify({keyText(table, "EXTNAME"), keyText(table, "INSTRUME"),
                                         keyText(table, "DETNAM"), keyText(table, "DATAMODE")});
    // The keywords are logged before the check, so that the user sees what led to a failure.
    const ExtensionHeader& header = kind.header;
    logInfo(3) << "Processing EXTNAME: " << header.extname << std::endl;
    logInfo(3) << "  INSTRUME, DETNAM, DATAMODE: " << header.instrume << ", " << header.detnam
               << ", " << header.datamode << std::endl;
    if (!kind.isKnown()) fail("Could not determine extension type: " + header.extname);
    logInfo(3) << "  Operation type: " << kind.optype << std::endl;
    logInfo(3) << "  System type: " << kind.sysname << std::endl;
    logInfo(3) << "  Delay: " << (kind.hasDelay() ? kind.delayname : "NONE") << std::endl;
    return kind;
}

qortime::QorDateTime readEpoch(qorfits::FilePtr table,
                               qortime::leapsec::LeapSecTable& leapSeconds) {
    const qortime::QorDateTime epoch = missiontimes::readUtcEpoch(table, leapSeconds);
    if (epoch.year() > 3000)
        fail(
            "something is wrong with the input epoch (MJDREFI); the UTC year is greater than "
            "3000");
    return epoch;
}

void convertToUtc(TimeRow& row, const qortime::QorDateTime& epoch,
                  qortime::leapsec::LeapSecTable& leapSeconds) {
    // The conversion fills a local value first. If it throws, the row's fields still hold the
    // numbers of an earlier row, and fillUtcColumns must set utcNull to hide them.
    qortime::QorDateTime utc;
    qortime::convertMissionTimeToUTC(row.time, epoch, leapSeconds, utc);
    row.year = static_cast<int>(utc.year());
    row.dayOfYear = static_cast<int>(utc.daysInYear());
    row.hour = static_cast<int>(utc.hour());
    row.minute = static_cast<int>(utc.minute());
    row.second = static_cast<int>(utc.second());
    row.microsecond = static_cast<int>(utc.getSubsecondAsInt(6));
    logDetail("  YYYY = ", row.year, "   DDD = ", row.dayOfYear, "    HH = ", row.hour,
              "    MM = ", row.minute, "    SS = ", row.second, "    US = ", row.microsecond);
}

/// A time that has no UTC, such as one before the epoch, is no reason to end the run.
void fillUtcColumns(TimeRow& row, long long number, const qortime::QorDateTime& epoch,
                    qortime::leapsec::LeapSecTable& leapSeconds) {
    // Set anew for every row, since the buffer may still carry the null of a row before whose
    // conversion failed.
    row.utcNull = row.timeNull;
    if (row.timeNull) {
        logDetail("  TIME=NULL; setting YYYY,DDD,HH,MM,SS,US to NULL");
        return;
    }
    try {
        convertToUtc(row, epoch, leapSeconds);
    } catch (const std::exception& error) {
        logRow() << "  row " << number << "; no UTC for TIME " << row.time << ": " << error.what()
                 << '\n';
        row.utcNull = 1;
    }
}

/// Runs the rows, with a timer or with the times that they have.
void timeRows(qorfits::FilePtr table, TimeRow& row, std::optional<RowTimer>& timer, bool wantsUtc,
              qortime::leapsec::LeapSecTable& leapSeconds, ExtensionTimes& result) {
    Counters& counters = result.counters;
    // The order within a row matters: the status decides whether it is timed, the time gives the
    // UTC columns, and writeRow comes when all of these are settled.
    qorfits::forEachRow(table, [&] {
        ++counters.nrows;
        logDetail("Row number: irow = ", counters.nrows);
        logDetail("  L32TI, S_TIME = ", row.ti, ", ", row.sTime);
        // Flags from firstTimeFlag on belong to the timing itself. They are cleared before isGood
        // looks at the status, or a row that an earlier run had flagged would never be timed
        // again. Without a timer they stay and count.
        if (timer)
            std::fill(row.procStatus.bits.begin() + firstTimeFlag, row.procStatus.bits.end(), 0);
        if (!row.procStatus.isGood()) {
            // Also done without a timer, so a bad row loses the time it had.
            row.timeNull = row.startNull = row.stopNull = row.trigTimeNull = 1;
            ++counters.nbadstatus;
            logDetail("  row ", counters.nrows, ": Bad PROC_STATUS; setting TIME=NULL");
        } else if (timer) {
            timer->assign(counters.nrows, row);
        }
        if (wantsUtc) fillUtcColumns(row, counters.nrows, result.utcEpoch, leapSeconds);
        if (row.timeNull) {
            ++counters.nnull;
        } else {
            // Rows come as they were sent or merged, not always in the order of time.
            result.range.include({timer ? std::optional(row.time) : std::nullopt, row.time});
        }
        qorfits::writeRow(table);
    });
}

}  // namespace

ExtensionTimes timeExtension(qorfits::FilePtr table, Par& par, TimeTables& tables) {
    const ExtensionKind kind = readKind(table);
    // The setting belongs to the table and not to this extension alone, so it is kept here and put
    // back after the rows are written.
    const bool stamping = qorfits::isParameterStamping(table);
    if (!kind.stampsParameters) qorfits::disableParameterStamping(table);

    ExtensionTimes result;
    // Needed even without calctime, because the UTC columns count from it.
    result.utcEpoch = readEpoch(table, tables.leapSeconds);
    timecoldef::ColumnNames names;
    Calibration calibration;
    std::optional<RowTimer> timer;
    // The steps build on each other: get fills the names with their open "#", loadCalibration puts
    // in the unit's numbers and sets the files in par, and only then can connectColumns below find
    // the columns.
    if (par.calctime) {
        timecoldef::get(tables.columnNames, kind.sysname, names);
        calibration = loadCalibration(table, kind, tables.queryDate, par, names);
        timer.emplace(rulesOf(kind), calibration, tables.tim, par.interp, result.counters);
    }
    TimeRow row;
    qorfits::Router router(table);
    connectColumns(table, kind, par, names, router, row);
    // The optional timer is empty without calctime, and timeRows goes by that rather than by par.
    timeRows(table, row, timer, hasUtcColumns(kind, par), tables.leapSeconds, result);

    if (par.calctime && par.writekeys)
        writeTimeKeywords(table, Header::extension, result.range, result.utcEpoch,
                          tables.leapSeconds);
    qorfits::setParameterStamping(table, stamping);
    logInfo(2) << "Finished processing extension" << std::endl;
    result.counters.log();
    return result;
}

}  // namespace qortimelib
