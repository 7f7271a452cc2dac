#pragma once

#include <vector>

namespace brovent {

/// The places of values, from 0, in their rising order; equal ones as they stand, or only the first
/// of them. NaN comes last, and is no repetition.
std::vector<long long> risingOrder(const std::vector<double>& values, bool isUnique);

}  // namespace brovent
