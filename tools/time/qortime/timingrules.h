#pragma once

#include "extensionkind.h"

namespace qortimelib {

/// What refines the mission clock's counter.
enum class FineTime { none, oneBoard, boards, ccdFrames, ccdWindows };
/// Which of a system's two delays counts.
enum class Delay { none, first, second, byBoard };
/// What a row has besides TIME.
enum class Second { none, housekeepingStop, stop, trigger };

/// How the rows of an extension get their times.
struct TimingRules {
    FineTime fineTime = FineTime::none;
    Delay delay = Delay::none;
    Second second = Second::none;
    bool isMetrology = false;
    const char* delayed = "";  ///< what debug texts call the times that are delayed
};

TimingRules rulesOf(const ExtensionKind& kind);

}  // namespace qortimelib
