/*
 * Computes how much each bin of the calibration counts for a measured energy interval, by
 * integrating a power-law spectrum over the true energy. computeWeights builds the spectrum from
 * segments and runs one Summation per interval. That walks upwards in pieces within which the bins
 * of both bounds, the segment and the grid step stay the same, so a piece can be integrated by
 * formula. Above the last calibration an exponential cut-off takes over, whose integral
 * cutOffIntegral finds numerically. Intervals are expected to have passed areUsable.
 */
#include "spectralweights.h"

#include <algorithm>
#include <cmath>

namespace kostrav {
namespace {

// Bins count from 1, and bin n holds the ratios from (n - 1) / 50 to n / 50.
constexpr double binsPerUnit = 50;
/// Beyond this ratio of measured energy to true one there is no calibration.
constexpr double largestRatio = 1.5;
// Equals largestRatio * binsPerUnit; the three must change together.
constexpr int lastBin = 75;

/// A piece of the spectrum, norm * energy^-gamma.
struct Segment {
    // A segment begins where the one before it ends.
    double norm, gamma, end;
};

// Needs at least one interval, in ascending order. The new norm makes both laws agree at the
// joint: from gamma 2 to 2.5 at 200 MeV it grows by 200^0.5 = 14.1. Neighbours with equal gamma
// share a segment.
std::vector<Segment> joinSegments(std::span<const EnergyInterval> intervals, double end) {
    std::vector<Segment> segments{{1, intervals[0].gamma, end}};
    for (std::size_t k = 1; k < intervals.size(); ++k) {
        const EnergyInterval& interval = intervals[k];
        const Segment last = segments.back();
        if (interval.gamma == last.gamma) continue;
        segments.back().end = interval.low;
        segments.push_back(
            {last.norm * std::pow(interval.low, interval.gamma - last.gamma), interval.gamma, end});
    }
    return segments;
}

// Intervals that merely touch do not overlap. Ones out of order count as overlapping, which keeps
// them away from the joined spectrum.
bool doOverlap(std::span<const EnergyInterval> intervals) {
    for (std::size_t k = 1; k < intervals.size(); ++k)
        if (intervals[k].low < intervals[k - 1].high) return true;
    return false;
}

/// Sums up one interval's weights along the true energy.
class Summation {
public:
    Summation(const EnergyInterval& interval, std::vector<Segment> segments,
              std::span<const double> grid, IntervalWeights& weights)
        : segments_(std::move(segments)),
          grid_(grid),
          end_(grid.back()),
          low_(binsPerUnit * interval.low),
          high_(binsPerUnit * interval.high),
          weights_(weights) {
        // True energies below low / 1.5 cannot contribute. For 100 to 200 MeV the steps up to 60
        // are skipped, as 1.5 * 60 = 90, and the start moves on to 66.7 with the low bound in bin
        // 75. The high bound waits in bin 76 until the energy reaches 133.3, where its ratio falls
        // to 1.5.
        first_ = 0;
        while (first_ + 2 < grid_.size() && largestRatio * grid_[first_ + 1] <= interval.low)
            ++first_;
        energy_ = grid_[first_];
        lowBin_ = binOf(low_ / energy_);
        if (lowBin_ > lastBin) {
            energy_ = interval.low / largestRatio;
            lowBin_ = lastBin;
        }
        highBin_ = std::min(binOf(high_ / energy_), binCount);
        segment_ = segments_.begin();
        while (segment_->end <= energy_) ++segment_;
    }

    // The grid's last step has no calibration at its upper end, so it is left to addTail.
    void run() {
        for (std::size_t j = first_; j + 2 < grid_.size(); ++j)
            while (energy_ < grid_[j + 1]) addPiece(j, nextStop(grid_[j + 1]));
        while (energy_ < end_) addTail(nextStop(end_));
    }

private:
    static int binOf(double scaledRatio) { return static_cast<int>(1 + scaledRatio); }

