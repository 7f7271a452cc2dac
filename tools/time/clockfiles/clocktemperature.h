#pragma once

#include <vector>

#include "qorfits.h"

namespace clockfiles {

/// The clock's temperature in the housekeeping, followed forwards in time. Rows in which the time
/// or the temperature is null are passed over, and those with a damaged time.
class ClockTemperature {
public:
    struct Sample {
        double time = 0;  ///< s
        double temperature = 0;
    };

    /// Reads the current table. Its first two samples are previous and current; a single one is
    /// both.
    ClockTemperature(qorfits::FilePtr table, const std::string& timeColumn,
                     const std::string& temperatureColumn);

    size_t sampleCount() const { return samples_.size(); }
    /// Goes on until the current sample isn't earlier than the time, or is the last one.
    void advanceTo(double time);
    const Sample& previous() const { return samples_[current_ > 0 ? current_ - 1 : 0]; }
    const Sample& current() const { return samples_[current_]; }

private:
    std::vector<Sample> samples_;
    size_t current_ = 0;
};

}  // namespace clockfiles
