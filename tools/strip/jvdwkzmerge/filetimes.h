#pragma once

#include "qorfits.h"
#include "times.h"

namespace jvdwkzmerge {

// Files are at their occurrences.

/// A file without a table of good times was good all the time.
Times readTimes(qorfits::FilePtr file);

/// Makes the output's headers and good times tell the times of both files, and leaves the files
/// elsewhere. Good times that are still counters are copied.
void writeTimes(const Times& joined, qorfits::FilePtr output, qorfits::FilePtr added);

}  // namespace jvdwkzmerge
