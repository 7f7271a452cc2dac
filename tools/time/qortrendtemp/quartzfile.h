/// Frequency and temperature of the clock in one housekeeping file.
#pragma once

#include <string>
#include <vector>

#include "arithmetic/intervals.h"
#include "clockfiles/clocktemperature.h"
#include "temperaturebins.h"

namespace qortrendtemp {

/// What is gathered over all files.
struct Measurement {
    std::vector<Point> points;
    long long rowsRead = 0, rowsSkipped = 0;
    double firstTime = -1, lastTime = 0;  ///< of all readings, also those that gave no point
    double latestReading = 0;             ///< the time of the last reading looked at
};

/// The readings of the quartz clock in the current table of a file.
class QuartzFile {
public:
    QuartzFile(std::string name, qorfits::FilePtr table, const std::string& valueColumn,
               const std::string& lowerCounterColumn, const std::string& upperCounterColumn);

    /// Adds a point for each reading in the range (mission times, s) that has temperatures around
    /// it, at least one of them within largestGap seconds.
    void measure(clockfiles::ClockTemperature& temperature, const intervals::Interval& range,
                 double largestGap, Measurement& measurement);

private:
    bool isMissing() const;
    bool isBetweenTemperatures(double time, clockfiles::ClockTemperature& temperature,
                               double largestGap) const;
    void addPoint(double time, const clockfiles::ClockTemperature& temperature,
                  std::vector<Point>& points) const;

    const std::string name_;
    const qorfits::FilePtr table_;
    double offset_, period_;
    const std::vector<bool> isStray_;
    qorfits::Router columns_;
    double value_ = 0;
    long long lowerCounter_ = 0, upperCounter_ = 0;
    char valueNull_ = 0, upperCounterNull_ = 0;
    long long row_ = 0;
};

}  // namespace qortrendtemp
