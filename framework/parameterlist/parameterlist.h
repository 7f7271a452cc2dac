#pragma once

#include <string>

/// One line: the tool's name and each parameter of the open parameter file, in its order, as
/// 'name=value'.
std::string parameterList();
