/// The process's table of leap seconds.
#pragma once

#include <cstdint>
#include <vector>

#include "attime.h"

struct AtLeapSecRow {
    AtTimeD date;  ///< the moment after the changed second
    std::int64_t mjd;
    int step;
};

namespace kelvaro {

/// The rows in rising order. Loads a table when none is loaded.
const std::vector<AtLeapSecRow>& leapSeconds();

}  // namespace kelvaro
