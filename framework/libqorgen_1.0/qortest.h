/// What verification programs report with.
#pragma once

#include <list>
#include <string>

#pragma GCC visibility push(default)
namespace qorgen {

/// The outcome of one case.
struct LocalVars {
    std::string title;
    std::string detail;  ///< may be empty
    std::list<std::string> notes;
    bool passed = false;
};

void testReport(const LocalVars& test);
/// Writes whether all passed and returns the test status.
int finalReport();

// The test status is 0 while all is well. The first other value stays until the reset.
int getTestStatus();
int setTestStatus(int status);
void resetTestStatus();

/// Whether a and b differ by at most the tolerance: relative to their mean, or absolute when one of
/// them is 0.
bool isEqual(double a, double b, double tolerance);

}  // namespace qorgen
#pragma GCC visibility pop
