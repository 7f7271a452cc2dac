/// The application record of the tools that don't use the standard frame: what start-up knows of a
/// run, and the callbacks that libraries register in it for start-up and shut-down.
#pragma once

struct AppData;

/// Returns 0, or the status that ends the start-up.
using AppInitializer = int (*)(AppData* record);
using AppFinalizer = void (*)(AppData* record);

enum { ZOVAPP_MAXCALLBACKS = 32, ZOVAPP_MAXLOGFILE = 4096 };

/// What a tool's run keeps. The tool's main owns it and fills it with zeros. Texts are borrowed
/// from argv.
struct AppData {
    int argc;
    char** argv;
    const char* toolname;  ///< behind the last "/" of argv[0]

    // Messages: the reporting function's name, then what printf takes. Until the log is ready they
    // are kept, cut to 511 characters; -1 tells that there was no room. Levels: 1 is always shown,
    // 2 high, 3 low.
    int (*printout)(const char* function, const char* format, ...);
    int (*printerr)(const char* function, const char* format, ...);
    int (*printinfo)(int level, const char* function, const char* format, ...);
    int (*printwarn)(int level, const char* function, const char* format, ...);
    /// Writes the messages that were kept: to the terminal while the record's printers still keep
    /// them.
    void (*flush)(AppData* record);

    // Return 0, or 1 when there is no callback or no room for it.
    int (*addinit)(AppData* record, AppInitializer callback);
    int (*addfinalize)(AppData* record, AppFinalizer callback);
    AppInitializer initfuncs[ZOVAPP_MAXCALLBACKS];
    AppFinalizer finalizefuncs[ZOVAPP_MAXCALLBACKS];

    // The standard parameters, each with whether it has been read.
    char logfile[ZOVAPP_MAXLOGFILE];
    char logfileset;
    int chatter;
    char chatterset;
    char debug;
    char debugset;
    char clobber;
    char clobberset;
    char history;
    char historyset;
};

#pragma GCC visibility push(default)
extern "C" {

/// Replaces all that the record holds by the arguments and this library's functions. Returns the
/// record.
AppData* zovapp_construct_appdata(AppData* record, int argc, char** argv);
/// Runs the initialise callbacks, up to the first that fails, and writes the messages that were
/// kept. Returns that callback's status, 0 when none failed, 1 without a record.
int zovapp_initialize(AppData* record);
/// Runs all finalise callbacks, the last first. Returns 0, or 1 without a record.
int zovapp_finalize(AppData* record);
}
#pragma GCC visibility pop
