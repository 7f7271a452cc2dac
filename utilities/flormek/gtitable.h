#pragma once

#include <fitsio.h>

#include <vector>

#include "arithmetic/intervals.h"

namespace flormek {

/// Moves to the extension GTI unless the file's name selected another.
inline int moveToIntervals(fitsfile* file, int* status) {
    int hdu = 0;
    if (fits_get_hdu_num(file, &hdu) == 1)
        fits_movnam_hdu(file, BINARY_TBL, const_cast<char*>("GTI"), 0, status);
    return *status;
}

}  // namespace flormek
