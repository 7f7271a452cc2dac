#pragma once

#include "testing/fitstable.h"

/// Whose table it is and how it counts time, so that several files fit together.
inline FitsTable& addMissionKeywords(FitsTable& table) {
    return table.key("TELESCOP", "QORVAN")
        .key("MJDREFI", 56658)
        .key("MJDREFF", 7.775925925925926e-04)
        .key("TIMESYS", "TT")
        .key("DATE-OBS", "2016-02-17T00:00:00");
}
