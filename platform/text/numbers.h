/// Numbers as texts, whatever the locale.
#pragma once

#include <charconv>
#include <iterator>
#include <string>

namespace text {

/// The shortest text that reads back as the same number of its type.
template <typename Number>
std::string shortest(Number number) {
    char text[32];
    return {text, std::to_chars(text, std::end(text), number).ptr};
}

/// With up to 15 digits, as in "1.5" and "1e-05": enough for a mission time.
inline std::string precise(double number) {
    char text[32];
    return {text, std::to_chars(text, std::end(text), number, std::chars_format::general, 15).ptr};
}

}  // namespace text
