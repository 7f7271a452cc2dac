#include "fitstables.h"

pranzel::OpenFits pranzel::openFits(const char* name, int* status) {
    fitsfile* fits = nullptr;
    fits_open_file(&fits, name, READONLY, status);
    return OpenFits(fits);
}

int pranzel::findColumn(fitsfile* fits, const char* name, int elements, int* status) {
    int number = 0;
    long repeat = 0;
    fits_get_colnum(fits, CASESEN, const_cast<char*>(name), &number, status);
    fits_get_coltype(fits, number, nullptr, &repeat, nullptr, status);
    // CFITSIO would go on with the next rows.
    if (*status == 0 && repeat < elements) *status = BAD_ELEM_NUM;
    return *status == 0 ? number : 0;
}

long pranzel::countRows(fitsfile* fits, int* status) {
    long rows = 0;
    fits_read_key(fits, TLONG, "NAXIS2", &rows, nullptr, status);
    return rows;
}
