#pragma once

#include <optional>
#include <vector>

#include "callines.h"
#include "gaingroups/eventfiles.h"
#include "missiontimes/goodtimes.h"
#include "parameters.h"

namespace qorgainfit {

/// What the line should look like, in channels.
struct Calibration {
    qorgain::CalProfile profile;
    double sigma = 0;            ///< of the broadening
    double first = 0, last = 0;  ///< of the events that are used
};

Calibration buildCalibration(const Par& par, const callines::CalLines& lines);

/// Fills Grid_profile.
void writeGridProfile(const qorgain::CalProfile& profile, qorfits::FilePtr output);

/// Reads all events in time order, fits them in groups, and writes a row of Drift_energy for each.
void fitDrift(const Par& par, const std::vector<gaingroups::EventFile>& files,
              std::optional<missiontimes::GoodTimes>& gti, Calibration& calibration,
              qorfits::FilePtr output);

}  // namespace qorgainfit
