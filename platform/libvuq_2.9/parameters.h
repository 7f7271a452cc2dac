/// The open parameter file as C++ code reads and changes it. What fails throws an Error, whose text
/// names the parameter and gives the reason.
#pragma once

#include <string>
#include <vector>

#include "error.h"

#pragma GCC visibility push(default)
namespace vuq {

/// In file order.
std::vector<std::string> names();
/// The value as it stands; never prompts.
std::string text(const std::string& name);

// Queries prompt where the parameter's mode asks for it. A number left undefined throws
// VUQ_UNDEFINED.
std::string queryText(const std::string& name);
std::string queryFile(const std::string& name);
bool queryBool(const std::string& name);
int queryInt(const std::string& name);
long queryLong(const std::string& name);
double queryDouble(const std::string& name);

/// For this run and, where the parameter's mode has an "l", for the next, as vuq.h tells.
void set(const std::string& name, const std::string& value);
void set(const std::string& name, double value);

/// For failures that end in a status: writes the text through the error hook of vuq.h.
void reportError(const std::exception& error);

}  // namespace vuq
#pragma GCC visibility pop
