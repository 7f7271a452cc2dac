#pragma once

#include "splitrun.h"

namespace zqsplitsc {

/// Builds the conditions, scripts and commands of all combinations, which become active.
void prepare(SplitRun& run);
/// The lines for the selection program, which saves the events in that output.
std::string selectionScript(const Params& par, const Combination& combination,
                            const std::string& output);
/// Scripts that stay save the events where the user expects them.
void finishScripts(const SplitRun& run);

// The steps towards the event files. A combination without good time is deactivated.

void makeGoodTimes(const SplitRun& run);
void dropWithoutGoodTimes(SplitRun& run);
void selectEvents(const SplitRun& run);
void removeEmptyOutputs(SplitRun& run);
void addLiveTimes(const SplitRun& run);

}  // namespace zqsplitsc