    /// Where a bound enters the next bin, or the spectrum or the grid changes.
    double nextStop(double limit) const {
        return std::min(
            {nextEdge(lowBin_, low_, end_), nextEdge(highBin_, high_, end_), segment_->end, limit});
    }

    void advance(double to) {
        // Comparing for equality works because nextStop took its minimum from these same
        // expressions. Stops that coincide must be handled together, or the next piece would have
        // no length and the walk would stand still.
        if (to == nextEdge(lowBin_, low_, end_)) --lowBin_;
        if (to == nextEdge(highBin_, high_, end_)) --highBin_;
        if (to == segment_->end && std::next(segment_) != segments_.end()) ++segment_;
        energy_ = to;
    }

    /// Adds an integral over the piece to the bins between the bounds. Where a bound lies within
    /// its bin depends on the energy, so that the integral divided by energy also counts.
    void add(std::array<double, binCount>& bins, double integral, double perEnergy) const {
        // At 45 MeV a low bound of 40 has the scaled ratio 44.4, so bin 45 counts by 45 - 44.4 =
        // 0.56. A high bound of 60 gives 66.7: the loop adds bin 67 whole, and the last line takes
        // off 0.33. The sum also holds when both bounds share a bin.
        bins[lowBin_ - 1] += lowBin_ * integral - low_ * perEnergy;
        for (int bin = lowBin_ + 1; bin <= highBin_; ++bin) bins[bin - 1] += integral;
        bins[highBin_ - 1] += high_ * perEnergy - highBin_ * integral;
    }

    /// Between two energies of the grid, area and dispersion are interpolated linearly.
    void addPiece(std::size_t j, double to) {
        const double lower = grid_[j], upper = grid_[j + 1], width = upper - lower;
        const double scale = segment_->norm / (width * width);
        // The integral of energy^(q - gamma) over the piece, already scaled.
        const auto moment = [&](int q) {
            const double power = q - segment_->gamma + 1;
            return scale * (powerIntegral(to, power) - powerIntegral(energy_, power));
        };
        // Begins at q = -1, hence the shift by one in product.
        const double m[] = {moment(-1), moment(0), moment(1), moment(2)};
        const auto product = [&](double a, double b, int q) {  // of (E - a) (E - b) E^q
            return a * b * m[q + 1] - (a + b) * m[q + 2] + m[q + 3];
        };
        // The weights are (upper - E)^2, (upper - E)(E - lower) and (E - lower)^2 over width^2.
        // The middle one has the opposite sign of (E - lower)(E - upper), hence the minus. Halfway
        // up the step each is 1/4.
        add(weights_.own[j], product(upper, upper, 0), product(upper, upper, -1));
        add(weights_.cross[j], -product(lower, upper, 0), -product(lower, upper, -1));
        add(weights_.own[j + 1], product(lower, lower, 0), product(lower, lower, -1));
        advance(to);
    }

    /// Above the last calibration the area falls off exponentially.
    void addTail(double to) {
        // The scale must match the 36000 in cutOffIntegral, as both describe the same cut-off.
        constexpr double scale = 36000, jump = 1.32;
        const double norm = jump * segment_->norm, exponent = -segment_->gamma;
        const double perEnergy = cutOffIntegral(energy_, to, exponent - 1);
        const auto edge = [&](double energy) {
            return std::exp(-energy / scale) * std::pow(energy, exponent);
        };
        // Integration by parts gets this from perEnergy, so one numerical integral serves for
        // both.
        const double integral = scale * (edge(energy_) - edge(to) + exponent * perEnergy);
        add(weights_.own[grid_.size() - 2], norm * integral, norm * perEnergy);
        advance(to);
    }

