#pragma once

#include <cstdint>
#include <vector>

namespace zhvcoincidence {

/// In seconds.
struct Limits {
    double interval;       ///< between neighbours, for both to belong to a cluster
    double pairInterval;   ///< the same for two that are alone
    double before, after;  ///< how far from a cluster's end an event may be that joins it
    double duration;       ///< of a cluster, within which all events join it
};

/// What an event is in a pair.
enum class EventKind : std::uint8_t {
    notExamined,
    ordinary,
    calibrationLine,  ///< on the calibration pixel, with an energy that one of its lines explains
    calibrationOther
};

// Codes of events; a cluster of 3 to 31 has its number of events.
constexpr int notExamined = -32, otherPair = -2, linePair = -1, alone = 1, ordinaryPair = 2,
              largestCluster = 32;

/// The code of each event, in the order of the sorted times.
std::vector<std::int8_t> findCoincidences(const std::vector<double>& times,
                                          const std::vector<EventKind>& kinds,
                                          const Limits& limits);

}  // namespace zhvcoincidence
