/*
 * Decides whether an event is fit for processing, before any correction touches it. acceptEvent()
 * runs the checks in a fixed order and stops at the first group that fails: processing status,
 * time, event threshold, legal columns together with start values, and minimum pulse height. The
 * helpers log what they find. Those that can find several faults in one event count them too,
 * while acceptEvent() counts the single ones and sets the status flags.
 */
#include "rejection.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "libqorlog_1.0/report.h"

using qorlog::logRow;

namespace vendasklib {
namespace {

/// A column whose value must be legal.
struct LegalRange {
    // Pointers to members let one loop check different columns against different keywords.
    int Event::* value;
    long long Keywords::* lowest;
    long long Keywords::* highest;
    long long Keywords::* null;
    Counts::Counter counter;
    const char* message;

    bool holds(const Event& event, const Keywords& keywords) const {
        // The limits are inclusive and the null is tested apart from them, because it may lie
        // between them.
        const int found = event.*value;
        return found >= keywords.*lowest && found <= keywords.*highest && found != keywords.*null;
    }
};

// This range and the next have names because isBelowEventThreshold() needs them ahead of the loop
// over the table.
constexpr LegalRange ccdIdRange{&Event::ccdId,         &Keywords::m_minCcdid,
                                &Keywords::m_maxCcdid, &Keywords::m_nullCcdid,
                                Counts::badCcdId,      "CCD_ID out of range at row  "};
constexpr LegalRange segmentRange{&Event::segment,         &Keywords::m_minSegment,
                                  &Keywords::m_maxSegment, &Keywords::m_nullSegment,
                                  Counts::badSegment,      "SEGMENT out of range at row "};
constexpr LegalRange legalRanges[] = {
    ccdIdRange,
    segmentRange,
    {&Event::readNode, &Keywords::m_minReadnode, &Keywords::m_maxReadnode,
     &Keywords::m_nullReadnode, Counts::badReadNode, "READNODE out of range at row "},
    {&Event::rawx, &Keywords::m_minRawx, &Keywords::m_maxRawx, &Keywords::m_nullRawx,
     Counts::badRawx, "RAWX out of range at row "},
    {&Event::acty, &Keywords::m_minActy, &Keywords::m_maxActy, &Keywords::m_nullActy,
     Counts::badActy, "ACTY out of range at row "},
};

void reportSkipped(const std::string& reason, long long row) {
    logRow() << reason << row << ". Skipping event.\n";
}

bool isBelowEventThreshold(const EventRow& row, const Keywords& keywords) {
    const Event& event = row.event;
    // CCD and segment select the threshold, so an illegal one could index outside the array. False
    // doesn't accept such an event: isLegal() refuses it later.
    if (!ccdIdRange.holds(event, keywords) || !segmentRange.holds(event, keywords)) return false;
    const int threshold = keywords.m_eventThresholds[event.segmentIndex()];
    // A centre equal to the threshold passes. PHAS is compared even if processing starts from
    // another column.
    if (row.phas[0] >= threshold) return false;
    reportSkipped("PHAS is below event threshold at row ", row.number);
    logRow() << "PHAS[0] " << row.phas[0] << " < " << threshold << '\n';
    return true;
}

bool isLegal(const EventRow& row, const Keywords& keywords, Counts& counts) {
    bool legal = true;
    // Goes on after a failure, so an event with a bad RAWX and a bad ACTY adds to both counters.
    for (const LegalRange& range : legalRanges) {
        if (range.holds(row.event, keywords)) continue;
        reportSkipped(range.message, row.number);
        counts.add(range.counter);
        legal = false;
    }
    if (row.event.adcAve == keywords.m_nullAdcave) {
        reportSkipped("ADCAVE is null at row ", row.number);
        counts.add(Counts::nullAdcAve);
        legal = false;
    }
    return legal;
}

// Nine pixels are checked, or a single value when starting from PHA. Each bad one adds to the
// counter, so one event can raise it by nine.
bool hasStartValues(const EventRow& row, const Params& par, Stage start, const Keywords& keywords,
                    Counts& counts) {
    const double* values = valuesOf(row, start);
    const int count = start == Stage::pha ? 1 : 9;
    bool complete = true;
    for (int i = 0; i < count; ++i) {
        // Where the column's null is NaN, the comparison is true for whatever value, and only
        // isnan finds the nulls.
        if (values[i] != keywords.m_nullStartcol && !std::isnan(values[i])) continue;
        const std::string element = count > 1 ? "[" + std::to_string(i) + "]" : "";
        reportSkipped(par.startcol + element + " bad at row", row.number);
        counts.add(Counts::nullStartColumn);
        complete = false;
    }
    return complete;
}

bool isBelowMinimum(const EventRow& row, int minimum) {
    // Written as a negation because NaN fails each comparison: ph < minimum would let it pass. A
    // value equal to the minimum is accepted.
    const auto below = [minimum](double ph) { return !(ph >= minimum); };  // or undefined
    const auto count = std::count_if(row.phas.begin(), row.phas.begin() + 9, below);
    // One message for each low pixel, though the event is counted once.
    for (int i = 0; i < count; ++i)
        logRow() << "PHAS below minimum pha threshold at row " << row.number
                 << " Skipping event.\n";
    return count > 0;
}

}  // namespace

bool acceptEvent(EventRow& row, const Params& par, Stage start, const Keywords& keywords,
                 Counts& counts) {
    if (!row.usable) {
        reportSkipped("PROC_STATUS false at row ", row.number);
        counts.add(Counts::badProcStatus);
        return false;
    }
    if (row.timeIsNull) {
        reportSkipped("TIME is NULL at row ", row.number);
        counts.add(Counts::nullTime);
        // The video temperature is looked up by time, so an event without one gets the flag of the
        // temperature.
        row.status.set(ccdstatus::videoTemperatureOutOfRange);
        return false;
    }
    if (isBelowEventThreshold(row, keywords)) {
        counts.add(Counts::belowEventThreshold);
        row.status.set(ccdstatus::belowEventThreshold);
        return false;
    }
    // Evaluated before the condition below, so that both checks log and count their faults even if
    // the other fails too.
    const bool legal = isLegal(row, keywords, counts);
    if (!hasStartValues(row, par, start, keywords, counts) || !legal) {
        row.status.set(ccdstatus::nullCorrection);
        return false;
    }
    if (isBelowMinimum(row, par.negativeph)) {
        // Leaves row.status as it is, like the check of PROC_STATUS.
        counts.add(Counts::belowMinimum);
        return false;
    }
    return true;
}

}  // namespace vendasklib
