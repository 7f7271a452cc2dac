#pragma once

#include <string>

#include "fitscalls/fitscalls.h"
#include "inputnames.h"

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
    return static_cast<long>(fitscalls::countRows(file.handle, &file.status));
}

}  // namespace zwutils
