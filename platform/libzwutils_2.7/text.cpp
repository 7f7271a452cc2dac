/*
 * Trims and compares text without copying it; the trimmed view points into the caller's characters
 * and is valid only as long as they are.
 */
#include "text.h"

#include <algorithm>
#include <cctype>

namespace {
// The unsigned parameters matter: std::toupper is undefined for negative values, which a plain
// char may hold.
bool sameLetter(unsigned char a, unsigned char b) { return std::toupper(a) == std::toupper(b); }
}  // namespace

std::string_view text::trimmed(std::string_view text) {
    const std::size_t first = text.find_first_not_of(blanks);
    if (first == text.npos) return {};
    return text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

bool text::equalNoCase(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, sameLetter);
}

std::size_t text::findNoCase(std::string_view text, std::string_view part) {
    const auto found = std::ranges::search(text, part, sameLetter);
    // An empty part also gives an empty match, but at the beginning, so it counts as found at 0.
    return found.empty() && !part.empty() ? text.npos : found.begin() - text.begin();
}
