#pragma once

#include <map>
#include <string>
#include <vector>

struct ProgramResult {
    int status = 0;  ///< exit status; a signal's negative number
    std::string out, err;
};

/// Runs a program of this build, or another by its whole path, in the given folder, where its
/// parameter file stays, and waits for it. Nothing is prompted for. Arguments are name=value;
/// environment entries are added to those of the test; input is what the program finds on its
/// standard input.
ProgramResult runProgram(const std::string& name, const std::string& folder,
                         const std::vector<std::string>& arguments,
                         const std::map<std::string, std::string>& environment = {},
                         const std::string& input = "");

/// The build's table of all leap seconds.
std::string leapSecondFile();

/// Arguments with the changes, each in place of the one for the same parameter: two values for one
/// are an error.
std::vector<std::string> withChanges(std::vector<std::string> arguments,
                                     const std::vector<std::string>& changes);
