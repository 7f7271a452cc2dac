#pragma once

#include <string>
#include <vector>

namespace parametervalues {

/// The files that a parameter's value names: one, several separated by commas, or "@" and a file
/// that lists them. Throws for a value that can't be split.
std::vector<std::string> filesOf(const std::string& parameter, const std::string& value);

}  // namespace parametervalues
