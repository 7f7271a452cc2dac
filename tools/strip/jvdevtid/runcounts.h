#pragma once

#include "occurrencefiles/layercounts.h"
#include "occurrenceresult.h"

namespace jvdevtidlib {

/// What became of the occurrences.
struct RunCounts {
    long long processed = 0;
    // Screened out
    long long badStatus = 0, noSignals = 0, shieldHit = 0, skipped = 0;

    std::array<long long, categoryCount> categories = {};  ///< by EVTCAT
    long long epicutNull = 0;
    std::array<long long, noGoodSide + 1> epicut = {};  ///< layers of occurrences by EPICUT
    occurrencefiles::LayerCounts layers = {};           ///< events

    /// Counts an occurrence by its columns.
    void add(const OccurrenceResult& result);
};

void reportRunCounts(const RunCounts& counts);

}  // namespace jvdevtidlib
