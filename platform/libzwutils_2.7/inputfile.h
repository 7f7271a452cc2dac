#pragma once

#include <string>

#include "fitscalls/fitscalls.h"
#include "inputnames.h"

namespace zwutils {

/// A FITS file open for reading.
struct InputFile : fitscalls::File {
    explicit InputFile(const std::string& name) { openInput(name, &handle, &status); }
};

/// The current table's rows. The status is END_OF_FILE when the file has no room for them.
inline long countRows(InputFile& file) {
    return static_cast<long>(fitscalls::countRows(file.handle, &file.status));
}

}  // namespace zwutils
