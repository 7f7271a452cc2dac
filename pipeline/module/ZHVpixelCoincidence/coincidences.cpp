/*
 * Finds groups of events that are close in time and gives each event a code for its group. It
 * works on indices of the examined events alone, so events that aren't examined neither join nor
 * separate a group. Chains of neighbours are found first, then widened by events shortly before
 * and behind, then united where they overlap. The size of the final group decides the code, and
 * for pairs the kinds of both events do. The times must be in ascending order, and there must be a
 * kind for each time.
 */
#include "coincidences.h"

#include <algorithm>

using zhvcoincidence::EventKind;
using zhvcoincidence::Limits;

namespace {

/// The examined events from begin up to but not including end.
struct Cluster {
    // Positions in the list of examined events, not rows; events_ translates them.
    std::size_t begin, end;
};

class ClusterSearch {
public:
    ClusterSearch(const std::vector<double>& times, const std::vector<EventKind>& kinds,
                  const Limits& limits)
        : times_(times), kinds_(kinds), limits_(limits) {
        for (std::size_t event = 0; event < kinds.size(); ++event)
            if (kinds[event] != EventKind::notExamined) events_.push_back(event);
    }

    void write(std::vector<std::int8_t>& codes) const {
        // Every examined event starts as alone, and clusters then overwrite the codes of their
        // members. Clusters no longer overlap by then, so their order doesn't matter.
        for (const std::uint32_t event : events_) codes[event] = zhvcoincidence::alone;
        for (const Cluster& cluster : findClusters()) {
            const int code = codeOf(cluster);
            for (std::size_t i = cluster.begin; i < cluster.end; ++i) codes[events_[i]] = code;
        }
    }

private:
    double time(std::size_t i) const { return times_[events_[i]]; }

    /// Clusters that share an event are one.
    std::vector<Cluster> findClusters() const {
        std::vector<Cluster> clusters;
        // Goes on behind the neighbours, not behind the widened cluster. Neighbours that a
        // previous cluster has already taken in are thus found again and united with it below.
        for (std::size_t begin = 0, end = 0; begin < events_.size(); begin = end) {
            end = endOfNeighbours(begin);
            if (end - begin < 2) continue;
            Cluster cluster = widened({begin, end});
            // A loop, since widening to the front can reach over more than one earlier cluster.
            while (!clusters.empty() && clusters.back().end > cluster.begin) {
                cluster = {std::min(cluster.begin, clusters.back().begin),
                           std::max(cluster.end, clusters.back().end)};
                clusters.pop_back();
            }
            clusters.push_back(cluster);
        }
        return clusters;
    }
    std::size_t endOfNeighbours(std::size_t begin) const {
        // Each event is compared with the one before it, so a chain may grow without limit: with 5
        // ms, the times 0, 4, 8 and 20 ms give a chain of three.
        std::size_t end = begin + 1;
        while (end < events_.size() && time(end) <= time(end - 1) + limits_.interval) ++end;
        return end;
    }
    /// Events shortly before and behind the neighbours join them.
    Cluster widened(Cluster cluster) const {
        // Taken before the widening, so that events that join don't extend the reach for further
        // ones.
        const double first = time(cluster.begin), last = time(cluster.end - 1);
        // With the default limits and neighbours at 0 and 4 ms, later events join up to 100 ms, as
        // the longer of the two reaches counts.
        const auto joinsBehind = [&](double t) {
            return t <= first + limits_.duration || t <= last + limits_.after;
        };
        // The mirror image: for the same neighbours, earlier events join back to -96 ms.
        const auto joinsBefore = [&](double t) {
            return t + limits_.duration >= last || t + limits_.before >= first;
        };
        while (cluster.end < events_.size() && joinsBehind(time(cluster.end))) ++cluster.end;
        while (cluster.begin > 0 && joinsBefore(time(cluster.begin - 1))) --cluster.begin;
        return cluster;
    }

    int codeOf(const Cluster& cluster) const {
        const std::size_t count = cluster.end - cluster.begin;
        if (count == 2) return codeOfPair(cluster.begin);
        return static_cast<int>(std::min<std::size_t>(count, zhvcoincidence::largestCluster));
    }
    int codeOfPair(std::size_t begin) const {
        // Matters if the limit for pairs is shorter than the interval that made these two
        // neighbours.
        if (time(begin + 1) - time(begin) > limits_.pairInterval) return zhvcoincidence::alone;
        const EventKind a = kinds_[events_[begin]], b = kinds_[events_[begin + 1]];
        // Tested first, so a line together with another calibration event counts as another pair.
        if (a == EventKind::calibrationOther || b == EventKind::calibrationOther)
            return zhvcoincidence::otherPair;
        if (a == EventKind::calibrationLine || b == EventKind::calibrationLine)
            return zhvcoincidence::linePair;
        return zhvcoincidence::ordinaryPair;
    }

    // References, so the search must not outlive the call that hands them over.
    const std::vector<double>& times_;
    const std::vector<EventKind>& kinds_;
    const Limits& limits_;
    std::vector<std::uint32_t> events_;
};

}  // namespace

std::vector<std::int8_t> zhvcoincidence::findCoincidences(const std::vector<double>& times,
                                                          const std::vector<EventKind>& kinds,
                                                          const Limits& limits) {
    std::vector<std::int8_t> codes(times.size(), notExamined);
    ClusterSearch(times, kinds, limits).write(codes);
    return codes;
}
