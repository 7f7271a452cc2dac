#pragma once

#include <fitsio.h>

#include <filesystem>

namespace kelvaro {

/// Opens a FITS file for reading, as fits_open_file does, but a file's name may have brackets.
inline int openFits(fitsfile** file, const char* name, int* status) {
    std::error_code ignored;
    return std::filesystem::is_regular_file(name, ignored)
               ? fits_open_diskfile(file, name, READONLY, status)
               : fits_open_file(file, name, READONLY, status);
}

}  // namespace kelvaro
