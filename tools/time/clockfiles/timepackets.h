#pragma once

#include <vector>

#include "qorfits.h"

namespace clockfiles {

/// What a TIM file's TIME_PACKETS extension says: the counter at a few times.
struct TimePackets {
    std::vector<double> sTimes;  ///< s, ascending
    std::vector<double> l32tis;
};

/// Reads S_TIME and L32TI of the current table, but for rows in which one is null.
TimePackets readTimePackets(qorfits::FilePtr table);

}  // namespace clockfiles
