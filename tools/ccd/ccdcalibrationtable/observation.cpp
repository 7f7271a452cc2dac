/*
 * Collects from an event file's header what calibration tables are selected by, and words part of
 * it as a condition for the calibration database, such as DATAMODE.eq.WINDOW1.and.CISTATUS.eq.1.
 */
#include "observation.h"

#include "libqorlog_1.0/report.h"

using qorlog::fail;

namespace ccdcalibrationtable {

std::string Observation::selectionExpression() const {
    return "DATAMODE.eq." + dataMode + ".and.CISTATUS.eq." + std::to_string(ciStatus);
}

Observation readObservation(qorfits::FilePtr file) {
    Observation observation;
    observation.instrument = keywordcheck::requireKeyword(file, "INSTRUME", {"ZRP"}, "inputfile");
    observation.start = qorfits::getKeyValDbl(file, "TSTART");
    observation.stop = qorfits::getKeyValDbl(file, "TSTOP");
    observation.epoch = keywordcheck::Epoch(file);
    observation.telescope = qorfits::getKeyValStr(file, "TELESCOP");
    const std::string dataMode = qorfits::getKeyValStr(file, "DATAMODE");
    // Checked before the cut, so that a short value gives this message. Whatever follows the
    // seventh character is dropped.
    if (dataMode.size() < 7)
        fail("DATAMODE keyword should have at least 7 characters, not be " + dataMode);
    observation.dataMode = dataMode.substr(0, 7);
    observation.ciStatus = static_cast<int>(qorfits::getKeyValLLong(file, "CISTATUS"));
    return observation;
}

}  // namespace ccdcalibrationtable
