/// The run that the older tools have in common, with their parameters as functions that throw.
///
///     int main(int argc, char** argv) {
///         return runOlderTool(argc, argv, [] {
///             const std::string infile = readText("infile", 127);
///             ...
///         });
///     }
#pragma once

#include <functional>
#include <string>

/// Starts up, does the work and shuts down. What the work throws is written on the error stream;
/// the run then ends as att_fatal ends it, with status 1. Returns the exit status.
int runOlderTool(int argc, char** argv, const std::function<void()>& work);

// Parameters. A failure has been reported when these throw; the run ends with its status.

/// At most length characters; a longer value is cut.
std::string readText(const char* name, int length);
double readNumber(const char* name);
int readWhole(const char* name);
bool readFlag(const char* name);
