/// Tables of epochs, which are runs of rows with the same time in any order of epochs. Rows count
/// from 0.
#pragma once

#include <cstddef>
#include <optional>
#include <vector>

namespace ccdcalibrationtable {

struct Rows {
    std::size_t first, end;  ///< the end is behind the last one
};

/// The latest epoch that began before a time, or one that begins right then if there is none.
std::optional<Rows> epochBefore(const std::vector<double>& times, double time);
/// The latest epoch that has begun, or else the earliest. Nothing without any time.
std::optional<Rows> epochAt(const std::vector<double>& times, double time);

}  // namespace ccdcalibrationtable
