#pragma once

#include "splitrun.h"

namespace zqsplitsc {

/// Opens the outputs. Refuses those that are there, unless clobber is set, and those that are
/// inputs.
void openOutputs(SplitRun& run);

/// Removes the temporary files at its end, if the user wants that, or else finishes them, also
/// after a failure. What can't be removed is only reported.
class CleanUp {
public:
    explicit CleanUp(const SplitRun& run) : run_(run) {}
    ~CleanUp();
    CleanUp(const CleanUp&) = delete;
    CleanUp& operator=(const CleanUp&) = delete;

private:
    const SplitRun& run_;
};

/// Adds the parameters and the checksums to the event files.
void stampOutputs(const SplitRun& run);
/// Gives all event files their names. Only then older ones are gone, also those of combinations
/// without good time.
void finishOutputs(const SplitRun& run);
/// Tells which files were written, and each combination's exposure.
void reportResults(const SplitRun& run);

}  // namespace zqsplitsc
