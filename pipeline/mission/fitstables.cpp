/*
 * Finds table columns and sets their units, passing lookup errors on as a status but conversion
 * errors as a thrown Failed.
 */
#include "fitstables.h"

#include <stdexcept>

#include "failure.h"
#include "fitscalls/fitscalls.h"

int pranzel::findColumn(fitsfile* fits, const char* name, int elements, int* status) {
    int number = 0;
    long repeat = 0;
    fits_get_colnum(fits, CASESEN, const_cast<char*>(name), &number, status);
    // CFITSIO calls do nothing once status is set, so the error of a failed lookup survives this
    // one.
    fits_get_coltype(fits, number, nullptr, &repeat, nullptr, status);
    // CFITSIO would go on with the next rows.
    if (*status == 0 && repeat < elements) *status = BAD_ELEM_NUM;
    return *status == 0 ? number : 0;
}

void pranzel::convertColumns(fitsfile* fits, std::initializer_list<const char*> names,
                             const char* unit) {
    try {
        fitscalls::convertColumns(fits, names, unit);
    } catch (const std::runtime_error& error) {
        fail(-1, "%s\n", error.what());
    }
}
