#pragma once

#include <map>
#include <string>
#include <vector>

#include "error.h"

namespace vuq {

/// The folders that may hold parameter files.
struct SearchPath {
    std::vector<std::string> user, system;
};

/// Reads PFILES, "USER:USER;SYSTEM:SYSTEM". Where it names none, the user's folder is ~/pfiles and
/// the system's is pfiles/ beside the running program's folder.
SearchPath searchPath();

/// The path of the user's NAME.par. It is made from the system's on first use, and again when the
/// system's is newer, then with the values that the user's has learned, or has parameters of other
/// names or types, then with all values. Where the system's folders lack it, the one beside the
/// running program's folder serves, whose date doesn't count.
std::string provideUserFile(const std::string& program, const SearchPath& folders);

std::string readFile(const std::string& path);

/// Sets values in a parameter file. Other programs see the old file or the new one, never a part,
/// and what they changed in the meantime is kept.
void updateFile(const std::string& path, const std::map<std::string, std::string>& values);

/// Tells of a file that can't be written by a run that can do without.
void warnOf(const Error& failure);

}  // namespace vuq
