#pragma once

#include <string>

#include "keywordcheck/keywordcheck.h"
#include "qorfits.h"

namespace ccdcalibrationtable {

/// What calibration tables are selected by.
struct Observation {
    double start = 0, stop = 0;
    keywordcheck::Epoch epoch;  ///< from which both count
    std::string telescope, instrument;
    std::string dataMode;  ///< the seven characters that calibration depends on
    int ciStatus = 0;      ///< whether charge was injected
    std::string date = "-";

    /// For the calibration database, where a table depends on how the CCDs were read out.
    std::string selectionExpression() const;
};

/// Reads all but the date from the current header, which must be the CCD camera's.
Observation readObservation(qorfits::FilePtr file);

}  // namespace ccdcalibrationtable
