#pragma once

#include "qorfits.h"

namespace jvdwkzmerge {

/// Seconds from the zero point of the output's times to that of the added file's. Both are at their
/// occurrences. Throws where one counts in UTC, whose leap seconds nobody could tell.
double secondsBetween(qorfits::FilePtr output, qorfits::FilePtr added);

/// Makes the output's good times and headers tell of the added file's time, too. Both are at their
/// occurrences, and are left elsewhere. offset is what secondsBetween returns.
void joinTimes(qorfits::FilePtr output, qorfits::FilePtr added, double offset);

}  // namespace jvdwkzmerge
