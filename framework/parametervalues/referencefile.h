#pragma once

#include <string>

namespace parametervalues {

/// The value itself or, where it is REFDATA in any letter case, the path of the named file in the
/// folder that the environment variable ZEMP_DATA tells.
std::string findReferenceFile(const std::string& value, const std::string& name);

}  // namespace parametervalues
