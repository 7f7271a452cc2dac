#pragma once

#include <functional>

#include "leastsquares/leastsquares.h"

namespace zirvo {

using leastsquares::Matrix;
using StatisticOf = std::function<double(const std::vector<double>&)>;  ///< infinite: not allowed
using Visit = std::function<void(const std::vector<double>& values, double statistic)>;

/// Visits values as often as they are likely, by Metropolis's method: proposals are distributed as
/// the factor (of choleskyFactor) of their covariance tells.
void walk(std::vector<double> values, const Matrix& factor, int steps,
          const StatisticOf& statisticOf, const Visit& visit);

}  // namespace zirvo
