#pragma once

#include <stdexcept>
#include <string>

#include "qorfits.h"

namespace qorfits {

/// Throws unless each row of the column holds so many values. A shorter cell would leave the rest
/// of the array that it is read into as it was.
inline void checkLength(qorfits::FilePtr table, const std::string& column, long long length) {
    const long long found = qorfits::columnLength(table, column);
    if (found != length)
        throw std::runtime_error("Column " + column + " of " + qorfits::fileName(table) +
                                 " should hold " + std::to_string(length) + " values a row, not " +
                                 std::to_string(found));
}

}  // namespace qorfits
