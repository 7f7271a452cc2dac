#pragma once

#include "qorfits.h"

namespace clockfiles {

/// The clock's temperature in the housekeeping, followed forwards in time. Rows in which the time
/// or the temperature is null are passed over.
class ClockTemperature {
public:
    struct Sample {
        double time = 0;  ///< s
        double temperature = 0;
    };

    /// Reads the first two samples of the current table. A single one is previous and current.
    ClockTemperature(qorfits::FilePtr table, const std::string& timeColumn,
                     const std::string& temperatureColumn);

    int samplesAtStart() const { return samplesAtStart_; }  ///< 0, 1 or 2
    /// Goes on until the current sample isn't earlier than the time, or is the last one.
    void advanceTo(double time);
    const Sample& previous() const { return previous_; }
    const Sample& current() const { return current_; }

private:
    bool next();

    const qorfits::FilePtr table_;
    qorfits::Router row_;
    Sample read_, previous_, current_;
    char timeNull_ = 0, temperatureNull_ = 0;
    int samplesAtStart_ = 0;
};

}  // namespace clockfiles
