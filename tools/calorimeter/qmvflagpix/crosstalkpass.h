#pragma once

#include "crosstalk.h"
#include "pixelmap.h"
#include "qorfits.h"

namespace qmvflagpix {

/// Flags the events that coincide with others. The second pass looks for electrical cross-talk
/// only, for which it has flags and columns of its own.
void process_crosstalk(qorfits::FilePtr events, const CrosstalkRules& rules, bool ckrisetime,
                       bool dtflag, int pass, const qmvpixelmap::DataType& map);

}  // namespace qmvflagpix
