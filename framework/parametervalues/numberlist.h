#pragma once

#include <string>
#include <vector>

namespace parametervalues {

/// Replaces the values by the numbers in a parameter's text, which blanks, commas, tabs and line
/// ends separate. A text without any gives no values; one with anything else throws.
void listStringsToDoubles(const std::string& text, std::vector<double>& values);

/// The number in a text parameter that may also hold a word. Throws as vuq::toDouble does.
double numberOf(const std::string& parameter, const std::string& text);
/// The same without what is behind its point, for whole numbers that an int can hold.
int wholeNumberOf(const std::string& parameter, const std::string& text);
/// An entry of a parameter's list, where an empty one counts as 0.
double entryOf(const std::string& parameter, const std::string& text);

}  // namespace parametervalues
