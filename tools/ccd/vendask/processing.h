#pragma once

#include "chargetrail.h"
#include "counts.h"
#include "cti.h"
#include "evenodd.h"
#include "eventrow.h"
#include "gain.h"
#include "grading.h"
#include "keywords.h"
#include "parameters.h"
#include "videotemperature.h"

namespace vendasklib {

struct Calibration {
    HKData hk;
    EvenOddData evenOdd;
    ChargeTrailData chargeTrail;
    CTIData cti;
    AnomRegData anomalies;
    SpThData splitThresholds;
    GradeData grades;
    GainData gains;
};

/// Takes events through the corrections that are switched on, grading and the conversion to PI, or
/// rejects them. What it is made from must outlive it.
class EventProcessor {
public:
    EventProcessor(const Params& par, const Keywords& keywords, Calibration& calibration);

    void process(EventRow& row);
    const Counts& counts() const { return counts_; }

private:
    Phas startValues(const EventRow& row) const;
    bool correct(const Phas& phas, EventRow& row);
    bool grade(EventRow& row);
    void rejectCorrected(EventRow& row, Counts::Counter reason);

    const Params& par_;
    const Keywords& keywords_;
    Calibration& calibration_;
    const Stage start_;
    Counts counts_;
};

}  // namespace vendasklib
