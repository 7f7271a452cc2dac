#pragma once

#include <fitsio.h>

/// A FITS file open for reading, closed with the object. Calls pass status on and look at it last.
struct InputFile {
    fitsfile* handle = nullptr;
    int status = 0;

    explicit InputFile(const char* name) { fits_open_file(&handle, name, READONLY, &status); }
    ~InputFile() {
        int closed = 0;
        if (handle) fits_close_file(handle, &closed);
    }
    InputFile(const InputFile&) = delete;
    InputFile& operator=(const InputFile&) = delete;
};
