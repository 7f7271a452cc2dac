/// What is said of calibration that lacks what an event needs. file is the message's first word.
#pragma once

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <string>

#include "event.h"
#include "libqorlog_1.0/report.h"
#include "libvuq_2.9/parameters.h"
#include "text/formatted.h"

namespace vendasklib {

/// How calibration tables name a part of a chip.
inline std::string partOfChip(int ccdId, int segment, int readNode) {
    return text::formatted("CCD_ID %d, SEGMENT %d, READNODE %d", ccdId, segment, readNode);
}

/// Throws where the calibration lacks a number that an event needs and whose lack its outcome
/// wouldn't show.
inline void requireNumbers(std::initializer_list<double> numbers, const char* file,
                           const Event& event) {
    const auto isMissing = [](double number) { return std::isnan(number); };
    if (std::ranges::none_of(numbers, isMissing)) return;
    qorlog::fail(std::string(file) + " file lacks a number for " +
                 partOfChip(event.ccdId, event.segment, event.readNode));
}

/// No error, as a table for one chip serves a source on it.
inline void warnOfMissingRow(const char* file, const std::string& place) {
    vuq::warnOnce(std::string(file) + " file has no row for " + place +
                  ": events there get wrong energies or grades");
}

/// findRow for the event itself, which warns where there is none.
template <typename Record>
int findRowOf(const Event& event, const Record& record, const char* file) {
    const int row = findRow(record, event.ccdId, event.segment, event.readNode);
    if (row < 0) warnOfMissingRow(file, partOfChip(event.ccdId, event.segment, event.readNode));
    return row;
}

}  // namespace vendasklib
