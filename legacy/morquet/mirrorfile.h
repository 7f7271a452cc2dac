/// Tables of the mirror: all stands in the first row, a grid or a table in each column.
#pragma once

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

/// Fails where the cell holds fewer or more values than the library can take.
inline int gridSize(fitsfile* file, int column, int fewest, int most) {
    const long long size = cellSize(file, column);
    if (size < fewest || size > most)
        throw Failure(1, "Column " + std::to_string(column) + " has " + std::to_string(size) +
                             " values, not " + std::to_string(fewest) + " to " +
                             std::to_string(most));
    return static_cast<int>(size);
}

inline void readGrid(fitsfile* file, int column, int count, double* values) {
    int status = 0;
    require(readCells(file, column, 1, 1, count, values, &status),
            "Column " + std::to_string(column) + " can't be read");
}

inline std::vector<double> readTable(fitsfile* file, int column, int count) {
    if (cellSize(file, column) < count)
        throw Failure(1, "Column " + std::to_string(column) + " is shorter than its grids");
    std::vector<double> values(count);
    readGrid(file, column, count, values.data());
    return values;
}

}  // namespace morquet
