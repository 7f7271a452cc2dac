#pragma once

#include <string>

#include "parameterfile.h"
#include "parameters.h"

/// Parameter values are texts; these give their meaning. What doesn't fit throws an Error that
/// names the parameter.
namespace vuq {

/// The text in the form that is kept: yes or no for a bool, an allowed value as its list spells it.
/// Tests it against the parameter's type and range. A number may be undefined, that is empty or
/// INDEF.
std::string checkedValue(const Parameter& parameter, const std::string& text);

// An undefined number throws VUQ_UNDEFINED.
bool toBool(const std::string& name, const std::string& text);
int toInt(const std::string& name, const std::string& text);
long toLong(const std::string& name, const std::string& text);  // toDouble is in parameters.h

}  // namespace vuq
