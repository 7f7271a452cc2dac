#include "errors.h"

#include <fitsio.h>

#include <cerrno>
#include <cstring>
#include <stdexcept>

#include "libzwutils_2.7/outputs.h"

void qorfits::fail(const std::string& message) {
    throw std::runtime_error(zwutils::withFinalNames(message));
}

void qorfits::check(int status, const std::string& what) {
    if (status == 0) return;
    char text[FLEN_STATUS];
    fits_get_errstatus(status, text);
    // CFITSIO calls a full disk by several names, a reading error among them.
    fail(what + ": " + (errno == ENOSPC ? std::strerror(ENOSPC) : text));
}
