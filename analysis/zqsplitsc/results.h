#pragma once

#include "splitrun.h"

namespace zqsplitsc {

/// Refuses outputs that are there, unless clobber is set, and those that are inputs.
void checkOutputs(const SplitRun& run);
void removeOldOutputs(const SplitRun& run);

/// Removes the temporary files. What can't be removed is only reported.
void cleanUp(const SplitRun& run);
/// Adds the parameters and the checksums to the event files.
void stampOutputs(const SplitRun& run);
/// Tells which files were written, and each combination's exposure.
void reportResults(const SplitRun& run);

}  // namespace zqsplitsc
