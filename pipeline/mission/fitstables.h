/// What the readers of mission files ask CFITSIO for. Statuses are CFITSIO's, in and out.
#pragma once

#include <fitsio.h>

#include <initializer_list>

namespace pranzel {

/// The column of that name, in the same case, whose cells hold at least so many elements; else the
/// status becomes an error and the result 0.
int findColumn(fitsfile* fits, const char* name, int elements, int* status);

/// From now on the columns give their values in that unit. Fails where they can't.
void convertColumns(fitsfile* fits, std::initializer_list<const char*> names, const char* unit);

}  // namespace pranzel
