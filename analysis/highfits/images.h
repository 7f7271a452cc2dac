/// Images as arrays of rows, indexed by the caller's row and column numbers.
#pragma once

#include <fitsio.h>

#include "valuetype.h"

#pragma GCC visibility push(default)
extern "C" {

/// Takes the pixels of the current HDU in their order, a row's width at a time. Types are 0
/// (bytes), 3, 4 (floats), 5 (doubles), 7 (16-bit) and 8 (64-bit integers). Null for a failure.
void** ReadImage(fitsfile* file, ValueType type, double nullValue, int firstCol, int lastCol,
                 int firstRow, int lastRow);
/// With the same numbers. Returns 1 for an unknown type.
int ReleaseImage(void** image, ValueType type, int firstCol, int lastCol, int firstRow,
                 int lastRow);
}
#pragma GCC visibility pop
