/*
 * Turns light curves into cumulative shares of photons and draws arrival times by inverting them.
 * A source with a burst number above 0 uses its curve from the table, which populate_bursts has to
 * fill beforehand; otherwise its period and pulse fraction count. arrivalTimes builds the sampler
 * for a slice and relativeRate gives the mean rate there from the same light curve, so a change to
 * one has to be made in the other.
 */
#include "variability.h"

#include <cmath>
#include <cstdio>

#include "arithmetic/gridplace.h"
#include "simulation/numerics.h"

using simulation::fullTurn;

namespace tarnelc {
namespace {

/// The light curve in units of the exposure: a steady rate of 1 and, on top of it, a linear rise to
/// the peak and an exponential decay.
class Burst {
public:
    Burst(const Source& source, double exposure)
        : start_(source.tburst / exposure),
          rise_(source.trise / exposure),
          decay_(source.tdecay / exposure),
          peak_(source.burst_rat) {}

    /// How much has arrived by a time.
    double received(double time) const {
        if (time <= start_) return time;
        const double since = time - start_;
        // The integral of the rise: with start 0.2, rise 0.1 and peak 10, 0.375 has arrived by
        // 0.25. A rise time of 0 can't get here, so nothing is divided by 0.
        if (since < rise_) return time + peak_ * since * since / (2 * rise_);
        const double decayed = decay_ > 0 ? -std::expm1(-(since - rise_) / decay_) : 1;
        return time + peak_ * (rise_ / 2 + decay_ * decayed);
    }

private:
    const double start_, rise_, decay_, peak_;
};

double arrivedBy(double time, const BurstCurve& curve, double exposure) {
    return gridplace::interpolated(curve.time, curve.cumprob, time / exposure);
}

/// The place where a rising function of the exposure's part has a value.
template <typename Function>
double inverse(const Function& function, double value) {
    // Bisects until no double lies between the bounds, so no tolerance is needed. The value has to
    // lie between the function's values at 0 and 1.
    double low = 0, high = 1;
    for (;;) {
        const double middle = (low + high) / 2;
        if (middle == low || middle == high) return middle;
        (function(middle) < value ? low : high) = middle;
    }
}

}  // namespace

ArrivalTimes::ArrivalTimes(std::vector<double> places, std::vector<double> shares, double start,
                           double turn, double low, double high)
    : places_(std::move(places)),
      shares_(std::move(shares)),
      start_(start),
      turn_(turn),
      low_(low),
      high_(high) {}

double ArrivalTimes::draw(simulation::Random& random) const {
    // A share of 2.3 means two whole turns and then the place by which 0.3 of a turn's photons
    // have arrived. A share of exactly 1 becomes place 0 of the next turn, which is the same time
    // as place 1.
    const double share = low_ + (high_ - low_) * random.uniform();
    const double turns = std::floor(share);
    return start_ + turn_ * (turns + gridplace::interpolated(shares_, places_, share - turns));
}

/// The curve's points lie closer where time passes as well as where photons arrive, so that lines
/// between them follow the steepest burst.
BurstCurve burstCurve(const Source& source, double exposure, int steps) {
    const Burst burst(source, exposure);
    const double total = burst.received(1);
    BurstCurve curve{{0}, {0}};
    for (int step = 1; step < steps; ++step) {
        // The sum rises from 0 to 2, so between neighbouring points neither time nor share grows
        // by more than 2 / steps. Without a burst the times come out evenly spaced.
        const double time =
            inverse([&](double at) { return at + burst.received(at) / total; }, 2.0 * step / steps);
        curve.time.push_back(time);
        curve.cumprob.push_back(burst.received(time) / total);
    }
    curve.time.push_back(1);
    curve.cumprob.push_back(1);
    return curve;
}

BurstTable populate_bursts(const SourceList& list, double exposure, int steps) {
    BurstTable table(list.nburst);
    for (const Source& source : list.sources) {
        if (source.iz == 0) continue;
        std::printf("iz = %d   nburst_new = %d\n", source.iz, list.nburst);
        // Burst numbers have to run from 1 to nburst; of sources that share one, the last sets the
        // curve.
        table[source.iz - 1] = burstCurve(source, exposure, steps);
    }
    return table;
}

ArrivalTimes steadyTimes(const Slice& slice) {
    return {{0, 1}, {0, 1}, slice.start, slice.length, 0, 1};
}

ArrivalTimes pulse_times(const Slice& slice, double period, double fraction) {
    if (period == 0) return steadyTimes(slice);
    constexpr int steps = 1000;
    // Places count from the slice's start, so the curve begins at the phase reached there.
    const double start = fullTurn * std::fmod(slice.start, period) / period;
    std::vector<double> places, shares;
    for (int step = 0; step <= steps; ++step) {
        const double place = static_cast<double>(step) / steps;
        places.push_back(place);
        shares.push_back(place + fraction * (std::cos(start) - std::cos(start + fullTurn * place)) /
                                     fullTurn);
    }
    // Rounding in the cosines could leave the end slightly off 1.
    shares.back() = 1;
    // With a length of 25 and a period of 10 there are 2 whole turns and a half; from phase 0 with
    // fraction 1 the half holds 0.818 of a turn's photons, so high is 2.818.
    const double turns = slice.length / period, whole = std::floor(turns);
    const double last = gridplace::interpolated(places, shares, turns - whole);
    return {places, shares, slice.start, period, 0, whole + last};
}

ArrivalTimes burst_times(const Slice& slice, const BurstCurve& curve, double exposure) {
    return {curve.time,
            curve.cumprob,
            0,
            exposure,
            arrivedBy(slice.start, curve, exposure),
            arrivedBy(slice.stop(), curve, exposure)};
}

double relativeRate(const Source& source, const Slice& slice, const BurstTable& bursts,
                    double exposure) {
    if (source.iz > 0) {
        const BurstCurve& curve = bursts[source.iz - 1];
        const double share =
            arrivedBy(slice.stop(), curve, exposure) - arrivedBy(slice.start, curve, exposure);
        // Relative to the mean over the exposure: 0.3 of the photons in a tenth of the exposure
        // gives 3.
        return share * exposure / slice.length;
    }
    if (source.period == 0) return 1;
    const double turn = fullTurn / source.period;
    // The mean of the sine's rate over the slice; half a period from time 0 with fraction 1 gives
    // 1 + 2 / pi.
    return 1 + source.pulse_fraction / (turn * slice.length) *
                   (std::cos(turn * slice.start) - std::cos(turn * slice.stop()));
}

ArrivalTimes arrivalTimes(const Source& source, const Slice& slice, const BurstTable& bursts,
                          double exposure) {
    if (source.iz > 0) return burst_times(slice, bursts[source.iz - 1], exposure);
    return pulse_times(slice, source.period, source.pulse_fraction);
}

}  // namespace tarnelc
