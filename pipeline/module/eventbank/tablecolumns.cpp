/*
 * Looks up sizes and columns in an event table and reads its times. Failures go through check with
 * the name of the CFITSIO call; only columnNumber leaves the decision to its caller, which lets it
 * serve for columns that may be absent.
 */
#include "tablecolumns.h"

#include "fitscalls/fitscalls.h"
#include "modulework/modulework.h"

using modulework::check;
using modulework::formatted;

long zhvevents::countRows(fitsfile* file) {
    int status = 0;
    const long long rows = fitscalls::countRows(file, &status);
    check(status, "fits_read_key('NAXIS2')");
    return static_cast<long>(rows);
}

int zhvevents::findColumn(fitsfile* file, const char* column) {
    int status = 0;
    const int number = columnNumber(file, column, &status);
    check(status, formatted("fits_get_colnum('%s')", column));
    return number;
}

// FITS columns count from 1, so 0 can stand for a failed lookup. The name must match in case. A
// caller that needs the cause passes reason, as findColumn does; others may pass null.
int zhvevents::columnNumber(fitsfile* file, const std::string& column, int* reason) {
    const fitscalls::Quiet quiet;
    int number = 0, status = 0;
    fits_get_colnum(file, CASESEN, const_cast<char*>(column.c_str()), &number, &status);
    if (reason) *reason = status;
    return status == 0 ? number : 0;
}

std::vector<double> zhvevents::readTimes(fitsfile* file) {
    int status = 0;
    // findColumn and countRows check their own status, so the one checked below belongs to the
    // reading of the cells alone.
    std::vector<double> times =
        fitscalls::readCells(file, findColumn(file, "TIME"), 1, countRows(file), 0.0, &status);
    check(status, "fits_read_col_dbl('TIME')");
    return times;
}
