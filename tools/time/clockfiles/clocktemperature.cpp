/*
 * Loads a table's usable temperature samples and steps through them, only forwards, so times must
 * be asked for in ascending order.
 */
#include "clocktemperature.h"

#include <cmath>

#include "libqorfits_1.0/readtable.h"
#include "timedrows/strays.h"

namespace clockfiles {

ClockTemperature::ClockTemperature(qorfits::FilePtr table, const std::string& timeColumn,
                                   const std::string& temperatureColumn) {
    const auto times = qorfits::readColumn<double>(table, timeColumn),
               temperatures = qorfits::readColumn<double>(table, temperatureColumn);
    const std::vector<bool> isStray = timedrows::findStrays(times, qorfits::fileName(table));
    for (size_t i = 0; i < times.size(); ++i)
        if (!isStray[i] && !std::isnan(times[i]) && !std::isnan(temperatures[i]))
            samples_.push_back({times[i], temperatures[i]});
    if (samples_.size() > 1) current_ = 1;
}

// With samples at 10, 20 and 30 s, advanceTo(25) makes 20 previous and 30 current. There must be
// at least one sample.
void ClockTemperature::advanceTo(double time) {
    while (time > current().time && current_ + 1 < samples_.size()) ++current_;
}

}  // namespace clockfiles
