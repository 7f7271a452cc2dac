/// Tables of the mirror: all stands in the first row, a grid or a table in each column.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "unitfile.h"

namespace morquet {

/// The first extension must be a binary table.
inline void moveToMirrorTable(fitsfile* file, const std::string& message) {
    int status = 0, type = 0;
    require(fits_movabs_hdu(file, 2, &type, &status), message);
    if (type != BINARY_TBL) throw Failure(1, "The first extension isn't a binary table");
}

inline long long cellSize(fitsfile* file, int column) {
    int status = 0;
    LONGLONG size = 0;
    require(fits_get_coltypell(file, column, nullptr, &size, nullptr, &status),
            "FTGHBN : status = " + std::to_string(status));
    return size;
}

/// From now on the column gives its values in that unit.
inline void convertColumn(fitsfile* file, int column, const char* unit) {
    const auto name = fitscalls::readKey<std::string>(file, "TTYPE" + std::to_string(column));
    fitscalls::convertColumns(file, {name.value_or("").c_str()}, unit);
}

/// Fails where the cell holds fewer or more values than the library can take.
inline int gridSize(fitsfile* file, int column, int fewest, int most) {
    const long long size = cellSize(file, column);
    if (size < fewest || size > most)
        throw Failure(1, "Column " + std::to_string(column) + " has " + std::to_string(size) +
                             " values, not " + std::to_string(fewest) + " to " +
                             std::to_string(most));
    return static_cast<int>(size);
}

inline std::vector<double> readTable(fitsfile* file, int column, int count) {
    if (cellSize(file, column) < count)
        throw Failure(1, "Column " + std::to_string(column) + " is shorter than its grids");
    int status = 0;
    auto values = fitscalls::readCell<double>(file, column, 1, count, 0, &status);
    require(status, "Column " + std::to_string(column) + " can't be read");
    return values;
}

inline void readGrid(fitsfile* file, int column, int count, double* values) {
    std::ranges::copy(readTable(file, column, count), values);
}

}  // namespace morquet
