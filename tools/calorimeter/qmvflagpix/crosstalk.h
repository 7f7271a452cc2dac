/// Events that can stem from each other: one pulse disturbs the read-out of neighbouring pixels, or
/// an electron knocked out by a photon of the calibration pixel ends in another one.
#pragma once

#include <cmath>
#include <vector>

namespace qmvflagpix {

/// Windows in seconds; a difference equal to one lies outside it.
struct CrosstalkRules {
    bool recoil = false, electrical = false, proximity = false;
    double recoilWindow = -1, electricalWindow = -1, proximityWindow = -1;
    int neighbourDistance = 0;                ///< of places in a group of the read-out
    double kalow = 0, kahigh = 0, kbeta = 0;  ///< energies up to the first or between the others

    /// Events further apart than this have nothing to do with each other, unless others lie
    /// between.
    double groupWindow() const;
};

struct GroupEvent {
    double time = 0;  ///< s
    int pixel = 0;
    double readoutGroup = 0, readoutPlace = 0;
    long long pha = 0;
    double epi = 0;
};

struct Crosstalk {
    bool proximate = false;
    bool recoil = false, energyMatched = false;
    double recoilDelay = NAN;  ///< s since the calibration pixel's event
    bool electrical = false, prime = false;
    double electricalDelay = NAN;  ///< s since the prime event
    /// Tens: the events of the group that are marked as electrical; ones: how many of them have
    /// greater pulse heights. 0 when there are more than nine.
    int multiplicity = 0;
};

/// For each of the events, which must be in the order of time. They form a new group where one
/// comes later than the one before by the rules' group window.
std::vector<Crosstalk> findCrosstalk(const std::vector<GroupEvent>& events,
                                     const CrosstalkRules& rules);

}  // namespace qmvflagpix
