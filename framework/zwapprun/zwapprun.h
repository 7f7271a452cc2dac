/// Start-up and shut-down of the tools that keep an application record:
///
///     AppData record{};
///     int status = startUp(argc, argv, "$Name: tool_1_0 $", &record);
///     if (status == 0) ...                       // the tool's steps
///     if (status != 0) zwutils::setRunFailed();  // so that no output takes its place
///     if (shutDown(&record) != 0) ...            // always, also after a failed start-up
#pragma once

#include "zwapp.h"

/// Opens the parameter file and starts the log. Returns 0, or the status of what failed, which has
/// been reported. The release tag is not used.
int startUp(int argc, char** argv, const char* tag, AppData* record);
/// Ends the run, see outputs.h, and the log, and saves the parameter file. Returns a status, too.
int shutDown(AppData* record);
/// Logs all parameters with their current values.
void writeParametersToLog();

// What startUp connects, in this order. Each registers its callbacks; they return 1 without a
// record.
int zovapp_vuq_connect(AppData* record);       ///< parameter file and standard parameters
int zovapp_qorlog_connect(AppData* record);    ///< log
int zovapp_zovutils_connect(AppData* record);  ///< name, clobber and history for the utilities
