/// Two passes over the attitudes during good time. The first finds how far off the axis the target
/// was; the second sorts the time into wedges.
///
/// Rows come in time order. A pass says when later ones can't matter, and is told of the end.
/// A good time that lies between two rows has the attitude of the earlier one.
#pragma once

#include <array>
#include <cstddef>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "arithmetic/intervals.h"
#include "attitude.h"
#include "wedges.h"

namespace qorexpmap {

using intervals::Interval;

struct Target {
    double ra = 0, dec = 0;  ///< degrees
};

/// Good-time intervals in order, none of which overlap, and the one that a pass has reached.
class GoodTimePointer {
public:
    explicit GoodTimePointer(const std::vector<Interval>& intervals) : intervals_(&intervals) {}

    enum Place { before, within, behindAll };
    /// Passes over the intervals that end before the time, and says where it lies in the next one.
    /// Calls passOver() for each of the former that lasts, while it is the current one.
    Place advanceTo(double time, const std::function<void()>& passOver);
    void leave() { ++passed_; }
    const Interval& current() const { return (*intervals_)[passed_]; }
    std::size_t passed() const { return passed_; }

    /// How often an interval was skipped, none was left, one was found, and it had yet to start.
    long long skipped = 0, ended = 0, found = 0, early = 0;

private:
    const std::vector<Interval>* intervals_;
    std::size_t passed_ = 0;
};

class Preview {
public:
    Preview(const std::vector<Interval>& goodTimes, const Target& target)
        : goodTime_(goodTimes), target_(target) {}

    bool add(const EHKrow& row);
    void end();
    void report() const;

    bool hasGoodTime() const { return thetaMin_ <= thetaMax_; }
    double thetaMin() const { return thetaMin_; }  ///< arcmin
    double thetaMax() const { return thetaMax_; }

private:
    void include(const EHKrow& row);

    GoodTimePointer goodTime_;
    Target target_;
    std::optional<EHKrow> previous_;
    bool inGoodTime_ = false;
    double thetaMin_ = 1e9, thetaMax_ = -1e9;
    long long rows_ = 0, steps_ = 0, after_ = 0, within_ = 0;
};

/// The time that the target spent in a wedge.
struct WedgeExposure {
    MeanPointing pointing;            ///< weighted with the seconds
    std::vector<Interval> intervals;  ///< in order

    double seconds() const { return pointing.weight(); }
    Pointing meanPointing() const { return inFullCircle(pointing.mean()); }
};

/// By index. Only those that the target was in for some time.
using Wedges = std::map<long long, WedgeExposure>;

class Walk {
public:
    Walk(const std::vector<Interval>& goodTimes, const Target& target, const WedgeGrid& grid)
        : goodTime_(goodTimes), target_(target), grid_(grid) {}

    bool add(const EHKrow& row);
    void end();
    void report(bool usesPixelTimes) const;

    /// Leaves none behind.
    Wedges takeWedges();
    double exposure() const { return total_.weight(); }  ///< s
    Pointing meanPointing() const { return inFullCircle(total_.mean()); }
    std::size_t annulusCount() const { return annuli_.size(); }

private:
    /// The time since which the target is in one wedge, without a pause.
    struct Stay {
        double start = 0;
        long long wedge = 0;
        MeanPointing pointing = {};
        double thetaSum = 0;
    };

    void addWithin(const EHKrow& row);
    void endInterval();
    void startStay(double start, long long wedge);
    void addToStay(const EHKrow& row, double theta);
    void endStay(double stop);

    GoodTimePointer goodTime_;
    Target target_;
    WedgeGrid grid_;
    std::optional<Stay> stay_;
    std::optional<Pointing> first_;
    std::optional<EHKrow> previous_;

    Wedges wedges_;
    MeanPointing total_;
    std::set<long long> annuli_;
    long long rows_ = 0, steps_ = 0;
    std::array<long long, 17> paths_{};  ///< how often each branch was taken, by Path
};

}  // namespace qorexpmap
