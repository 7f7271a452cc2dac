/*
 * Brings a tool up in a fixed order: its name, the streams and error stack, the parameter file,
 * then the standard parameters, whose values go into global variables. A failure of the streams
 * doesn't keep the parameter file from being opened, but it is the status returned. The standard
 * parameters are read only when the file opened well.
 */
#include <algorithm>

#include "initstate.h"
#include "libvuq_2.9/parameters.h"
#include "libzwutils_2.7/outputs.h"
#include "qmb.h"
#include "zwinit.h"
#include "zwio.h"
#include "zwutils.h"

bool zwinit::parameterFileIsOpen = false;

namespace {

int logError(char* message) {
    std::fprintf(zoverr, "%s\n", message);
    return 0;
}

int startStreams() {
    const int streams = ZWIO_init();
    ZWerror_throw(nullptr, nullptr, 0, streams);
    const int stack = ZWerror_init(0);
    ZWerror_throw(nullptr, nullptr, 0, stack);
    return streams ? streams : stack;
}

int report(const char* message, int line, int status) {
    return ZWerror_throw(message, "zovtaq_init", line, status);
}

int setLogger(int (*logger)(char*), int line) {
    return report("QMBSetLoggerFunction failed", line, QMBSetLoggerFunction(logger));
}

int openParameters(int argc, char** argv) {
    if (const int status = QMBInit(argc, argv))
        return report("QMB initialization failed", 118, status);
    // Set before the steps that can still fail, so that zovtaq_close also closes the file after a
    // failure in one of them.
    zwinit::parameterFileIsOpen = true;
    // The variable only has to exist; its value isn't looked at.
    if (ZW_getenv("ZOVTAQNOQUERY")) QMBOverrideQueryMode(QMBNoQuery);
    if (const int status = setLogger(logError, 128)) return status;
    return report("QMBSetFileAccessFunction failed", 135, QMBSetFileAccessFunction(ZWfile_check));
}

/// Gives a chatter that can't be used the nearest legal value, for this run.
void repairChatter(const vuq::Error& error) {
    const std::vector<vuq::Parameter> parameters = vuq::parameters();
    const auto chatter = std::ranges::find(parameters, "chatter", &vuq::Parameter::name);
    if (chatter == parameters.end()) return;
    // With limits 0 and 3, -1 becomes 0 and 9 becomes 3. An error other than a value too low takes
    // the maximum.
    const std::string& limit =
        error.status == VUQ_BELOW_MINIMUM ? chatter->minimum : chatter->maximum;
    const std::string nearest = limit.empty() ? "1" : limit;
    std::fprintf(zoverr, "%s; resetting to %s\n", error.what(), nearest.c_str());
    vuq::set("chatter", nearest);
    // The failed query threw before its assignment, so the variable still needs the repaired
    // value.
    QMBGetInt("chatter", &zovtaq_chatpar);
}

/// A tool may do without any of these, so their absence is no error to tell of.
int readStandardParameters() {
    // While no logger is set, the reads below fail silently; logError comes back after them.
    if (const int status = setLogger(nullptr, 142)) return status;
    int history = -1;
    try {
        zovtaq_chatpar = vuq::queryInt("chatter");
    } catch (const vuq::Error& error) {
        repairChatter(error);
    }
    QMBGetBool("clobber", &zovtaq_clobpar);
    QMBGetBool("history", &history);
    if (const int status = setLogger(logError, 166)) return status;
    set_history(history);
    return 0;
}

}  // namespace

int zovtaq_init(int argc, char** argv) {
    zovtaq_chatpar = -1;
    zovtaq_clobpar = 0;
    set_toolname(zwbasename(argv[0]));
    set_toolversion("0.0");
    const int streams = startStreams();
    int parameters = openParameters(argc, argv);
    if (parameters == 0) parameters = readStandardParameters();
    // Called after a failure too, as zovtaq_close calls endRun in either case.
    zwutils::startRun();
    return streams ? streams : parameters;
}
