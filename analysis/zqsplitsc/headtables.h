#pragma once

#include "splitrun.h"

namespace zqsplitsc {

/// Sorts the table of each camera head into a file of its own.
void sortHeads(const SplitRun& run);
/// Merges them into one table, CHU123, whose rows show the state of all heads.
void mergeHeads(const SplitRun& run);

}  // namespace zqsplitsc
