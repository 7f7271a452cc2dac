#pragma once

#include <string>
#include <vector>

namespace parametervalues {

/// Replaces the values by the numbers in a parameter's text, which blanks, commas, tabs and line
/// ends separate. A text without any gives no values; one with anything else throws.
void listStringsToDoubles(const std::string& text, std::vector<double>& values);

}  // namespace parametervalues
