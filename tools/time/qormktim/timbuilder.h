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
    void addSynchronized(const ClockPoint& point);
    void addIllegal(const ClockPoint& point);
    NextPoint addGroup(const ClockPoint& first);
    NextPoint collect(const ClockPoint& first, PruvekGroup& group);
    std::optional<double> latenessFrom(std::ptrdiff_t row, int step) const;
    void correctTimes(std::vector<ClockPoint>& points, std::optional<double> lateBefore,
                      std::optional<double> lateAfter) const;
    void rebuild(PruvekGroup& group);
    void write(const PruvekGroup& group);
    void write(const ClockPoint& point);
    void writeRepetitions();
    void writeRow(const ClockPoint& point);
    double timeOf(const ClockPoint& point) const;
    void closeInterval();

    const ClockSettings settings_;
    ClockKnowledge& knowledge_;
    GpsRows& input_;
    TimRows& table_;
    GtiRows& intervals_;
    std::vector<ClockPoint> points_;          ///< all that the housekeeping holds
    size_t next_ = 0, written_ = 0;           ///< of them
    std::optional<ClockPoint> synchronized_;  ///< the latest one that may be used
    double synchronizedTime_ = 0;             ///< its mission time
    std::optional<double> intervalStart_;
    int synchronizedRows_ = 0, unsynchronizedRows_ = 0, illegalRows_ = 0, groups_ = 0,
        intervalCount_ = 0;
};

}  // namespace qormktim
