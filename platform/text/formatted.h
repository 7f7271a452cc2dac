/// Texts as printf writes them, of any length.
#pragma once

#include <cstdarg>
#include <cstdio>
#include <string>

namespace text {

/// For functions that take a format and its values themselves.
inline std::string formattedList(const char* format, std::va_list values) {
    std::va_list again;
    va_copy(again, values);
    std::string text(std::vsnprintf(nullptr, 0, format, again), '\0');
    va_end(again);
    std::vsnprintf(text.data(), text.size() + 1, format, values);
    return text;
}

__attribute__((format(printf, 1, 2))) inline std::string formatted(const char* format, ...) {
    std::va_list values;
    va_start(values, format);
    std::string text = formattedList(format, values);
    va_end(values);
    return text;
}

}  // namespace text
