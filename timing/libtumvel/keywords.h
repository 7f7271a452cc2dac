#pragma once

#include <string>

#include "fitscalls/fitscalls.h"
#include "tumvel.h"

namespace tumvel {

/// A keyword of the current HDU as text; empty when it is missing.
inline std::string keywordText(fitsfile* file, const std::string& key) {
    return fitscalls::readKey<std::string>(file, key).value_or("");
}

/// Takes the span of a file's good times from their rows: where a file was cut from a longer one,
/// TSTART and TSTOP may still be that one's. Without any, the file keeps that span, but none of its
/// rows.
int keepToGoodTimes(fitsfile* fits, timing_file& file, int* status);

}  // namespace tumvel
