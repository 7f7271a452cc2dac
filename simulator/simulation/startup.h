/// What the simulators start with: their version and parameters.
#pragma once

#include <string>

namespace simulation {

/// The date of this release, year-month-day without leading zeros.
std::string read_revision_date();

/// Replaces each component of a path that contains "$" by the environment variable that the rest of
/// it, behind its first character, names. "None" in any case becomes "none". Throws
/// std::runtime_error for a variable that isn't set and for a result that is too long.
std::string expand_env_path(const std::string& path);

/// Ends the program's use of its parameter file, which keeps the answers for the next run. When it
/// can't, a message tells; the run's results are complete all the same.
void closeParameters();

}  // namespace simulation
