#pragma once

#include "ccdstatus.h"
#include "libqorlog_1.0/report.h"
#include "qorfits.h"

namespace ccdstatus {

/// Binds the STATUS column to one event's flags. Throws where the column lacks room for a flag.
inline void connectStatus(qorfits::Router& row, int mode, CcdStatusFlags& flags) {
    long long width = flagCount;
    row.connectBit(mode, "STATUS", flags.bits, width);
    if (width != flagCount)
        qorlog::fail("STATUS column should have 48 bits, not " + std::to_string(width));
}

}  // namespace ccdstatus
