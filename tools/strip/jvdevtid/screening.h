#pragma once

#include "jvdwkzevtid.h"
#include "runcounts.h"

namespace jvdevtidlib {

struct ScreeningRules {
    bool rejectbgo = false, skipreco = false;  ///< the parameters
    int fullReadout = 0;                       ///< what badpix::loadThreshold gives
};

bool hasHitpatFlag(const jvdwkzevtid::SFFRowData& row);
bool hasFastbgoFlag(const jvdwkzevtid::SFFRowData& row);

/// True for an occurrence that isn't to be reconstructed. It is counted, and its result complete.
bool screenOut(const jvdwkzevtid::SFFRowData& row, const ScreeningRules& rules,
               OccurrenceResult& result, RunCounts& counts);

}  // namespace jvdevtidlib
