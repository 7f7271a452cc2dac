/// What the status of the CCD's pixels means for one event.
#pragma once

#include <array>
#include <optional>

#include "pixelstatusmap.h"

namespace zrpflagpixlib {

/// What flagging needs of an event and changes in it.
struct Event {
    int ccdid = 0, segment = 0, readnode = 0;
    int actx = 0, acty = 0, rawx = 0, rawy = 0;
    int phasInner[9] = {};  ///< PHAS_INNER3X3
    int phas[9] = {}, phasMask[9] = {};
    ccdstatus::CcdStatusFlags status;
};

/// The values that a column declares legal, and the one that stands for null, which may lie among
/// them.
struct ColumnLimits {
    long long null = 0, lowest = 0, highest = 0;

    bool allow(long long value) const {
        return value != null && lowest <= value && value <= highest;
    }
};

struct FlagSettings {
    StatusWord badStatusMask = 0;             ///< flags that the user declared bad
    bool copyPhas = false;                    ///< PHAS is to be filled from PHAS_INNER3X3
    std::optional<long long> innerNull = {};  ///< null of PHAS_INNER3X3
    int phasNull = 0;
    bool resetFlags = false;  ///< flags of an earlier run are to go
};

/// Events by flag, flag n at n - 1.
using FlagTotals = std::array<int, ccdstatus::flagCount>;

/// Adds flags to an event and counts them.
void addFlags(StatusWord flags, Event& event, FlagTotals& totals);

/// Whether an event on a pixel with these flags goes to the list of bad-pixel events.
bool isListed(StatusWord pixelFlags);

/// Gives an event the flags of its pixel, which it returns and counts, and marks the bad pixels
/// around it in PHAS_MASK. The event must lie on the CCD.
StatusWord flagEvent(const PixelStatusMap& map, const FlagSettings& settings, Event& event,
                     FlagTotals& totals);

}  // namespace zrpflagpixlib
