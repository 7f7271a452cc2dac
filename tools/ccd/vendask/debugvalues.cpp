/*
 * Writes labelled numbers as debug messages that carry the caller's source location instead of
 * this one.
 */
#include "debugvalues.h"

#include "libqorlog_1.0/report.h"

using qorlog::logDebug;

void vendasklib::logDebugValues(std::initializer_list<DebugValue> values,
                                std::source_location where) {
    for (const auto& [label, value] : values) logDebug(where) << label << value << std::endl;
}
