/*
 * Reads numbers from one table cell as doubles, either along the first axis or summed up in chunks
 * that fit a fixed buffer.
 */
#include <algorithm>
#include <array>

#include "columncopies.h"
#include "libjyv/messages.h"
#include "messages/messages.h"

void xfvv_(const int* unit, const int* column, const int* row, const int* places, const int* axes,
           const int* axisCount, double* values, int* status) {
    if (*status != 0) return;
    // The first axis runs fastest, so each further place counts by the product of the axes before
    // it.
    long long element = places[0], size = 1;
    for (int axis = 1; axis < *axisCount; ++axis) {
        size *= axes[axis - 1];
        element += (places[axis] - 1) * size;
    }
    // A first place behind the end of its axis leaves nothing to read and counts as an error.
    const int count = axes[0] - places[0] + 1;
    if (count < 1)
        *status = BAD_ELEM_NUM;
    else
        fits_read_col(CUnit2FITS(*unit), TDOUBLE, *column, *row, element, count, nullptr, values,
                      nullptr, status);
    if (*status == 0) return;
    jyv::error("** XFVV ERROR1.0.0  Unable to get vector from BINTABLE element array");
    quvels::reportFitsStatus(*status);
}

void fgetdval_(const int* unit, const int* column, const int* elementCount, const int* row,
               const int*, double* sum, int* count, int* status) {
    std::array<double, 360> values;
    std::array<char, 360> areNull;
    const int size = static_cast<int>(values.size());
    int anyNull = 0;
    *sum = *count = 0;
    for (int done = 0; done < *elementCount; done += size) {
        const int used = std::min(size, *elementCount - done);
        fits_read_colnull(CUnit2FITS(*unit), TDOUBLE, *column, *row, done + 1, used, values.data(),
                          areNull.data(), &anyNull, status);
        // After a failure, sum and count hold what the chunks before it gave.
        if (*status != 0) return;
        for (int i = 0; i < used; ++i) {
            if (areNull[i]) continue;
            *sum += values[i];
            ++*count;
        }
    }
}
