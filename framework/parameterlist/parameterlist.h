#pragma once

#include <string>

/// A parameter's value as text, empty when there is none.
std::string currentValue(const char* name);

/// One line: the tool's name and each parameter of the open parameter file, in its order, as
/// 'name=value'.
std::string parameterList();
