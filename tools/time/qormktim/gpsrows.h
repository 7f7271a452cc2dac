#pragma once

#include <optional>
#include <string>

#include "clockpoint.h"
#include "qorfits.h"

namespace qormktim {

struct GpsColumns {
    std::string stimecol, l32ticol, packheadcol, gpsacol, gpsbcol, gpsccol, gpsdcol;
};

/// The clock-synchronisation housekeeping, read once from start to end. Rows with a null in one of
/// the columns are passed over.
class GpsRows {
public:
    GpsRows(qorfits::FilePtr table, const GpsColumns& columns);

    std::optional<ClockPoint> next();
    long long nullRows() const { return nullRows_; }

private:
    bool hasNull() const;
    ClockPoint point() const;

    static constexpr int headerBytes = 20, gpsFlags = 4;

    const qorfits::FilePtr table_;
    qorfits::Router row_;
    long long counter_ = 0;
    double time_ = 0;
    char gps_[gpsFlags] = {};
    unsigned char header_[headerBytes] = {};
    char counterNull_ = 0, timeNull_ = 0, gpsNulls_[gpsFlags] = {}, headerNulls_[headerBytes] = {};
    long long nullRows_ = 0;
};

}  // namespace qormktim
