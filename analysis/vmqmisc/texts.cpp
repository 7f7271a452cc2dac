/*
 * Finds a number in a list, and asks CFITSIO for the present time.
 */
#include <fitsio.h>

#include <algorithm>

#include "texts.h"

int UVecMatch(int value, const int* vec, unsigned n) {
    const int* found = std::find(vec, vec + n, value);
    // An empty list gives -1, too.
    return found == vec + n ? -1 : int(found - vec);
}

void GetGMTDateTime(char* buf) {
    int timeReference = 0, status = 0;
    fits_get_system_time(buf, &timeReference, &status);
}
