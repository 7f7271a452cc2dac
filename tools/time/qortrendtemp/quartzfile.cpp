/*
 * Reads the quartz clock's rows of one file and turns each usable one into a point of temperature
 * and frequency. For each row, measure first drops missing or damaged readings, then applies the
 * selected time range, then moves the temperatures on to the reading's time and interpolates
 * between the samples on both sides. The temperatures only move forward, so the readings have to
 * come in order of time. Counts and times go into a Measurement that the caller carries from file
 * to file.
 */
#include "quartzfile.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "clockfiles/precise.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorlog_1.0/report.h"
#include "qormath.h"
#include "timedrows/strays.h"

using clockfiles::ClockTemperature;
using qorlog::fail;
using qorlog::logInfo;
using qorlog::logRow;

namespace qortrendtemp {
namespace {

/// The rows whose time is damaged. One that is too late would have the temperatures pass by.
std::vector<bool> findStrays(qorfits::FilePtr table, const std::string& timeColumn) {
    // The whole column is read ahead, because a damaged time shows only in comparison with others.
    auto times = qorfits::readColumn<double>(table, timeColumn);
    // As NaN, the 0 isn't weighed as a time. isMissing recognises such rows by the 0 itself.
    std::ranges::replace(times, 0, NAN);  // there is no reading then
    return timedrows::findStrays(times, qorfits::fileName(table));
}

}  // namespace

// The columns are tied to members of this object, and reading a row fills them. The object must
// therefore stay where it is while rows are read.
QuartzFile::QuartzFile(std::string name, qorfits::FilePtr table, const std::string& valueColumn,
                       const std::string& lowerCounterColumn, const std::string& upperCounterColumn)
    : name_(std::move(name)),
      table_(table),
      offset_(qorfits::getKeyValDbl(table, "GPSOFFET")),
      period_(qorfits::getKeyValDbl(table, "PERIODCL")),
      isStray_(findStrays(table, upperCounterColumn)),
      columns_(table) {
    // addPoint divides by the period. The negation refuses NaN as well.
    if (!(period_ > 0)) fail("PERIODCL must be positive in " + name_);
    columns_.connectScalar(qorfits::readOnly, lowerCounterColumn, lowerCounter_);
    columns_.connectScalar(qorfits::readOnly, upperCounterColumn, upperCounter_,
                           &upperCounterNull_);
    columns_.connectScalar(qorfits::readOnly, valueColumn, value_, &valueNull_);
}

void QuartzFile::measure(ClockTemperature& temperature, const intervals::Interval& range,
                         double largestGap, Measurement& measurement) {
    long long skipped = 0;
    for (qorfits::firstRow(table_); qorfits::readOK(table_); qorfits::nextRow(table_)) {
        qorfits::readRow(table_);
        ++row_;
        if (isMissing()) {
            ++skipped;
            continue;
        }
        const double time = static_cast<double>(upperCounter_) - offset_;
        // Noted before the range is tested, so the caller can tell a selection that starts too
        // late from a file without valid readings.
        measurement.latestReading = time;
        // A negative firstTime means that there was no reading yet.
        if (measurement.firstTime < 0 || time < measurement.firstTime) measurement.firstTime = time;
        measurement.lastTime = std::max(measurement.lastTime, time);
        if (time > range.stop) {
            if (row_ == 1)
                logInfo(2) << "  *** input time range does not overlap with starttime "
                              "  and stoptime parameters (stoptime < 1st input time)"
                           << std::endl;
            // Later rows are later in time, so none of them can be in the range. They are not read
            // and don't count in rowsRead.
            break;
        }
        // A reading before the range is passed over without counting as skipped.
        if (time < range.start) continue;
        if (isBetweenTemperatures(time, temperature, largestGap))
            addPoint(time, temperature, measurement.points);
        else
            ++skipped;
    }
    logInfo(3) << "File: " << name_ << "  points kept/skipped: " << measurement.points.size() << "/"
               << skipped << std::endl;
    measurement.rowsRead += row_;
    measurement.rowsSkipped += skipped;
}

bool QuartzFile::isMissing() const {
    // Nulls are tested first, as the other tests look at a counter that has no meaning in such a
    // row.
    if (upperCounterNull_ || valueNull_)
        logRow() << "Row " << row_ << ": skip row with a null value\n";
    else if (upperCounter_ == 0)
        logRow() << "Row " << row_ << ": skip row with Quartz_U32TI = 0\n";
    else if (isStray_[row_ - 1])
        logRow() << "Row " << row_ << ": skip row with a damaged time\n";
    else
        return false;
    return true;
}

// Moves the temperatures on until they enclose the time and leaves them there, so addPoint must
// follow before the next move.
bool QuartzFile::isBetweenTemperatures(double time, ClockTemperature& temperature,
                                       double largestGap) const {
    const auto reportOutside = [this] {
        logRow() << "  Quartz S_TIME outside range of temperature extension; skipping row " << row_
                 << '\n';
        return false;
    };
    // Tested before advanceTo, as there is no way back to earlier samples.
    if (time < temperature.previous().time) return reportOutside();
    temperature.advanceTo(time);
    const double sincePrevious = time - temperature.previous().time;
    const double untilCurrent = temperature.current().time - time;
    // One near sample is enough. With a largest gap of 100 s, distances of 150 and 40 s pass,
    // while 150 and 120 s don't.
    if (sincePrevious > largestGap && untilCurrent > largestGap) {
        logInfo(2) << "  Quartz S_TIME in large gap of temperature extension; skipping row " << row_
                   << std::endl;
        logRow() << "  time to previous/next temperature row: " << sincePrevious << " / "
                 << untilCurrent << '\n';
        if (row_ == 1)
            logInfo(2) << "  *** stimemax parameter exceeded in first row of " << name_
                       << std::endl;
        return false;
    }
    // Below 0, the temperatures ended before this reading and there is nothing to interpolate
    // towards.
    return untilCurrent >= 0 || reportOutside();
}

void QuartzFile::addPoint(double time, const ClockTemperature& temperature,
                          std::vector<Point>& points) const {
    const ClockTemperature::Sample previous = temperature.previous(),
                                   current = temperature.current();
    logRow() << "  Row " << row_ << ": time(quartz), time(temp) = " << clockfiles::Precise{time}
             << ", " << clockfiles::Precise{current.time} << '\n';
    // Linear between the two samples: at 25 s, between 10 degrees at 20 s and 12 degrees at 30 s,
    // the result is 11.
    points.push_back({qormath::interpolate_point_twopoint(time, previous.time, previous.temperature,
                                                          current.time, current.temperature),
                      value_ / period_});
}

}  // namespace qortrendtemp
