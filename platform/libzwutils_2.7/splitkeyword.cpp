/*
 * Reads a keyword through readSplitKey, giving 0 after an earlier error or without a value.
 */
#include "fitscalls/fitscalls.h"
#include "zwutils.h"

double ZWget_frac_time(fitsfile* file, const char* keyword, int* status) {
    return *status ? 0 : fitscalls::readSplitKey(file, keyword, status).value_or(0);
}
