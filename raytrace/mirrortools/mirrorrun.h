/// The run that the main functions of the mirror tools have in common.
#pragma once

#include <functional>

namespace mirrortools {

/// Starts up, runs the steps, and always finalize and the shut-down. What a step throws is logged,
/// after the parameter list, and gives exit status 1; then no output takes its place. Debug mode
/// only logs more. Errors in checkForFITSError begin with the name. Returns the exit status.
int runMirrorTool(int argc, char** argv, const char* name, const std::function<void()>& getPar,
                  const std::function<void()>& initialize, const std::function<void()>& doWork,
                  const std::function<void()>& finalize);

}  // namespace mirrortools
