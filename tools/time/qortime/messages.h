#pragma once

#include <iomanip>
#include <source_location>
#include <sstream>
#include <string>

#include "report.h"

/// A number for messages, with as many digits as times need.
inline std::string withDigits(double value) {
    std::ostringstream text;
    text << std::setprecision(15) << value;
    return text.str();
}

namespace qortimelib {

/// Logs the values one after another, in debug mode only: logDetail("  Fine TI = ", ti). It is a
/// class so that the caller's place can follow any number of values.
template <typename... Values>
struct logDetail {
    explicit logDetail(const Values&... values,
                       std::source_location where = std::source_location::current()) {
        if (qorlog::get_debug()) (logDebug(where) << ... << asText(values)) << std::endl;
    }

private:
    static std::string asText(double value) { return withDigits(value); }
    template <typename T>
    static const T& asText(const T& value) {
        return value;
    }
};
template <typename... Values>
logDetail(const Values&...) -> logDetail<Values...>;

}  // namespace qortimelib
