#pragma once

#include <source_location>
#include <sstream>
#include <string>

#include "libqorlog_1.0/report.h"

namespace parametervalues {

/// Throws in the caller's name when a range would take more steps than a run can end in; wanted
/// names the parameters that ask for them.
inline void requireSteps(const std::string& wanted, double range, double step, double most,
                         std::source_location where = std::source_location::current()) {
    if (range / step <= most) return;
    std::ostringstream text;
    text << wanted << " would take " << range / step << " steps; the most are " << most;
    qorlog::fail(text.str(), where);
}

}  // namespace parametervalues
