/// The run that the main functions of the mirror tools have in common.
#pragma once

#include <functional>

namespace mirrortools {

struct MirrorTool {
    const char* releaseTag;
    const char* name;  ///< first word of its errors in checkForFITSError
};

/// Starts up, runs the steps, and always finalize and the shut-down. What a step throws is logged,
/// after the parameter list, and gives exit status 1; then no output takes its place. Debug mode
/// only logs more. Returns the exit status.
int runMirrorTool(int argc, char** argv, const MirrorTool& tool,
                  const std::function<void()>& getPar, const std::function<void()>& initialize,
                  const std::function<void()>& doWork, const std::function<void()>& finalize);

}  // namespace mirrortools
