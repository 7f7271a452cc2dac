#pragma once

#include <iomanip>
#include <sstream>
#include <string>

/// A number for messages, with as many digits as times need.
inline std::string withDigits(double value) {
    std::ostringstream text;
    text << std::setprecision(15) << value;
    return text.str();
}
