/// The run that the older tools have in common, with their parameters as functions that throw.
///
///     int main(int argc, char** argv) {
///         return zwinitrun::runOlderTool(argc, argv, [] {
///             const std::string infile = zwinitrun::readText("infile", 127);
///             ...
///         });
///     }
#pragma once

#include <functional>
#include <string>

namespace zwinitrun {

/// What the work throws when it has told of a failure itself, with the status to end with.
struct ReportedFailure {
    int status;
};

/// Starts up, does the work and shuts down. Of other exceptions it writes the text on the error
/// stream and ends the run as att_fatal does, with status 1. Returns the exit status.
int runOlderTool(int argc, char** argv, const std::function<void()>& work);

// Parameters. A failure is a ReportedFailure with the parameter library's status.

/// At most length characters; a longer value is cut.
std::string readText(const char* name, int length);
/// Never cut: a part of a path would be another file.
std::string readFileName(const char* name);
double readNumber(const char* name);
int readWhole(const char* name);
bool readFlag(const char* name);

}  // namespace zwinitrun
