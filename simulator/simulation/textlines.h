/// Text files of lines and numbers.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace simulation {

/// How long lines and names may be. Longer ones are refused, never cut.
inline constexpr std::size_t mostCharacters = 299;

/// Lines may end as in DOS. Throws a Failure for a file that can't be read and for a line that is
/// too long.
std::vector<std::string> readLines(const std::string& path);
/// The lines whose first character that isn't blank is none of "!", "#", "@" or a letter. The debug
/// flag reports how many there are.
std::vector<std::string> readDataLines(const std::string& path, bool debug);

bool startsWithNoCase(std::string_view text, std::string_view start);
std::string withoutBlanks(std::string_view text);  ///< tabs stay
std::vector<std::string_view> split(std::string_view text, std::string_view separators);

// What a text starts with; 0 where that is no finite number. Exponents may have a D.
double leadingNumber(std::string_view text);
int leadingInteger(std::string_view text);

/// Whether leadingNumber takes all of a text.
bool isNumber(std::string_view text);

}  // namespace simulation
