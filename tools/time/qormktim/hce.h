#pragma once

#include <memory>
#include <string>

#include "clockfiles/clocktemperature.h"

namespace hce {

/// The housekeeping table with the clock's temperature.
struct HCE {
    std::unique_ptr<clockfiles::ClockTemperature> samples;
};

/// Throws when the table has no sample. A single one serves for all times.
void openHCE(const std::string& file, const std::string& extension, const std::string& timeColumn,
             const std::string& temperatureColumn, HCE& hce);

/// The temperature of the nearest sample, at equal distance the later one's. It only searches
/// forwards: successive times mustn't decrease.
double searchHCE(HCE& hce, double time);

void closeHCE(HCE& hce);

}  // namespace hce
