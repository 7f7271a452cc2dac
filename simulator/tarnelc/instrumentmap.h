#pragma once

#include <vector>

#include "geometry.h"
#include "sources.h"

namespace tarnelc {

/// Reads the map that the mission database names. Throws a Failure.
void read_instmap(s_mdb& mdb, bool debug);

/// Prints which sources miss the detector.
void check_sources_on_detector(const s_mdb& mdb, const Frames& frames,
                               const std::vector<Source>& sources, bool debug);

}  // namespace tarnelc
