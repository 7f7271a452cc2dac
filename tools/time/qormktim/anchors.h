#pragma once

#include <vector>

#include "clockfiles/timepackets.h"
#include "driftintegral.h"
#include "pruvekgroup.h"

namespace qormktim {

/// What an older TIM file's TIME_PACKETS extension knows: its rows, and those that its keywords
/// name as first and last.
struct AnchorData : clockfiles::TimePackets {
    double tstart = 0, ltistart = 0, tstop = 0, ltistop = 0;
};

/// The anchors of a group, the first at or before its start, the others about spacing seconds
/// apart. Their counters continue the group's. Throws when the group has no point to start from.
std::vector<Anchor> findAnchors(const PruvekGroup& group, const AnchorData& packets, double spacing,
                                long long gpsOffset);

/// The points between each two anchors; the last region goes on to the group's end.
std::vector<Region> cutAtAnchors(const std::vector<ClockPoint>& points,
                                 const std::vector<Anchor>& anchors);

}  // namespace qormktim
