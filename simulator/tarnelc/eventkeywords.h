/// The keywords of the simulated event list.
#pragma once

#include <fitsio.h>

#include <ctime>
#include <string>

#include "parameters.h"

namespace tarnelc {

struct ChannelLimits {
    long first, last;
};

/// Writes them into the headers of one run's file, whose exposure starts at the given moment. All
/// functions pass a CFITSIO status on.
class EventKeywords {
public:
    EventKeywords(const s_obs& observation, const std::string& version, std::time_t start);

    void describePrimary(fitsfile* file, int* status) const;
    void describeEvents(fitsfile* file, const s_mdb& mdb, const ChannelLimits& channels,
                        int* status) const;
    void describeGti(fitsfile* file, int* status) const;
    void printDates() const;
    double exposure() const { return observation_.exposure; }  ///< seconds

private:
    s_obs observation_;
    std::string origin_, start_, end_;
    long mjdDay_;
    float mjdFraction_;
};

}  // namespace tarnelc
