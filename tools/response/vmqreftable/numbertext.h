#pragma once

#include <cstdio>
#include <string>

namespace vmqreftable {

/// With up to 15 digits, as in "1.5" and "1e-05".
inline std::string toString(double value) {
    char text[32];
    std::snprintf(text, sizeof text, "%.15g", value);
    return text;
}

/// A group's or material's number in the names of columns and keywords.
inline std::string twoDigits(size_t number) {
    return (number < 10 ? "0" : "") + std::to_string(number);
}

}  // namespace vmqreftable
