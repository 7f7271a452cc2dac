/// Names and values in texts, compared and cut.
#pragma once

#include <algorithm>
#include <cctype>
#include <string>
#include <string_view>

namespace text {

inline constexpr std::string_view blanks = " \t\r\n";

/// Without the blanks at both ends.
inline std::string_view trimmed(std::string_view text) {
    const std::size_t first = text.find_first_not_of(blanks);
    if (first == text.npos) return {};
    return text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

inline bool isSameLetter(unsigned char a, unsigned char b) {
    return std::toupper(a) == std::toupper(b);
}

/// Whether two texts are equal but for the case of letters.
inline bool isEqualNoCase(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, isSameLetter);
}

/// Where part begins in text, whatever the case of letters; npos when it doesn't occur.
inline std::size_t findNoCase(std::string_view text, std::string_view part) {
    const auto found = std::ranges::search(text, part, isSameLetter);
    return found.empty() && !part.empty() ? text.npos : found.begin() - text.begin();
}

inline std::string upperCase(std::string_view text) {
    std::string capitals(text);
    for (char& letter : capitals)
        letter = static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
    return capitals;
}

/// Whether a value says that there is none, such as no file. An empty one doesn't say so.
inline bool isNone(std::string_view value) { return isEqualNoCase(value, "NONE"); }

}  // namespace text
