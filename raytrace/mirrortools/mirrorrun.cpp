/*
 * Runs a command-line tool made of four steps and turns the outcome into an exit code. After the
 * start-up come the parameters, the preparation and the work, then the final step and the
 * shut-down. A failed start-up skips the four steps but not the shut-down, and the exit code is 0
 * only when all of them succeed.
 */
#include "mirrorrun.h"

#include "fitscheck.h"
#include "libqorlog_1.0/report.h"
#include "toolrun/step.h"
#include "zwapprun/zwapprun.h"

using qorlog::logDebug;

namespace mirrortools {
namespace {

using Step = std::function<void()>;

bool runSteps(const Step& getPar, const Step& initialize, const Step& doWork,
              const Step& finalize) {
    const auto calculate = [&] {
        if (qorlog::get_debug()) logDebug() << "Entering debug mode." << std::endl;
        getPar();
        if (qorlog::get_debug()) writeParametersToLog();
        initialize();
        doWork();
    };
    const bool calculated = toolrun::succeeds(calculate, "During main: ", writeParametersToLog);
    // finalize stands first so that it runs after a failure too; with calculated in front, &&
    // would skip it.
    return toolrun::succeeds(finalize, "During finalize: ") && calculated;
}

}  // namespace

int runMirrorTool(int argc, char** argv, const char* name, const Step& getPar,
                  const Step& initialize, const Step& doWork, const Step& finalize) {
    // Set before the start-up, so that FITS errors from then on begin with this tool's name.
    nameInFITSErrors(name);
    AppData record{};
    bool good = false;
    if (const int status = startUp(argc, argv, "", &record))
        qorlog_err("main", "startUp returned status %d, not 0 as expected.\n", status);
    else
        good = runSteps(getPar, initialize, doWork, finalize);
    if (const int status = shutDown(&record)) {
        record.printerr("main", "shutDown returned status %d, not 0 as expected.\n", status);
        good = false;
    }
    return good ? 0 : 1;
}

}  // namespace mirrortools
