/// What the parts of fitscalls share.
#pragma once

#include <type_traits>

#include "fitscalls.h"

namespace fitscalls {

/// CFITSIO's name for a type of numbers: int, long long, float or double.
template <typename T>
inline constexpr int typeCode = std::is_same_v<T, int>         ? TINT
                                : std::is_same_v<T, long long> ? TLONGLONG
                                : std::is_same_v<T, float>     ? TFLOAT
                                                               : TDOUBLE;

/// The type of names that are files, as CFITSIO calls it.
inline constexpr std::string_view onDisk = "file://";

/// What CFITSIO reads in a name.
struct NameParts {
    char type[FLEN_FILENAME] = "", path[FLEN_FILENAME] = "", output[FLEN_FILENAME] = "",
         extension[FLEN_FILENAME] = "", rows[FLEN_FILENAME] = "", bins[FLEN_FILENAME] = "",
         columns[FLEN_FILENAME] = "";
};
/// Throws std::runtime_error for a name that CFITSIO can't understand.
NameParts parse(const std::string& name);

int currentHdu(fitsfile* file);
bool isTable(fitsfile* file);

/// Whether the file goes on to the end of the current HDU's data. The filling behind may be
/// missing.
bool holdsAllData(fitsfile* file);
/// As isComplete, but whether or not the file may be written.
bool isWhole(fitsfile* file);

/// The unit of a column, which must be there, as the header says it. Where it says nothing that can
/// be read and wanted is a unit of time, that is TIMEUNIT.
std::string columnUnit(fitsfile* table, const char* name, std::string_view wanted);
}  // namespace fitscalls
