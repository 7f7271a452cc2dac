#pragma once

#include <initializer_list>
#include <source_location>

namespace vendasklib {

struct DebugValue {
    template <typename Number>
    DebugValue(const char* text, Number number) : label(text), value(number) {}

    const char* label;
    double value;
};

/// One debug message a value, its label first. For code that runs for each event: test
/// qorlog::get_debug() before the call.
void logDebugValues(std::initializer_list<DebugValue> values,
                    std::source_location where = std::source_location::current());

}  // namespace vendasklib
