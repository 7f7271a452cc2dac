/// Tables of epochs: the rows with one time hold what is valid from then on. They may stand in any
/// order.
#pragma once

#include <optional>
#include <vector>

namespace ccdcalibrationtable {

/// The latest of the rows' times before a time, or that time itself if there is none.
std::optional<double> epochBefore(const std::vector<double>& times, double time);
/// The latest that isn't after a time, or else the earliest. Nothing without any time.
std::optional<double> epochAt(const std::vector<double>& times, double time);

}  // namespace ccdcalibrationtable
