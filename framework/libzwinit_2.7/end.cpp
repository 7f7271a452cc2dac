#include <cstring>
#include <exception>
#include <string>

#include "initstate.h"
#include "libzwutils_2.7/outputs.h"
#include "qmb.h"
#include "zwinit.h"
#include "zwio.h"
#include "zwutils.h"

namespace {

/// After an error of the parameter interface itself its file is left as it was.
bool isParameterStatus(int status) { return status >= -3042 && status <= -3000; }

int endOutputs(int status) {
    if (status != 0) zwutils::setRunFailed();
    try {
        zwutils::endRun();
        return status;
    } catch (const std::exception& error) {
        return ZWerror_throw(error.what(), "zovtaq_close", __LINE__, FILE_NOT_CREATED);
    }
}

int saveParameters() {
    zwinit::parameterFileIsOpen = false;
    return ZWerror_throw("QMBClose failed", "zovtaq_init", 99, QMBClose(0));
}

void dumpFitsErrors() {
    const char* const rule = "--------------------------------------------------\n";
    char message[FLEN_ERRMSG];
    if (!fits_read_errmsg(message)) return;
    std::fprintf(zoverr, "Dumping CFITSIO error stack:\n%s", rule);
    do std::fprintf(zoverr, "%s\n", zwutils::withFinalNames(message).c_str());
    while (fits_read_errmsg(message));
    std::fprintf(zoverr, "%sCFITSIO error stack dump complete.\n", rule);
}

/// What tools end with after any failure; the system's error of this number would mislead.
constexpr int generalFailure = 1;

/// isTold: the failure's own message is out. The system's for that number would mislead then.
void describe(int status, bool isTold) {
    char name[ZW_MAXNAME] = "", code[ZW_MAXNAME] = "", known[ZW_MAXNAME] = "";
    int isKnown = 0;
    ZWerror_get_info(status, &isKnown, name, code, known);
    if (!isKnown && (isTold || status <= generalFailure)) return;
    const std::string message = isKnown ? known : std::strerror(status);
    if (!*name && !*code && message.empty()) return;
    std::fprintf(zoverr, "%s%sERROR%s%s%s%s\n", name, *name ? " " : "", *code ? " " : "", code,
                 message.empty() ? "" : ": ", message.c_str());
}

/// The system keeps the lowest byte alone, by which 256 would be a success.
int exitStatus(int status) { return status != 0 && status % 256 == 0 ? generalFailure : status; }

void sayGoodbye(int status) {
    char name[ZW_MAXNAME], version[ZW_MAXNAME];
    get_toolname(name);
    get_toolversion(version);
    std::fprintf(zoverr, "Task%s%s%s%s terminating with status %d\n", *name ? " " : "", name,
                 *version ? " " : "", version, status);
}

}  // namespace

int zovtaq_close(int status) {
    status = endOutputs(status);
    if (zwinit::parameterFileIsOpen && !isParameterStatus(status)) {
        const int closed = saveParameters();
        if (status == 0) status = closed;
    }
    if (status == 0 || ZWerror_dump_is_silent()) return exitStatus(status);
    dumpFitsErrors();
    const bool isTold = ZWerror_get() != 0;
    if (!isTold) ZWerror_throw(nullptr, nullptr, 0, status);
    ZWerror_dump(zoverr);
    describe(status, isTold);
    sayGoodbye(status);
    return exitStatus(status);
}
