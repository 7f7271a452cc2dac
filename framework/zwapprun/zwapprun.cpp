/*
 * Brings an application record to life and ends it again. The connectors only register callbacks
 * with the record; zovapp_initialize then runs the initializers and zovapp_finalize the
 * finalizers. A failure stops startUp at once, but the caller still has to call shutDown.
 */
#include "zwapprun.h"

#include <cstdio>

#include "connectors.h"
#include "parameterlist/parameterlist.h"

namespace {

// Reports each fault instead of stopping at the first. It writes to stderr directly, as the record
// has no printerr before it is constructed.
bool argumentsAreGood(int argc, char** argv, const AppData* record) {
    const char* const error = "startUp: logic (programming) error; ";
    if (argc < 1) std::fprintf(stderr, "%sargc == %d; must be positive.\n", error, argc);
    if (!argv) std::fprintf(stderr, "%sargv is null.\n", error);
    if (argv && !argv[0]) std::fprintf(stderr, "%s*argv is null.\n", error);
    if (!record) std::fprintf(stderr, "%sappdata pointer is null.\n", error);
    return argc >= 1 && argv && argv[0] && record;
}

}  // namespace

int startUp(int argc, char** argv, const char*, AppData* record) {
    if (!argumentsAreGood(argc, argv, record)) return 1;
    // Must precede the steps, which use the record's function pointers, as does the error message.
    zovapp_construct_appdata(record, argc, argv);
    const struct {
        int (*step)(AppData*);
        const char* error;
    } steps[] = {
        {zovapp_vuq_connect, "unable to connect vuq.\n"},
        {zovapp_qorlog_connect, "unable to connect qorlog.\n"},
        {zovapp_zovutils_connect, "unable to connect zovutils.\n"},
        {zovapp_initialize, "unable to initialize application.\n"},
    };
    // The order matters: zovapp_initialize comes last, as it runs what the three before it
    // registered.
    for (const auto& [step, error] : steps)
        if (const int status = step(record)) {
            record->printerr("startUp", error);
            return status;
        }
    return 0;
}

int shutDown(AppData* record) {
    if (!record) {
        std::fputs("shutDown: logic (programming) error; appdata pointer is null.\n", stderr);
        return 1;
    }
    if (const int status = zovapp_finalize(record)) {
        record->printerr("shutDown", "zovapp_finalize returned an error.\n");
        return status;
    }
    // Can be read only after zovapp_finalize, during which leaveUtilities sets it. A failed output
    // takes precedence over a parameter file that wasn't saved.
    const int outputs = zwapprun::outputStatus();
    return outputs ? outputs : zwapprun::parameterFileStatus();
}

void writeParametersToLog() { parameterlist::logParameterList(); }
