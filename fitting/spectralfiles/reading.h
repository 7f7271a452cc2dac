/// What the readers of matrices, areas and spectra share.
#pragma once

#include <fitsio.h>

#include <initializer_list>
#include <limits>
#include <new>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <vector>

#include "fitscalls/fitscalls.h"

namespace spectralfiles {

template <typename T>
constexpr int datatypeOf = std::is_same_v<T, float>  ? TFLOAT
                           : std::is_same_v<T, long> ? TLONG
                                                     : TINT;

std::string readText(fitsfile* file, const char* keyword, const char* fallback = "UNKNOWN");
/// The first of these keywords that is there.
std::string readFirstText(fitsfile* file, std::initializer_list<const char*> keywords);
std::string readUnit(fitsfile* file, const char* column);
/// Reads TELESCOP and its like into any of the records.
template <typename Record>
void readInstrument(fitsfile* file, Record& record) {
    record.Telescop = readText(file, "TELESCOP");
    record.Instrume = readText(file, "INSTRUME");
    record.Filter = readText(file, "FILTER");
}

/// Whether the file is at a binary table of that name.
bool isAt(fitsfile* file, const char* name);

/// Moves to a binary table. A version of 0 stands for any: the one where the file is, or that with
/// the same version as the table there, or else the first.
int moveTo(fitsfile* file, const char* name, int extensionVersion);

/// From now on the current table gives these columns in that unit. BAD_DATATYPE where it can't.
void convert(fitsfile* file, std::initializer_list<const char*> names, const char* unit,
             int* status);
/// The same in cm2. Areas by photon, as in "cm**2 count/photon", and shares count as they stand.
void convertAreas(fitsfile* file, const char* column, int* status);

/// A column's first rows. Undefined ones are NaN, or 0 in whole numbers.
template <typename T>
void readColumn(fitsfile* file, const char* name, long rows, std::vector<T>& values, int* status) {
    using Value = std::conditional_t<std::is_same_v<T, long>, long long, T>;
    const int column = fitscalls::findColumn(file, name);
    const long long available = fitscalls::countRows(file, status);
    if (*status == 0 && column == 0) {
        fits_write_errmsg((std::string("There is no column ") + name).c_str());
        *status = COL_NOT_FOUND;
    }
    if (*status == 0 && rows > available) *status = BAD_ROW_NUM;
    const auto cells = fitscalls::readCells<Value>(file, column, 1, rows,
                                                   std::numeric_limits<Value>::quiet_NaN(), status);
    values.assign(cells.begin(), cells.end());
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
