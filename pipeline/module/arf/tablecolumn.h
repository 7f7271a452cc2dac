#pragma once

#include <vector>

#include "libzwutils_2.7/inputfile.h"

namespace arf {

/// Of the current table, by its name in any case. The status is in the file.
inline std::vector<double> readColumn(zwutils::InputFile& file, const char* name, long rows) {
    int column = 0;
    std::vector<double> values(rows);
    fits_get_colnum(file.handle, CASEINSEN, const_cast<char*>(name), &column, &file.status);
    if (rows > 0)
        fits_read_col(file.handle, TDOUBLE, column, 1, 1, rows, nullptr, values.data(), nullptr,
                      &file.status);
    return values;
}

}  // namespace arf
