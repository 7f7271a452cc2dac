#pragma once

#include <string>

namespace parameterlist {

/// Logs the parameters of the open parameter file, in its order, on one line behind the tool's
/// name, each as 'name=value'.
void logParameterList();

/// Throws when the log would be written into a file that another parameter names.
void checkLogFile(const std::string& logFile);

}  // namespace parameterlist
