#pragma once

#include <optional>

#include "anchors.h"
#include "gpsrows.h"
#include "timoutputs.h"

namespace qormktim {

struct ClockSettings {
    double gapTicks = 0;       ///< expected advance of the counter from packet to packet
    double anchorSpacing = 0;  ///< s
    long long gpsOffset = 0;   ///< s, between the counter and mission time
};

/// What the free-running clock is rebuilt with.
struct ClockKnowledge {
    hce::HCE temperatures;
    freqtemp::DataType frequencies;
    AnchorData packets;
};

/// Gives each reading of the clock its time: from the counter itself where the clock was
/// synchronised, else by rebuilding the whole span.
class TimBuilder {
public:
    TimBuilder(const ClockSettings& settings, ClockKnowledge& knowledge, GpsRows& input,
               TimRows& table, GtiRows& intervals);

    void run();
    void logStatistics() const;

private:
    using NextPoint = std::optional<ClockPoint>;

    NextPoint read();
    void flagRepetition(ClockPoint& point);
    void addRepetition(const ClockPoint& point);
    void addSynchronized(const ClockPoint& point);
    void addIllegal(const ClockPoint& point);
    NextPoint addGroup(const ClockPoint& first);
    NextPoint collect(const ClockPoint& first, PruvekGroup& group);
    void rebuild(PruvekGroup& group);
    void write(const PruvekGroup& group);
    void write(const ClockPoint& point);
    void closeInterval();

    const ClockSettings settings_;
    ClockKnowledge& knowledge_;
    GpsRows& input_;
    TimRows& table_;
    GtiRows& intervals_;
    std::optional<ClockPoint> latest_;        ///< reading that may be used
    std::optional<ClockPoint> synchronized_;  ///< the latest one of these
    double synchronizedTime_ = 0;             ///< its mission time
    std::optional<double> intervalStart_;
    int rows_ = 0, synchronizedRows_ = 0, unsynchronizedRows_ = 0, illegalRows_ = 0, groups_ = 0,
        intervalCount_ = 0;
};

}  // namespace qormktim
