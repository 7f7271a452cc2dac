#pragma once

#include "attitudechoice.h"
#include "eventconversion.h"

namespace tavrend {

/// Logs how many events could be converted, and why others couldn't.
void logSummary(const Conversion& conversion, const satellitevelocity::SatelliteVelocity& velocity,
                const TELDEF2& teldef, const Route& route, const AttitudeChoice& attitudes,
                const std::string& orbfile);

}  // namespace tavrend
