#include "errors.h"

#include <fitsio.h>

#include <stdexcept>

void qorfits::fail(const std::string& message) { throw std::runtime_error(message); }

void qorfits::check(int status, const std::string& what) {
    if (status == 0) return;
    char text[FLEN_STATUS];
    fits_get_errstatus(status, text);
    fail(what + ": " + text);
}

qorfits::QuietErrors::QuietErrors() { fits_write_errmark(); }
qorfits::QuietErrors::~QuietErrors() { fits_clear_errmark(); }
