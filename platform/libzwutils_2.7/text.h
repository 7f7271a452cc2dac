#pragma once

#include <string_view>

/// Small helpers for names and lists in text.
namespace text {

inline constexpr std::string_view blanks = " \t\r\n";

std::string_view trimmed(std::string_view text);
bool equalNoCase(std::string_view a, std::string_view b);
/// Where part begins in text, without regard to case; npos when it doesn't occur.
std::size_t findNoCase(std::string_view text, std::string_view part);

}  // namespace text
