#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "arithmetic/intervals.h"
#include "keywordcheck/keywordcheck.h"

namespace jvdwkzmerge {

/// What a file tells of its time, in seconds.
struct Times {
    keywordcheck::Epoch epoch;                ///< from which the span counts
    std::optional<intervals::Interval> span;  ///< from TSTART to TSTOP
    std::string startDate, stopDate;          ///< DATE-OBS and DATE-END

    keywordcheck::Epoch goodEpoch;          ///< from which the good times count
    std::vector<intervals::Interval> good;  ///< merged
    bool areCounters = false;               ///< which only qortime can turn into good times
    double onTime = 0;  ///< the good times' length, which counters leave to the header to tell
    /// The live part of that, as LIVETIME, EXPOSURE and DEADC tell it.
    std::map<std::string, double> liveShares;
};

/// The times of both, as the first one counts them. What both saw counts once.
Times join(const Times& first, const Times& second);

}  // namespace jvdwkzmerge
