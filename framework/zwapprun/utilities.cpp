// Tells the utility library the tool's name and its clobber and history settings.

#include <exception>
#include <utility>

#include "connectors.h"
#include "libzwutils_2.7/outputs.h"
#include "zwapprun.h"
#include "zwutils.h"

namespace {

// Carries a failure out of leaveUtilities, a callback without a return value, to shutDown.
int endStatus = 0;

// Runs as a callback of zovapp_initialize, after the connectors have registered theirs.
int setUpUtilities(AppData* record) {
    if (!record || record->argc == 0 || !record->argv || !record->argv[0]) return 1;
    zwutils::startRun();
    set_toolname(zwbasename(record->argv[0]));
    set_toolversion("0.0");
    if (const int status = ZWerror_init(0)) {
        ZWerror_throw(nullptr, nullptr, 0, status);
        return status;
    }
    // A setting that the parameter file lacks counts as no, whatever the record's field holds.
    zovtaq_clobpar = record->clobberset ? record->clobber : 0;
    set_history(record->historyset ? record->history : 0);
    return 0;
}

// Catches here because the caller is the application library's list of callbacks, which has no way
// to take a status or an exception from it.
void leaveUtilities(AppData* record) {
    try {
        zwutils::endRun();
    } catch (const std::exception& error) {
        endStatus = 1;
        record->printerr("shutDown", "%s\n", error.what());
    }
}

}  // namespace

// Reading resets the status, so a failure doesn't reach the next run in the same process.
int zwapprun::outputStatus() { return std::exchange(endStatus, 0); }

int zovapp_zovutils_connect(AppData* record) {
    if (!record) return 1;
    record->addinit(record, setUpUtilities);
    record->addfinalize(record, leaveUtilities);
    return 0;
}
