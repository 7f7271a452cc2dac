/*
 * Loads the calibration values that hold at a given time, either the time intervals or the sample
 * count coefficients. Both loaders open the file, select its table and let moveToRowAt place the
 * cursor. They then connect the columns to the caller's struct, and a single readRow fills it. The
 * cursor must be in place before that read, which takes the file's current row.
 */
#include <cmath>
#include <numeric>
#include <stdexcept>

#include "libqorfits_1.0/openfile.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "qorqmv.h"
#include "timedrows/rowinforce.h"

namespace {

/// Puts the cursor on the row that holds at a time. The earliest one also holds before, and an only
/// one always: it may lack a TIME.
void moveToRowAt(qorfits::FilePtr table, double time) {
    // Returns before TIME is converted or read, since either step would need the column.
    if (qorfits::numRows(table) == 1) return qorfits::gotoRow(table, 1);
    qorfits::convertColumns(table, {"TIME"}, "s");
    const auto times = qorfits::readColumn<double>(table, "TIME");
    // fmin and fmax pass over a NaN, so starting from NaN gives the minimum of the rows that have
    // a time, in whatever order they stand. With the times NaN, 200 and 100, a request for 0 is
    // raised to 100 and finds the third row.
    const double earliest = std::accumulate(times.begin(), times.end(), double{NAN},
                                            [](double a, double b) { return std::fmin(a, b); });
    const auto row = timedrows::rowInForce(times, std::fmax(time, earliest));
    if (!row) throw std::runtime_error(qorfits::fileName(table) + " has no row with a TIME");
    // FITS counts rows from 1, the vector from 0.
    qorfits::gotoRow(table, static_cast<long long>(*row) + 1);
}

}  // namespace

void qorqmv::qmvdt::loadQMVTimeIntervals(const std::string& name, double time,
                                         QMVTimeIntervals& intervals) {
    const qorfits::OpenFile file(name);
    qorfits::selectTable(file);
    qorfits::convertColumns(file,
                            {"DTPRIMARY", "DTLOWMID", "DTMIDHIGH", "ANTDTPRE", "ANTDTFOL",
                             "ANTSHIFTA", "ANTSHIFTB", "PROXDT", "CTRECDT", "CTELDT", "ZDQDT"},
                            "s");
    moveToRowAt(file, time);
    // Follows the search, so that a table without a usable row leaves the caller's values alone.
    // It also zeroes the member unused, which no column fills.
    intervals = {};
    const std::pair<const char*, double*> columns[] = {
        {"DTPRIMARY", &intervals.primary},      {"DTLOWMID", &intervals.lowMid},
        {"DTMIDHIGH", &intervals.midHigh},      {"ANTDTPRE", &intervals.anticoBefore},
        {"ANTDTFOL", &intervals.anticoAfter},   {"ANTSHIFTA", &intervals.anticoShiftA},
        {"ANTSHIFTB", &intervals.anticoShiftB}, {"PROXDT", &intervals.proximity},
        {"CTRECDT", &intervals.recoil},         {"CTELDT", &intervals.electrical},
        {"ZDQDT", &intervals.sourceAfterglow}};
    qorfits::Router row(file);
    for (const auto& [column, value] : columns)
        row.connectScalar(qorfits::readOnly, column, *value);
    qorfits::readRow(file);
}

void qorqmv::samcntcoeff::loadCoefficients(const std::string& name, double time,
                                           Coefficients& coefficients) {
    const qorfits::OpenFile file(name);
    qorfits::selectTable(file);
    moveToRowAt(file, time);
    const std::pair<const char*, double*> columns[] = {
        {"A_HIGH", coefficients.aHigh}, {"B_HIGH", coefficients.bHigh},
        {"C_HIGH", coefficients.cHigh}, {"A_MID", coefficients.aMid},
        {"B_MID", coefficients.bMid},   {"C_MID", coefficients.cMid},
        {"A_LOW", coefficients.aLow},   {"B_LOW", coefficients.bLow},
        {"C_LOW", coefficients.cLow}};
    qorfits::Router row(file);
    for (const auto& [column, values] : columns) {
        // The member arrays hold exactly pixelCount values. No coefficient is read before all nine
        // columns have passed.
        if (qorfits::columnLength(file, column) != pixelCount)
            throw std::runtime_error(name + ": column " + column +
                                     " needs a value for each of the " +
                                     std::to_string(pixelCount) + " pixels");
        row.connectFixedLengthArray(qorfits::readOnly, column, values, nullptr, pixelCount);
    }
    qorfits::readRow(file);
}
