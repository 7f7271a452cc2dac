/// When the photons of pulsing and bursting sources arrive. Times are in seconds from the start of
/// the exposure.
#pragma once

#include <vector>

#include "simulation/random.h"
#include "sources.h"

namespace tarnelc {

/// A part of the exposure.
struct Slice {
    double start, length;

    double stop() const { return start + length; }
};

/// Random times from a light curve that repeats, or of which only one turn counts.
class ArrivalTimes {
public:
    /// At the given places in a turn, from 0 to 1, the curve's shares of the turn's photons.
    /// Photons come from the share low to high; a whole turn counts 1.
    ArrivalTimes(std::vector<double> places, std::vector<double> shares, double start, double turn,
                 double low, double high);

    double draw(simulation::Random& random) const;

private:
    std::vector<double> places_, shares_;
    double start_, turn_, low_, high_;
};

/// Which share of a burst's photons has arrived by a time; both go from 0 to 1 over the exposure.
struct BurstCurve {
    std::vector<double> time, cumprob;
};

/// The source's burst number less 1 is the place of its curve.
using BurstTable = std::vector<BurstCurve>;

BurstCurve burstCurve(const Source& source, double exposure, int steps);
BurstTable populate_bursts(const SourceList& list, double exposure, int steps);

ArrivalTimes steadyTimes(const Slice& slice);
/// The rate is 1 + fraction sin(2 pi t / period); a period of 0 is steady.
ArrivalTimes pulse_times(const Slice& slice, double period, double fraction);
ArrivalTimes burst_times(const Slice& slice, const BurstCurve& curve, double exposure);

/// The source's mean rate in a slice, in units of the one that its flux stands for.
double relativeRate(const Source& source, const Slice& slice, const BurstTable& bursts,
                    double exposure);
ArrivalTimes arrivalTimes(const Source& source, const Slice& slice, const BurstTable& bursts,
                          double exposure);

}  // namespace tarnelc
