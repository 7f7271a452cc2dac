#pragma once

#include <string>

#include "inputnames.h"

#include "cfitsiostate/cfitsiostate.h"

namespace zwutils {

/// A FITS file open for reading, closed with the object. Calls pass status on and look at it last.
struct InputFile {
    fitsfile* handle = nullptr;
    int status = 0;

    explicit InputFile(const std::string& name) { openInput(name, &handle, &status); }
    ~InputFile() {
        int closed = 0;
        if (handle) fits_close_file(handle, &closed);
    }
    InputFile(const InputFile&) = delete;
    InputFile& operator=(const InputFile&) = delete;
};

/// The current table's rows. The status is END_OF_FILE when the file has no room for them.
inline long countRows(InputFile& file) {
    long rows = 0;
    if (fits_get_num_rows(file.handle, &rows, &file.status)) return 0;
    if (cfitsiostate::dataEnd(file.handle) > cfitsiostate::fileSize(file.handle))
        file.status = END_OF_FILE;
    return rows;
}

}  // namespace zwutils
