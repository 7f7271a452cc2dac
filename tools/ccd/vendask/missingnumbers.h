#pragma once

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <string>

#include "event.h"
#include "libqorlog_1.0/report.h"

namespace vendasklib {

/// Throws where the calibration lacks a number that an event needs and whose lack its outcome
/// wouldn't show. file is for the message.
inline void requireNumbers(std::initializer_list<double> numbers, const char* file,
                           const Event& event) {
    const auto isMissing = [](double number) { return std::isnan(number); };
    if (std::ranges::none_of(numbers, isMissing)) return;
    qorlog::fail(std::string(file) + " file lacks a number for CCD_ID " +
                 std::to_string(event.ccdId) + ", SEGMENT " + std::to_string(event.segment) +
                 ", READNODE " + std::to_string(event.readNode));
}

}  // namespace vendasklib
