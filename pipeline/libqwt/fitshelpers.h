/// Keywords as the modules write them. Statuses are CFITSIO's.
#pragma once

#include <fitsio.h>

#pragma GCC visibility push(default)
extern "C" {

/// The part behind the last "/", inside path.
const char* zjfits_basename(const char* path);

/// Gives the current table's first columns the comments of their names.
int zjfits_modify_table_comments(fitsfile* file, int count, const char* const* comments);

/// Adds to the history that the module, of the running task, wrote the current HDU.
int zjfits_write_module_history(fitsfile* file, const char* module);

// These replace a keyword, wherever it stands, or add it at the header's end.
int zjfits_del_write_key(fitsfile* file, int datatype, const char* key, const void* value,
                         const char* comment, int* status);
int zjfits_del_write_key_fixdbl(fitsfile* file, const char* key, double value, int decimals,
                                const char* comment, int* status);

/// The MJD, in terrestrial time, of seconds since a reference.
double zjfits_mission2mjd_tt(int mjdrefi, double mjdreff, double seconds);
}
#pragma GCC visibility pop
