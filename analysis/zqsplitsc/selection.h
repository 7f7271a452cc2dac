#pragma once

#include "splitrun.h"

namespace zqsplitsc {

/// Builds the conditions, scripts and commands of all combinations, which become active.
void prepare(SplitRun& run);
/// The lines for the selection program.
std::string selectionScript(const Params& par, const Combination& combination, int process);

// The steps towards the event files. A combination without good time is deactivated.

void makeGoodTimes(const SplitRun& run);
void dropWithoutGoodTimes(SplitRun& run);
void selectEvents(const SplitRun& run);
void removeEmptyOutputs(SplitRun& run);
void addLiveTimes(const SplitRun& run);

}  // namespace zqsplitsc