    const std::vector<Segment> segments_;
    const std::span<const double> grid_;
    const double end_, low_, high_;
    IntervalWeights& weights_;
    std::size_t first_;
    double energy_;
    int lowBin_, highBin_;
    std::vector<Segment>::const_iterator segment_;
};

}  // namespace

const std::array<double, gridSize + 1> energyGrid{
    15,  20,  30,   35,   50,   60,   70,   100,  150,   200,          300,
    500, 700, 1000, 2000, 3000, 4000, 6000, 7000, 10000, highestEnergy};

// Comparisons with NaN are false, so a NaN bound is rejected too.
bool areUsable(std::span<const EnergyInterval> intervals) {
    return !intervals.empty() && intervals.size() <= mostIntervals &&
           std::ranges::all_of(intervals, [](const EnergyInterval& interval) {
               return interval.low >= energyGrid[0] && interval.low < interval.high &&
                      interval.high <= highestEnergy && std::isfinite(interval.gamma);
           });
}

std::vector<IntervalWeights> computeWeights(std::span<const EnergyInterval> intervals,
                                            std::span<const double> grid) {
    // True when intervals overlap; each then gets its own spectrum with norm 1.
    const bool areSeparate = doOverlap(intervals);
    const std::vector<Segment> joined = joinSegments(intervals, grid.back());
    std::vector<IntervalWeights> weights(intervals.size());
    for (std::size_t k = 0; k < intervals.size(); ++k) {
        const auto& [low, high, gamma] = intervals[k];
        const std::vector<Segment> segments =
            areSeparate ? std::vector{Segment{1, gamma, grid.back()}} : joined;
        // At a joint the low bound equals the end of the segment before, so the strict comparison
        // picks the segment that starts there.
        const auto own = std::ranges::find_if(
            segments, [&](const Segment& segment) { return segment.end > low; });
        weights[k].spectrum =
            own->norm * (powerIntegral(high, 1 - gamma) - powerIntegral(low, 1 - gamma));
        Summation(intervals[k], segments, grid, weights[k]).run();
    }
    return weights;
}

// An antiderivative, of use in differences. For a photon index of 1 the power 1 - gamma is 0 and
// the logarithm applies.
double powerIntegral(double energy, double power) {
    return power == 0 ? std::log(energy) : std::pow(energy, power) / power;
}

// The bound comes multiplied by 50: 5000, for 100 MeV, leaves bin 51 at 5000 / 50 = 100 MeV. Bin 1
// has no lower edge to reach, and its divisor would be 0.
double nextEdge(int bin, double bound, double highest) {
    return bin < 2 ? highest : bound / (bin - 1);
}

/// Romberg's method: sums of ever finer steps, extrapolated to step 0 by Neville's scheme.
double cutOffIntegral(double from, double to, double power) {
    constexpr int mostHalvings = 20, leastHalvings = 4;
    constexpr double tolerance = 1e-10;
    const auto f = [&](double energy) {
        return std::exp(-energy / 36000) * std::pow(energy, power);
    };
    double step = to - from;
    std::vector<double> extrapolated{step * (f(from) + f(to)) / 2};
    for (int halving = 1; halving <= mostHalvings; ++halving) {
        double middle = 0;
        // Adds the midpoints of the steps so far, 2^(halving - 1) of them, so the step may be
        // halved only afterwards.
        for (long i = 0; i < 1L << (halving - 1); ++i)
            middle += f(from + (static_cast<double>(i) + 0.5) * step);
        std::vector<double> next{(extrapolated[0] + step * middle) / 2};
        step /= 2;
        double factor = 1;
        for (const double coarser : extrapolated) {
            factor *= 4;
            next.push_back(next.back() + (next.back() - coarser) / (factor - 1));
        }
        const double change = std::abs(next.back() - extrapolated.back());
        extrapolated = std::move(next);
        // Four halvings come first, lest coarse sums agree by chance. With <=, an integral of 0
        // also stops. After 20 halvings the last value is returned even if it has not settled.
        if (halving >= leastHalvings && change <= tolerance * std::abs(extrapolated.back())) break;
    }
    return extrapolated.back();
}

}  // namespace kostrav
