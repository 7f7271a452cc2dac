/// Start-up, shut-down and parameters of the standard-frame tools. toolrun.h has the run around
/// them.
#pragma once

#include <string>

#pragma GCC visibility push(default)
namespace qorapp {

/// Opens the parameter file, starts the log and makes the clobber, buffer and history settings
/// known to all libraries. Standard parameters that can't be used are repaired for this run.
/// tag, "$Name: tool_1_0 $", holds the tool's version. Returns 0 or the status of what
/// failed.
int startUp(int argc, char** argv, const std::string& tag);
/// Ends the run as outputs.h tells, saves the parameter file and ends the log. Returns 0, or the
/// parameter library's status when the file could not be saved.
int shutDown();

// A status word for the tool's own use: the first value other than 0 stays until the reset.
int getStatus();
int setStatus(int status);
void resetStatus();

// These prompt where the parameter's mode asks for it, so that the order of calls is the order of
// prompts. They throw when there is no such parameter or its value is not of the type or range.
std::string getParString(const std::string& name);
bool getParBool(std::string name);
int getParInt(std::string name);
double getParDouble(std::string name);

// The same, but a failure is logged, sets ok to false and gives an empty text, false or 0. They
// never set ok to true.
std::string getParString_warn(const std::string& name, bool& ok);
bool getParBool_warn(const std::string& name, bool& ok);
int getParInt_warn(const std::string& name, bool& ok);
double getParDouble_warn(const std::string& name, bool& ok);

/// The error text for a parameter and the status that its query returned.
std::string reportGetParErr(const std::string& name, int status);

/// Logs all parameters with their current values.
void writeParametersToLog();

}  // namespace qorapp
#pragma GCC visibility pop
