/*
 * Brackets a tool's steps with startUp and shutDown and turns exceptions into log messages and an
 * exit status. Each step passes through succeeds, which marks the run as failed before it logs, so
 * that shutDown knows of it when it ends the run.
 */
#include "recordrun.h"

#include <exception>
#include <stdexcept>

#include "libzwutils_2.7/outputs.h"
#include "qorlog.h"
#include "zwapprun.h"

namespace {

using Step = std::function<void()>;

void ignoreFailure() {}

// Logs the exception's text first, then calls beforeReport, then logs the status line. Only getPar
// passes a beforeReport, to put the parameter list between the two messages.
bool succeeds(const char* name, const Step& step, void (*beforeReport)() = ignoreFailure) {
    try {
        step();
        return true;
    } catch (const std::exception& error) {
        zwutils::setRunFailed();
        qorlog_err(name, "%s\n", zwutils::withFinalNames(error.what()).c_str());
    }
    beforeReport();
    qorlog_err("main", "%s returned status %d, not 0 as expected.\n", name, 1);
    return false;
}

}  // namespace

int zwapprun::runSteps(int argc, char** argv, const Step& getPar, const Step& initialize,
                       const Step& doWork, const Step& finalize) {
    AppData record{};
    bool good = startUp(argc, argv, "", &record) == 0;
    if (good) {
        // The && skips the later steps after a failure, but &= evaluates its right side
        // regardless, so finalize runs and can only turn a good result bad.
        good = succeeds("getPar", getPar, writeParametersToLog) &&
               succeeds("initialize", initialize) && succeeds("doWork", doWork);
        good &= succeeds("finalize", finalize);
    } else if (record.printerr) {  // missing when the program got no name
        record.printerr("main", "Unable to start up tool.\n");
    }
    // Reached after a failed start-up too. A bad shut-down gives 1 even if all the steps
    // succeeded.
    if (const int status = shutDown(&record)) {
        record.printerr("main", "shutDown returned status %d, not 0 as expected.\n", status);
        return 1;
    }
    return good ? 0 : 1;
}

void zwapprun::requireAll(const vuq::ParameterQueries& queries) {
    const std::vector<std::string> failed = queries.failedNames();
    // Logs all the names before throwing, so that one run shows every bad parameter.
    for (const std::string& name : failed)
        qorlog_err("getPar", "Error in parameter %s.\n", name.c_str());
    if (!failed.empty()) throw std::runtime_error("One or more parameter errors encountered.");
}
