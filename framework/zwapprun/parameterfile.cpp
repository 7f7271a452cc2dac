// Connects the parameter library: its messages go to the record's printers between start-up and
// shut-down.

#include <cstdio>
#include <optional>
#include <string>

#include "cfaces/cfaces.h"
#include "connectors.h"
#include "libvuq_2.9/parameters.h"
#include "libzwutils_2.7/outputs.h"
#include "zwapprun.h"

namespace {

struct Handlers {
    VuqTextHandler err, out;
    VuqLevelHandler warn, info;
};

// The library's handlers from before redirectMessages replaced them; empty while none are held
// back.
std::optional<Handlers> earlierHandlers;
// The record whose printers the handlers use. It is not owned, and must be set as long as those
// handlers are installed.
AppData* messageRecord = nullptr;
bool isOpen = false;
// Outlives the closing, so that parameterFileStatus can be asked after shut-down; each opening
// resets it to 0.
int closeStatus = 0;

void setHandlers(const Handlers& handlers) {
    vuq_msg_set_err_handler(handlers.err);
    vuq_msg_set_warn_handler(handlers.warn);
    vuq_msg_set_out_handler(handlers.out);
    vuq_msg_set_info_handler(handlers.info);
}

void printError(const char* text) { messageRecord->printerr("", "%s", text); }
// Stands in for printError while the standard parameters are read: a tool may lack them, so errors
// become warnings at level 3.
void printLowWarning(const char* text) { vuq_msg_warn(3, text); }

void redirectMessages(AppData* record) {
    // Saved just once until restored: a second opening would otherwise take the redirecting
    // handlers for the earlier ones.
    if (!earlierHandlers)
        earlierHandlers = {vuq_msg_get_err_handler(), vuq_msg_get_out_handler(),
                           vuq_msg_get_warn_handler(), vuq_msg_get_info_handler()};
    messageRecord = record;
    setHandlers({
        .err = printError,
        .out = [](const char* text) { messageRecord->printout("", "%s", text); },
        .warn =
            [](int level, const char* text) {
                messageRecord->printwarn(level, "", "%s", zwutils::withFinalNames(text).c_str());
            },
        .info = [](int level,
                   const char* text) { messageRecord->printinfo(level, "", "%s", text); },
    });
}

void restoreMessages() {
    if (earlierHandlers) setHandlers(*earlierHandlers);
    earlierHandlers.reset();
    messageRecord = nullptr;
}

/// Reads a standard parameter that nobody has set yet. Without it the log or the utilities take a
/// value of their own.
template <typename Answer, typename Value>
void read(const std::string& name, Answer (*query)(const std::string&), Value& value, char& isSet) {
    // A value set before stays as it is, and so does one whose query throws; isSet becomes 1 after
    // a successful query alone.
    if (isSet) return;
    try {
        value = query(name);
        isSet = 1;
    } catch (const vuq::Error& error) {
        vuq::reportError(error);
        const std::string problem =
            error.status == VUQ_NO_SUCH_PARAMETER ? "vuq found no " : "vuq error reading ";
        vuq_msg_warn(3, (problem + name + " parameter.\n").c_str());
    }
}

/// A tool may do without these.
void readStandardParameters(AppData& record) {
    read("clobber", vuq::queryBool, record.clobber, record.clobberset);
    read("chatter", vuq::queryInt, record.chatter, record.chatterset);
    // Starts with the record's text, so that the same text is copied back when the query is
    // skipped or fails.
    std::string logFile = record.logfile;
    read("logfile", vuq::queryFile, logFile, record.logfileset);
    cfaces::toTerminated(logFile, record.logfile, sizeof record.logfile);
    read("debug", vuq::queryBool, record.debug, record.debugset);
    read("history", vuq::queryBool, record.history, record.historyset);
}

int openParameterFile(AppData* record) {
    if (!record) return 1;
    closeStatus = 0;
    redirectMessages(record);
    // isOpen isn't set on failure, so closeParameterFile then puts the handlers back but saves
    // nothing.
    if (const int status = vuq_trad_init(record->argc, record->argv)) return status;
    isOpen = true;
    vuq_msg_set_err_handler(printLowWarning);
    readStandardParameters(*record);
    // From here on the library's errors are printed as errors again.
    vuq_msg_set_err_handler(printError);
    return 0;
}

void closeParameterFile(AppData* record) {
    // The log has ended, so that what goes wrong now must reach the terminal.
    restoreMessages();
    if (!record || !isOpen) return;
    // Cleared first, so that a second call closes nothing.
    isOpen = false;
    closeStatus = vuq_trad_close(1);
    if (closeStatus != 0)
        std::fprintf(stderr, "shutDown: the parameter file was not saved (VUQ status: %d).\n",
                     closeStatus);
}

}  // namespace

int zwapprun::parameterFileStatus() { return closeStatus; }

int zovapp_vuq_connect(AppData* record) {
    if (!record) return 1;
    // Without the start-up callback there is nothing to close, so a failure here leaves the other
    // one unregistered.
    if (const int status = record->addinit(record, openParameterFile)) return status;
    return record->addfinalize(record, closeParameterFile);
}
