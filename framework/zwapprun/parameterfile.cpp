// Connects the parameter library: its messages go to the record's printers between start-up and
// shut-down.

#include <cstdio>
#include <cstdlib>
#include <optional>
#include <string>

#include "connectors.h"
#include "vuq.h"
#include "zwapprun.h"

namespace {

struct Handlers {
    VuqTextHandler err, out;
    VuqLevelHandler warn, info;
};

std::optional<Handlers> earlierHandlers;
AppData* messageRecord = nullptr;
bool isOpen = false;
int closeStatus = 0;

void setHandlers(const Handlers& handlers) {
    vuq_msg_set_err_handler(handlers.err);
    vuq_msg_set_warn_handler(handlers.warn);
    vuq_msg_set_out_handler(handlers.out);
    vuq_msg_set_info_handler(handlers.info);
}

void printError(const char* text) { messageRecord->printerr("", "%s", text); }
void printLowWarning(const char* text) { vuq_msg_warn(3, text); }

void redirectMessages(AppData* record) {
    if (!earlierHandlers)
        earlierHandlers = {vuq_msg_get_err_handler(), vuq_msg_get_out_handler(),
                           vuq_msg_get_warn_handler(), vuq_msg_get_info_handler()};
    messageRecord = record;
    setHandlers({
        .err = printError,
        .out = [](const char* text) { messageRecord->printout("", "%s", text); },
        .warn = [](int level,
                   const char* text) { messageRecord->printwarn(level, "", "%s", text); },
        .info = [](int level,
                   const char* text) { messageRecord->printinfo(level, "", "%s", text); },
    });
}

void restoreMessages() {
    if (earlierHandlers) setHandlers(*earlierHandlers);
    earlierHandlers.reset();
    messageRecord = nullptr;
}

int queryLogFile(const char* name, char (*value)[ZOVAPP_MAXLOGFILE]) {
    char* text = nullptr;
    const int status = vuq_trad_query_file_name(name, &text);
    if (status == 0) std::snprintf(*value, sizeof *value, "%s", text);
    std::free(text);
    return status;
}

/// Reads a standard parameter that nobody has set yet. Without it the log or the utilities take a
/// value of their own.
template <typename Value>
void read(const char* name, int (*query)(const char*, Value*), Value* value, char* isSet) {
    if (*isSet) return;
    if (const int status = query(name, value)) {
        const std::string problem =
            status == VUQ_NO_SUCH_PARAMETER ? "vuq found no " : "vuq error reading ";
        vuq_msg_warn(3, (problem + name + " parameter.\n").c_str());
    } else {
        *isSet = 1;
    }
}

int openParameterFile(AppData* record) {
    if (!record) return 1;
    closeStatus = 0;
    redirectMessages(record);
    if (const int status = vuq_trad_init(record->argc, record->argv)) return status;
    isOpen = true;
    // A tool may do without these.
    vuq_msg_set_err_handler(printLowWarning);
    read("clobber", vuq_trad_query_bool, &record->clobber, &record->clobberset);
    read("chatter", vuq_trad_query_int, &record->chatter, &record->chatterset);
    read("logfile", queryLogFile, &record->logfile, &record->logfileset);
    read("debug", vuq_trad_query_bool, &record->debug, &record->debugset);
    read("history", vuq_trad_query_bool, &record->history, &record->historyset);
    vuq_msg_set_err_handler(printError);
    return 0;
}

void closeParameterFile(AppData* record) {
    // The log has ended, so that what goes wrong now must reach the terminal.
    restoreMessages();
    if (!record || !isOpen) return;
    isOpen = false;
    closeStatus = vuq_trad_close(1);
    if (closeStatus != 0)
        std::fprintf(stderr, "shutDown: the parameter file was not saved (VUQ status: %d).\n",
                     closeStatus);
}

}  // namespace

int parameterFileStatus() { return closeStatus; }

int zovapp_vuq_connect(AppData* record) {
    if (!record) return 1;
    if (const int status = record->addinit(record, openParameterFile)) return status;
    return record->addfinalize(record, closeParameterFile);
}
