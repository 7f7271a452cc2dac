/// What is said of calibration that lacks what an event needs. file is the message's first word.
#pragma once

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <set>
#include <string>
#include <string_view>
#include <tuple>

#include "event.h"
#include "libqorlog_1.0/report.h"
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

/// Warns once for each place. No error, as a table for one chip serves a source on it. Then most
/// events come here, so that only the first one of a place makes its text.
template <typename... Numbers>
void warnOfMissingRow(const char* file, std::string (*describe)(Numbers...), Numbers... place) {
    static std::set<std::tuple<std::string_view, Numbers...>> told;
    if (told.insert({file, place...}).second)
        qorlog::logWarning(1) << file << " file has no row for " << describe(place...)
                              << ": events there get wrong energies or grades" << std::endl;
}

/// findRow for the event itself, which warns where there is none.
template <typename Record>
int findRowOf(const Event& event, const Record& record, const char* file) {
    const int row = findRow(record, event.ccdId, event.segment, event.readNode);
    if (row < 0) warnOfMissingRow(file, partOfChip, event.ccdId, event.segment, event.readNode);
    return row;
}

}  // namespace vendasklib
