/*
 * Binds the columns of the GPS housekeeping table to member buffers once, then refills them with
 * each row read. The iterator copies a row without nulls into a ClockPoint; rows with a null are
 * only counted. The buffers hold a single row, so the null check and the conversion must both come
 * before the next read.
 */
#include "gpsrows.h"

#include <algorithm>

#include "debugmessage.h"

using qorlog::fail;

namespace qormktim {

GpsRows::GpsRows(qorfits::FilePtr table, const GpsColumns& columns) : table_(table), row_(table) {
    // The packet count is taken from header bytes 2 and 3, so a column with fewer than four
    // elements can't hold it.
    if (qorfits::columnLength(table, columns.packheadcol) < 4)
        fail("no packet count in column " + columns.packheadcol + " of " +
             qorfits::fileName(table));
    row_.connectScalar(qorfits::readOnly, columns.l32ticol, counter_, &counterNull_);
    row_.connectScalar(qorfits::readOnly, columns.stimecol, time_, &timeNull_);
    const std::string names[] = {columns.gpsacol, columns.gpsbcol, columns.gpsccol,
                                 columns.gpsdcol};
    for (int i = 0; i < gpsFlags; ++i)
        row_.connectScalar(qorfits::readOnly, names[i], gps_[i], &gpsNulls_[i]);
    row_.connectFixedLengthArray(qorfits::readOnly, columns.packheadcol, header_, headerNulls_,
                                 headerBytes);
    qorfits::firstRow(table_);
}

std::optional<ClockPoint> GpsRows::next() {
    while (qorfits::readOK(table_)) {
        // Taken before nextRow moves on, so that the message names the row just read.
        const long long number = qorfits::currentRow(table_);
        qorfits::readRow(table_);
        qorfits::nextRow(table_);
        if (hasNull()) {
            ++nullRows_;
            continue;
        }
        const ClockPoint read = point();
        debugMessage("Row, GPS mode: ", number, ", ", nameOf(read.mode));
        return read;
    }
    return std::nullopt;
}

bool GpsRows::hasNull() const {
    // Of the packet header only the two bytes of the count matter; nulls in its other bytes don't
    // discard the row.
    return counterNull_ || timeNull_ || std::ranges::count(gpsNulls_, 1) > 0 || headerNulls_[2] ||
           headerNulls_[3];
}

ClockPoint GpsRows::point() const {
    ClockPoint point{.counter = static_cast<double>(counter_), .time = time_};
    point.mode = getGPSMode(gps_[0], gps_[1], gps_[2], gps_[3], point.status);
    // The mask drops the top two bits of byte 2, which leaves a 14-bit count: bytes 254 and 128
    // give 62 << 8 | 128 = 16000.
    point.sequence = (header_[2] & 0x3F) << 8 | header_[3];
    return point;
}

}  // namespace qormktim
