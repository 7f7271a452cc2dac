/// The output of quenlor.
#pragma once

#include <string>
#include <vector>

#include "sciencearray.h"

namespace quenlor {

/// What the inputs have in common, and what describes them together.
struct Merged {
    std::vector<const ScienceArray*> arrays;  ///< ordered by their data modes
    const ScienceArray *lastGiven = nullptr, *startsLast = nullptr, *stopsFirst = nullptr;
    std::string dataMode, descriptor;
    Steps steps;  ///< rows of the same one belong together

    Window common() const { return {startsLast->startTime, stopsFirst->stopTime}; }
};

/// Throws a Failure, and leaves no file then.
void writeMerged(const std::string& name, const Merged& merged);

}  // namespace quenlor
