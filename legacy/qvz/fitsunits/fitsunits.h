/// Files by unit number, as callers have them open.
#pragma once

#include <fitsio.h>

#include <stdexcept>
#include <string>

#include "fitscalls/fitscalls.h"
#include "libzwutils_2.7/outputs.h"

extern "C" {
void ftgiou_(int* unit, int* status);
void ftfiou_(int* unit, int* status);
void ftclos_(int* unit, int* status);
}

namespace qvz {

/// Opens the file at its first HDU. The run's outputs spare it.
inline void openOnUnit(int unit, const std::string& path, int mode, int* status) {
    try {
        zwutils::noteInput(path);
    } catch (const std::runtime_error& error) {
        fits_write_errmsg(error.what());
        *status = FILE_NOT_OPENED;
        return;
    }
    fitscalls::openUnit(unit, path, mode, status);
}

/// Does so whatever happened before. Returns the status of closing.
inline int closeUnit(int unit) {
    int closing = 0, freeing = 0;
    ftclos_(&unit, &closing);
    ftfiou_(&unit, &freeing);
    return closing;
}

}  // namespace qvz
