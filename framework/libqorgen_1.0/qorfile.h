/// File names and tests. A leading "!" of a name says that the file may be overwritten.
#pragma once

#include <string>

#pragma GCC visibility push(default)
namespace qorgen {

bool isFileClobbered(const std::string& name, bool clobber);
std::string stripBang(const std::string& name);
/// The name with exactly one "!", or without it when overwrite is false.
std::string addBang(const std::string& name, bool overwrite);

/// True for a symbolic link, too, whatever it leads to.
bool fileExists(const std::string& name);
/// Whether both names lead to one existing file.
bool filePathsEquivalent(const std::string& first, const std::string& second);
bool filePathSymbolic(const std::string& name, bool throwOnError);

/// The path of a reference-data file when value is "REFDATA", in any case, and the file is there;
/// else value itself.
std::string getRefDataPath(const std::string& value, const std::string& file);

}  // namespace qorgen
#pragma GCC visibility pop
