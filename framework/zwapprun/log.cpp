// Connects the logging library, which then writes what the record's printers are given.

#include <exception>

#include "parameterlist/parameterlist.h"
#include "qorlog.h"
#include "zwapprun.h"

namespace {

// Start-up callback. Settings that the record doesn't mark as set get values here: NONE for the
// log file, chatter 3 and debug on.
int startLog(AppData* record) {
    if (!record) return 1;
    const bool named = record->argc > 0 && record->argv && record->argv[0];
    const char* logFile = record->logfileset ? record->logfile : "NONE";
    try {
        parameterlist::checkLogFile(logFile);
        qorlog::setup(named ? record->argv[0] : "", logFile,
                      record->chatterset ? record->chatter : 3,
                      record->debugset ? record->debug != 0 : true);
    } catch (const std::exception& error) {
        record->printerr("startUp", "%s\n", error.what());
        return 1;
    }
    // Switched after setup succeeds, so a failure above is still reported by the printer that the
    // record had before.
    record->printout = qorlog_out;
    record->printerr = qorlog_err;
    record->printinfo = qorlog_info;
    record->printwarn = qorlog_warn;
    return 0;
}

void endLog(AppData* record) {
    if (record) qorlog_shutdown();
}

}  // namespace

// Just registers the two callbacks; the log is set up when startLog is called.
int zovapp_qorlog_connect(AppData* record) {
    if (!record) return 1;
    record->addinit(record, startLog);
    record->addfinalize(record, endLog);
    return 0;
}
