#pragma once

#include <fitsio.h>

#include <optional>
#include <string>

namespace tumvel {

/// A keyword of the current HDU as text; empty when it is missing. Look-ups leave no messages on
/// CFITSIO's stack.
inline std::string keywordText(fitsfile* file, const std::string& key) {
    char value[FLEN_VALUE] = "";
    int status = 0;
    fits_write_errmark();
    fits_read_key_str(file, key.c_str(), value, nullptr, &status);
    fits_clear_errmark();
    return status ? "" : value;
}

inline std::optional<double> keywordNumber(fitsfile* file, const std::string& key) {
    double value = 0;
    int status = 0;
    fits_write_errmark();
    fits_read_key_dbl(file, key.c_str(), &value, nullptr, &status);
    fits_clear_errmark();
    return status ? std::nullopt : std::optional(value);
}

/// The first column whose name fits the template; 0 without one.
inline int columnNumber(fitsfile* file, const char* name) {
    int column = 0, status = 0;
    fits_write_errmark();
    fits_get_colnum(file, CASEINSEN, const_cast<char*>(name), &column, &status);
    fits_clear_errmark();
    return status == 0 || status == COL_NOT_UNIQUE ? column : 0;
}

}  // namespace tumvel
