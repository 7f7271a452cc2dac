/// The open parameter file as C++ code reads and changes it. What fails throws an Error, whose text
/// names the parameter and gives the reason.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "error.h"

#pragma GCC visibility push(default)
namespace vuq {

/// One line of a parameter file: name,type,mode,default,min,max,"prompt".
struct Parameter {
    std::string name;
    std::string type;  ///< s, i, r, b, or f with the access that a file must allow, such as fr
    std::string mode;  ///< of the letters a, h, q and l
    std::string value;
    std::string minimum, maximum;  ///< a minimum with "|" is the list of allowed values
    std::string prompt;
    bool isUsed = false;  ///< in this run: given on the command line, asked for or set
};

/// In file order, with their current values.
std::vector<Parameter> parameters();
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
/// The number in a text that belongs to a parameter, such as an entry of its list, or a value that
/// may also be a word. Refuses what queryDouble does: anything else, and NaN.
double toDouble(const std::string& name, const std::string& text);

/// For this run and, where the parameter's mode has an "l", for the next, as vuq.h tells.
void set(const std::string& name, const std::string& value);
void set(const std::string& name, double value);

/// For programs that run command after command over one parameter file: lays what a command was
/// given over the file, by name, as the command line does for a run. First it takes off what the
/// last call laid: the old values stand again, or those learned since.
void layOver(const std::map<std::string, std::string>& values);

/// For failures that end in a status: writes the text through the error hook of vuq.h.
void reportError(const std::exception& error);
/// Writes a line through the hook for warnings, unless this run has done so before.
void warnOnce(const std::string& text);

}  // namespace vuq
#pragma GCC visibility pop
