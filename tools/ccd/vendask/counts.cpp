/*
 * Writes the tallies to the log as labelled lines, in the order of a fixed table that pairs
 * counters with labels. Its lines appear even when a count is 0, but the one for missing video
 * temperatures appears only when there is something to tell.
 */
#include "counts.h"

#include <utility>

#include "libqorlog_1.0/report.h"

using qorlog::logInfo;

void vendasklib::Counts::log() const {
    // The order here, not that of the enum, is the order in the log. A new counter without an
    // entry is counted but not shown. The labels are padded to one width so that the numbers line
    // up.
    static constexpr std::pair<Counter, const char*> lines[] = {
        {read, "  Number of events read:                   "},
        {processed, "  Number successfully processed:           "},
        {nulls, "  Number filled with NULLs:                "},
        {badProcStatus, "    bad PROC_STATUS:                       "},
        {nullTime, "    TIME=NULL:                             "},
        {belowEventThreshold, "    PHAS[0] < event threshold:             "},
        {badCcdId, "    CCD_ID out of range:                   "},
        {badSegment, "    SEGMENT out of range:                  "},
        {badReadNode, "    READNODE out of range:                 "},
        {badRawx, "    RAWX out of range:                     "},
        {badActy, "    ACTY out of range:                     "},
        {nullAdcAve, "    ADCAVE = NULL:                         "},
        {nullStartColumn, "    input startcol = NULL:                 "},
        {belowMinimum, "    PHAS[0-8] < par.negativeph:            "},
        {nullFromEvenOdd, "    NULL set by even/odd correction:       "},
        {nullFromChargeTrail, "    NULL set by charge trail correction:   "},
        {nullFromCti, "    NULL set by CTI correction:            "},
        {nullFromGrading, "    NULL set by grade/PHA calculation:     "},
        {nullFromGain, "    NULL set by gain (PHA->PI) correction: "},
    };
    logInfo(2) << "Number of events with special status:      " << std::endl;
    for (const auto& [counter, label] : lines) logInfo(2) << label << counts_[counter] << std::endl;
    // Their pulse heights are a little off.
    if (const long long count = counts_[noVideoTemperature])
        logInfo(2) << "  no video temperature: " << count << std::endl;
}
