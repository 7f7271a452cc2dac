/// Readers of the calibration and housekeeping files. A file name "QUIRN" is replaced by that of
/// the file which the calibration database has for the observation.
#pragma once

#include <string>

#include "ccdcalibrationtable/observation.h"
#include "chargetrail.h"
#include "cti.h"
#include "evenodd.h"
#include "gain.h"
#include "grading.h"
#include "parameters.h"
#include "videotemperature.h"

namespace vendasklib {

using ccdcalibrationtable::Observation;

void loadHK(const Params& par, const Observation& observation, HKData& hk);
void loadEvenOdd(std::string& fileName, const Observation& observation, EvenOddData& data);
void loadChargeTrail(std::string& fileName, const Observation& observation, ChargeTrailData& data);
void loadCTI(std::string& fileName, const Observation& observation, CTIData& data,
             AnomRegData& anomalies);
void loadSpTh(std::string& fileName, const Observation& observation, SpThData& data);
void loadGain(std::string& fileName, const Observation& observation, GainData& data);
void loadGrade(std::string& fileName, const Observation& observation, GradeData& data);

}  // namespace vendasklib
