/// Writing attitude files that the readers take: a table ATTITUDE with TIME and QPARAM.
#pragma once

#include <fitsio.h>

#include "rotation.h"

struct AttitudeDraft;

#pragma GCC visibility push(default)
extern "C" {

struct ATTOUT {
    fitsfile* fits;  ///< at the table, for its keywords
    long rows;       ///< written so far
    int status;      ///< CFITSIO's; after a failure nothing more is written
    AttitudeDraft* draft;
};

/// Null on failure, told through the parameter library's error hook. An old file of that name must
/// be allowed to go, by the process's clobber setting or a leading "!"; it stays until the new one
/// is closed.
ATTOUT* createAttOut(const char* name);
// These return the status.
int setAttOutMission(ATTOUT* out, const char* mission);
/// Rows come in the order of their times.
int addAttOutRow(ATTOUT* out, const QUAT* q, double time);
/// Returns 0, or 1 after a message when the file isn't complete; it is then deleted. Accepts a null
/// pointer.
int closeAttOut(ATTOUT* out);
}
#pragma GCC visibility pop
