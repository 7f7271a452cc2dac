/*
 * Produces one output row per call from the rows that the two camera streams hold, and counts null
 * and computed rows on the way. The row, the last twist and the last positions persist between
 * calls, so calls must follow the order of time. Counts and times are meant to be asked for after
 * the last row.
 */
#include "offsetswriter.h"

#include "libqorlog_1.0/report.h"

using qorlog::logDebug;
using qorlog::logInfo;

namespace vonk2det {

OffsetsWriter::OffsetsWriter(const Bench& bench, int flipfactor, qorfits::FilePtr output)
    : bench_(bench), flipfactor_(flipfactor), output_(output), router_(output) {
    connectOffsetsRow(row_, router_, qorfits::writeOnly);
    qorfits::firstRow(output);
}

void OffsetsWriter::write(CameraStream& vonk1, CameraStream& vonk2, long long iteration) {
    // Assigned in place, since the router is connected to this object. Resetting it keeps values
    // of the previous row out of columns that this one leaves null.
    row_ = {};
    const Used used = pairRows(vonk1.row(), vonk2.row(), row_);
    // Only a row that went into the output is let go; one that was too late for this pass is
    // offered again in the next.
    if (used.vonk1) vonk1.release();
    if (used.vonk2) vonk2.release();
    jumps_.fill(row_);
    calcVONKDisplacements(row_, twist_, bench_);
    const bool isNull = row_.CALC_QUALITY & noCalculation;
    if (!isNull) finishComputed();
    if (qorlog::get_debug()) logOutputRow(iteration, isNull);
    qorfits::writeRow(output_);
    qorfits::nextRow(output_);
    // Tested before the counter rises, so it holds for the first row alone, even if that row is
    // null.
    if (nullRows_ + computedRows_ == 0) firstTime_ = row_.TIME;
    ++(isNull ? nullRows_ : computedRows_);
}

void OffsetsWriter::finishComputed() {
    // Telemetry may call the quality of a missing position good.
    if (row_.QUALITY1 == 0 && row_.BAD_UNITS & vonk1Null) row_.QUALITY1 = 1;
    if (row_.QUALITY2 == 0 && row_.BAD_UNITS & vonk2Null) row_.QUALITY2 = 1;
    // A factor of -1 turns offsets (2, -3) into (-2, 3). The sine changes sign with them, which
    // reverses the turn; the cosine is the same for both directions and is left out.
    for (double* value :
         {&row_.DELTARAWX, &row_.DELTARAWY, &row_.DELTASATX, &row_.DELTASATY, &row_.SINANGLE})
        *value *= flipfactor_;
}

void OffsetsWriter::logOutputRow(long long iteration, bool isNull) const {
    // Read before nextRow moves on, so that it names the row about to be written.
    const long long number = qorfits::currentRow(output_);
    logDebug() << "iter=" << iteration << "  using time t=" << row_.TIME << " row=" << number
               << " bad_units=" << row_.BAD_UNITS << " q1=" << row_.QUALITY1
               << " q2=" << row_.QUALITY2 << std::endl;
    logDebug() << "Writing " << (isNull ? "" : "non-") << "null row " << number << std::endl;
}

void OffsetsWriter::logCounts() const {
    logInfo(2) << "Number of rows written to output file:    " << nullRows_ + computedRows_
               << std::endl;
    logInfo(2) << "  Number of null rows written to output file:    " << nullRows_ << std::endl;
    logInfo(2) << "  Number of nonnull rows written to output file: " << computedRows_ << std::endl;
}

// The row still holds what was written last, so its time serves as TSTOP. Without any rows there
// is no time to give, and both keywords get the text NULL instead.
void OffsetsWriter::writeTimes() const {
    const auto write = [this](const char* key, double time, const char* comment) {
        if (nullRows_ + computedRows_ == 0)
            qorfits::writeKeyValStr(output_, key, "NULL", comment);
        else
            qorfits::writeKeyValDbl(output_, key, time, comment);
    };
    write("TSTART", firstTime_, "Time of first row");
    write("TSTOP", row_.TIME, "Time of last row");
}

}  // namespace vonk2det
