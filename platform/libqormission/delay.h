/// Delays between what a clock says and when it was so, one or two for each system.
///
/// The delay file's first table, or the one that its name selects, has a row for each change:
///
///     SYSTEM           the system's name, such as JVD
///     TIME             mission time from which the row holds, s
///     DELAY1, DELAY2   s, to be added to the time; the second for the system's second unit
#pragma once

#include <string>

#pragma GCC visibility push(default)
namespace qormission::delay {

/// Throws when the file has no row for the system at that time. An undefined delay is NaN: systems
/// with one unit do without the other's.
void loadAndGet(const std::string& file, const std::string& system, double time, double& delay1,
                double& delay2);

}  // namespace qormission::delay
#pragma GCC visibility pop
