/// The run that tools with an application record have in common.
#pragma once

#include <functional>

#include "libvuq_2.9/parameterqueries.h"

namespace zwapprun {

/// Starts up, runs getPar, initialize and doWork up to the first that throws, and always finalize
/// and the shut-down. What a step throws is logged under its name; then no output takes its place.
/// Returns the exit status.
int runSteps(int argc, char** argv, const std::function<void()>& getPar,
             const std::function<void()>& initialize, const std::function<void()>& doWork,
             const std::function<void()>& finalize);

/// Throws when a parameter couldn't be read, after an error message for each.
void requireAll(const vuq::ParameterQueries& queries);

}  // namespace zwapprun
