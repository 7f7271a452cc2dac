/// What the readers of mission files ask CFITSIO for. Statuses are CFITSIO's, in and out.
#pragma once

#include <fitsio.h>

#include <initializer_list>
#include <memory>

namespace pranzel {

struct CloseFits {
    void operator()(fitsfile* fits) const {
        int status = 0;
        fits_close_file(fits, &status);
    }
};
/// Closed with the object.
using OpenFits = std::unique_ptr<fitsfile, CloseFits>;
/// Null after a failure.
OpenFits openFits(const char* name, int* status);

/// The column of that name, in the same case, whose cells hold at least so many elements; else the
/// status becomes an error and the result 0.
int findColumn(fitsfile* fits, const char* name, int elements, int* status);

/// From now on the columns give their values in that unit. Fails where they can't.
void convertColumns(fitsfile* fits, std::initializer_list<const char*> names, const char* unit);

}  // namespace pranzel
