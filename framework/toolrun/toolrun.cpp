/*
 * Drives a tool through start-up, its four steps, the placing of outputs and shut-down, and turns
 * the outcome into an exit status. In a normal run the parts go through succeeds, so an error in
 * one doesn't keep the later ones from running; in debug mode they are called directly.
 */
#include "toolrun.h"

#include <iostream>

#include "libzwutils_2.7/outputs.h"
#include "qorapp.h"
#include "step.h"

namespace {

using Step = std::function<void()>;
using enum toolrun::RunDifferences::ParameterList;

/// The parameter file may hold a tool's results, so a run that can't save it has failed.
bool shutDown() {
    const int status = qorapp::shutDown();
    if (status == 0) return true;
    // The log has ended.
    std::cerr << qorlog::GetExecName()
              << ": ERROR: the parameter file was not saved (VUQ status: " << status << ")"
              << std::endl;
    return false;
}

}  // namespace

int toolrun::runTool(int argc, char** argv, const Step& getPar, const Step& initialize,
                     const Step& doWork, const Step& finalize, const RunDifferences& differences) {
    if (const int status = qorapp::startUp(argc, argv, differences.tag)) {
        std::cerr << "Unable to start up tool." << std::endl;
        return status;
    }
    const auto list = differences.parameterList;
    if (qorlog::get_debug()) {
        if (list == beforeGetPar) qorapp::writeParametersToLog();
        getPar();
        if (list == afterGetPar) qorapp::writeParametersToLog();
        initialize();
        doWork();
        finalize();
        zwutils::endRun();
        return shutDown() ? 0 : 1;
    }
    bool good = succeeds(
        [&] {
            getPar();
            initialize();
            doWork();
        },
        "During main: ",
        [&] {
            if (list != never) qorapp::writeParametersToLog();
        });
    // &= evaluates its right side even when good is already false, so finalize runs after a failed
    // step.
    good &= succeeds(finalize, "During finalize: ");
    // Comes after finalize, so that an error there still holds the outputs back.
    good &= succeeds(zwutils::endRun, "During finalize: ");
    bool saved = false;
    // shutDown tells a failed save by its result, not by throwing, so succeeds alone would miss
    // it.
    good &= succeeds([&] { saved = shutDown(); }, differences.shutDownError);
    return good && saved ? 0 : 1;
}
