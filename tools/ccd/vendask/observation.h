#pragma once

#include <string>

namespace vendasklib {

/// What the loaders need to know of the observation.
struct Observation {
    double start = 0, stop = 0;
    std::string telescope, instrument;
    std::string dataMode;             ///< the seven characters that calibration depends on
    std::string selectionExpression;  ///< for the calibration database, where a table depends on it
};

}  // namespace vendasklib
