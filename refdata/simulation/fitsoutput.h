/// A new FITS file of images and tables.
#pragma once

#include <fitsio.h>

#include <string>
#include <type_traits>
#include <vector>

#include "fitscalls/fitscalls.h"

class FitsOutput {
public:
    /// Replaces an old file.
    explicit FitsOutput(const std::string& path);

    /// The primary one, row after row.
    void writeImage(int type, long width, long height, const std::vector<double>& pixels);
    void startTable(const char* name, const std::vector<fitscalls::Column>& columns);

    // These write into the last image or table.
    void writeKey(const char* name, const char* value);
    void writeKey(const char* name, double value);
    void writeKey(const char* name, int value);
    /// From a row on, counted from 1, as are columns.
    template <typename T>
    void writeColumn(int column, const std::vector<T>& values, long row = 1) {
        static_assert(std::is_same_v<T, double> || std::is_same_v<T, int>);
        fits_write_col(file_.handle, std::is_same_v<T, int> ? TINT : TDOUBLE, column, row, 1,
                       static_cast<LONGLONG>(values.size()), const_cast<T*>(values.data()),
                       &file_.status);
    }
    void writeTexts(int column, std::vector<const char*> values);

    /// Throws, if anything failed.
    void close();

private:
    fitscalls::File file_;
};
