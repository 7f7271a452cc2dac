#pragma once

#include <memory>

#include "kelvaro.h"
#include "libtrasvfits/attitudefile.h"
#include "libtrasvfits/orbitfile.h"
#include "libtrasvfits/teldef.h"
#include "parameters.h"
#include "qorfits.h"
#include "qortime.h"
#include "saa.h"

template <auto release>
struct Releaser {
    template <typename Record>
    void operator()(Record* record) const {
        release(record);
    }
};
template <typename Record, auto release>
using Handle = std::unique_ptr<Record, Releaser<release>>;

/// The names that the calibration look-up gave.
struct CalibrationFiles {
    std::string leapSeconds, teldef, cor2, cor3, saa;
};

/// All that the rows are computed from.
struct Inputs {
    CalibrationFiles files;
    qortime::leapsec::LeapSecTable leapSeconds;
    Handle<AtRigData2, atRigFree2> cor2, cor3;
    SAADataVec saa{saaRegionCount};
    Handle<TELDEF2, destroyTelDef2> teldef;
    Handle<GENATTFILE, closeGenAttFile> attitude;
    Handle<GENORBFILE, closeGenOrbFile> orbit;
    qorfits::FilePtr reference = nullptr;
    POINTING meanPointing{};  ///< degrees
};

/// The time column of the reference file.
class ReferenceTimes {
public:
    ReferenceTimes(const Param& par, qorfits::FilePtr reference);
    /// The time of the current row; a row without one ends the run.
    double read();

private:
    const Param& par_;
    const qorfits::FilePtr reference_;
    qorfits::Router row_;
    double time_ = 0;
    char isNull_ = 0;
};

/// Opens them all and settles the range of time.
void openInputs(Param& par, Inputs& inputs);
void closeInputs(Inputs& inputs);

/// The quaternion at a time; a time without one ends the run.
QUAT attitudeAt(GENATTFILE* attitude, double time);
/// Between the satellite and the focal plane.
const ALIGN& alignment(const TELDEF2& teldef);
