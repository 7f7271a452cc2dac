// Connects the logging library, which then writes what the record's printers are given.

#include "qorlog.h"
#include "zwapprun.h"

namespace {

int startLog(AppData* record) {
    if (!record) return 1;
    const bool named = record->argc > 0 && record->argv && record->argv[0];
    const char* logFile = record->logfileset ? record->logfile : "NONE";
    const int status = qorlog_setup(named ? record->argv[0] : "", logFile,
                                    record->chatterset ? record->chatter : 3,
                                    record->debugset ? record->debug : 1);
    if (status != 0) {
        record->printerr("startUp", "can't write the log file %s\n", logFile);
        return status;
    }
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

int zovapp_qorlog_connect(AppData* record) {
    if (!record) return 1;
    record->addinit(record, startLog);
    record->addfinalize(record, endLog);
    return 0;
}
