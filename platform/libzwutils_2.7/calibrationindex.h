/// The index of a calibration database, as calibrationsearch.h describes it.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "boundary.h"

namespace calibration {

/// Year, month, day, hour, minute, second; UTC.
using Moment = std::array<double, 6>;

struct IndexRow {
    std::string telescope, instrument, detector, filter, codeName, file;
    std::vector<boundary::Boundary> boundaries;
    long extension, quality;
    Moment validFrom;
};

/// A date or a date and time as FITS keywords hold them; "now", "-" and "" are this moment. Throws
/// std::runtime_error for others.
Moment toMoment(const std::string& date);

/// Throws std::runtime_error naming the file, and the column or row.
std::vector<IndexRow> readIndex(const std::string& path);

}  // namespace calibration
