#pragma once

#include <string_view>

namespace exposuremap {

/// A place of the calorimeter's filter wheel.
struct Filter {
    const char* name;
    const char* codeName;  ///< of its transmission in the calibration database; null without one
};

/// The place that the keyword FILTER names, in any case of letters; null for a name that isn't
/// known.
const Filter* findFilter(std::string_view name);

}  // namespace exposuremap
