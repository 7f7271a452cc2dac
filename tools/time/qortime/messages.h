#pragma once

#include <source_location>

#include "clockfiles/precise.h"
#include "libqorlog_1.0/report.h"

namespace qortimelib {

/// Logs the values one after another, in debug mode only: logDetail("  Fine TI = ", ti). It is a
/// class so that the caller's place can follow any number of values.
template <typename... Values>
struct logDetail {
    explicit logDetail(const Values&... values,
                       std::source_location where = std::source_location::current()) {
        if (qorlog::isDebugging) (qorlog::logDebug(where) << ... << asText(values)) << std::endl;
    }

private:
    static clockfiles::Precise asText(double value) { return {value}; }
    template <typename T>
    static const T& asText(const T& value) {
        return value;
    }
};
template <typename... Values>
logDetail(const Values&...) -> logDetail<Values...>;

}  // namespace qortimelib
