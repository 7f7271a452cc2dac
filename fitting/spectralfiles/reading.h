/// What the readers of matrices, areas and spectra share.
#pragma once

#include <fitsio.h>

#include <initializer_list>
#include <new>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <vector>

#include "cfitsiostate/cfitsiostate.h"

namespace spectralfiles {

template <typename T>
constexpr int datatypeOf = std::is_same_v<T, float>  ? TFLOAT
                           : std::is_same_v<T, long> ? TLONG
                                                     : TINT;

std::string readText(fitsfile* file, const char* keyword, const char* fallback = "UNKNOWN");
/// The first of these keywords that is there.
std::string readFirstText(fitsfile* file, std::initializer_list<const char*> keywords);
/// Of TELESCOP and its like, into any of the records.
template <typename Record>
void readInstrument(fitsfile* file, Record& record) {
    record.Telescop = readText(file, "TELESCOP");
    record.Instrume = readText(file, "INSTRUME");
    record.Filter = readText(file, "FILTER");
}

/// A column's first rows.
template <typename T>
void readColumn(fitsfile* file, const char* name, long rows, std::vector<T>& values, int* status) {
    int column = 0;
    long available = 0;
    fits_get_colnum(file, CASEINSEN, const_cast<char*>(name), &column, status);
    fits_get_num_rows(file, &available, status);
    if (*status == 0 && rows > available) *status = BAD_ROW_NUM;
    // Before memory is taken for what a broken header tells.
    if (*status == 0 && cfitsiostate::dataEnd(file) > cfitsiostate::fileSize(file))
        *status = END_OF_FILE;
    if (*status != 0) return;
    values.resize(rows);
    fits_read_col(file, datatypeOf<T>, column, 1, 1, rows, nullptr, values.data(), nullptr, status);
}

/// Prints CFITSIO's messages, if it failed. Returns its status.
int reportStatus(int status);

/// Sizes that files tell may be beyond all memory.
template <typename Read>
int withinMemory(const Read& read) {
    try {
        return read();
    } catch (const std::bad_alloc&) {
        return MEMORY_ALLOCATION;
    } catch (const std::length_error&) {
        return MEMORY_ALLOCATION;
    }
}

}  // namespace spectralfiles
