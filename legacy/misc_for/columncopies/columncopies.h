/// Columns copied from one table to another, and numbers read from single cells.
#pragma once

#include <fitsio.h>

#include <vector>

#pragma GCC visibility push(default)
namespace quvels {

struct RowsToCopy {
    long long input, output;  ///< the first ones
    long long count;
};
/// Fills output column i + 1 from the input column columns[i], if that is above 0. What both tables
/// store alike is copied as it is; other values are converted. With keepsNulls, nulls become those
/// of the output. A column that fails is reported, and the others are still copied.
void copyColumns(fitsfile* input, fitsfile* output, const RowsToCopy& rows,
                 const std::vector<int>& columns, bool keepsNulls);

}  // namespace quvels

/// What stands for nulls in ASCII tables that don't tell; "NaN" when a program leaves it blank.
struct StandardNull {
    char text[80];
};
extern "C" {
__attribute__((weak)) StandardNull snldef_;

// Copy columns as above, and move both rows on. status is 0 afterwards. formats and tableType
// aren't needed: the tables themselves tell.
void fimcol_(const int* input, const int* output, int* inputRow, int* outputRow,
             const int* columnCount, const int* rowCount, const char* formats, const int* columns,
             const int* tableType, int* status, int formatLength);
/// Keeps nulls.
void fnmcol_(const int* input, const int* output, int* inputRow, int* outputRow,
             const int* columnCount, const int* rowCount, const char* formats, const int* columns,
             const int* tableType, int* status, int formatLength);

/// Reads from the given place, from 1 on along each axis, to the end of the first axis.
void xfvv_(const int* unit, const int* column, const int* row, const int* places, const int* axes,
           const int* axisCount, double* values, int* status);
/// Adds up and counts the first elements of a cell, without its nulls.
void fgetdval_(const int* unit, const int* column, const int* elementCount, const int* row,
               const int* unused, double* sum, int* count, int* status);
}
#pragma GCC visibility pop
