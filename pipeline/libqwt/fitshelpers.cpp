/*
 * Helps modules to write FITS keywords, column comments and history lines through CFITSIO. The
 * replacing functions first remove each card of that name and then write a new one. They pass one
 * status along, and CFITSIO's calls do nothing once it is nonzero, so a failed removal also
 * prevents the write.
 */
#include "fitshelpers.h"

#include <cstring>
#include <string>

#include "arithmetic/day.h"
#include "qwt.h"

namespace {

/// Deletes the keyword where there is one; it may stand twice.
void deleteOld(fitsfile* file, const char* key, int* status) {
    // An error from before must reach the caller, and not be taken for the end of the loop below.
    if (*status) return;
    // The loop normally ends with KEY_NO_EXIST. The mark lets the message of that expected error
    // be dropped while older messages stay.
    fits_write_errmark();
    while (fits_delete_key(file, key, status) == 0) continue;
    if (*status != KEY_NO_EXIST) return;
    fits_clear_errmark();
    *status = 0;
}

}  // namespace

// "a/b.fits" gives "b.fits", a path without a slash comes back whole, and one that ends in a slash
// gives an empty text.
const char* zjfits_basename(const char* path) {
    const char* const slash = std::strrchr(path, '/');
    return slash ? slash + 1 : path;
}

int zjfits_modify_table_comments(fitsfile* file, int count, const char* const* comments) {
    int status = 0;
    // Column numbers start at 1, so TTYPE1 gets comments[0]. After a failure the remaining calls
    // have no effect.
    for (int i = 0; i < count; ++i)
        fits_modify_comment(file, ("TTYPE" + std::to_string(i + 1)).c_str(), comments[i], &status);
    return status;
}

int zjfits_write_module_history(fitsfile* file, const char* module) {
    char date[FLEN_VALUE];
    int isLocal = 0, status = 0;
    fits_get_system_time(date, &isLocal, &status);
    const std::string line =
        std::string(module) + " of " + qwt_task_name() + " " + qwt_task_version() + " at " + date;
    return fits_write_history(file, line.c_str(), &status);
}

int zjfits_del_write_key(fitsfile* file, int datatype, const char* key, const void* value,
                         const char* comment, int* status) {
    deleteOld(file, key, status);
    return fits_write_key(file, datatype, key, const_cast<void*>(value), comment, status);
}

int zjfits_del_write_key_fixdbl(fitsfile* file, const char* key, double value, int decimals,
                                const char* comment, int* status) {
    deleteOld(file, key, status);
    return fits_write_key_fixdbl(file, key, value, decimals, comment, status);
}

double zjfits_mission2mjd_tt(int mjdrefi, double mjdreff, double seconds) {
    // The small terms are added first, which loses less precision than adding each to the large
    // day number. With 86400 seconds to the day, 50000, 0.5 and 43200 give 50001.
    return mjdrefi + (mjdreff + seconds / day::seconds);
}
