/// For the tools here that call CFITSIO beside the table library.
#pragma once

#include <fitsio.h>

#include <string>

#include "libqorlog_1.0/report.h"

namespace fitscheck {

/// Throws unless a status is 0. what says what was tried, on which file.
inline void check(int status, const std::string& what,
                  std::source_location where = std::source_location::current()) {
    if (status == 0) return;
    char text[FLEN_STATUS] = "";
    fits_get_errstatus(status, text);
    qorlog::fail(what + ": " + text, where);
}

}  // namespace fitscheck
