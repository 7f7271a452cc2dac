/// The run that every standard-frame tool's main has in common.
#pragma once

#include <functional>
#include <string>

#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/release.h"

namespace toolrun {

/// Where a tool's run differs from the others'.
struct RunDifferences {
    std::string tag = zwutils::releaseTag;  ///< "$Name: tool_1_0 $"
    /// When the run itself logs the parameters in debug mode. With never it doesn't log them after
    /// an error either.
    enum class ParameterList { afterGetPar, beforeGetPar, never };
    ParameterList parameterList = ParameterList::afterGetPar;
    const char* shutDownError = "During shutdown: ";
};

/// Starts up, runs the tool's steps, and always finalize and the shut-down. What a step throws is
/// logged, after the parameter list, and gives exit status 1; then no output takes its place. In
/// debug mode nothing is caught. Returns the exit status.
int runTool(int argc, char** argv, const std::function<void()>& getPar,
            const std::function<void()>& initialize, const std::function<void()>& doWork,
            const std::function<void()>& finalize, const RunDifferences& differences = {});

}  // namespace toolrun
