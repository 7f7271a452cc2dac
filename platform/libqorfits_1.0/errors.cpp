#include "errors.h"

#include <fitsio.h>

#include <stdexcept>

void qorfits::fail(const std::string& message) { throw std::runtime_error(message); }

void qorfits::check(int status, const std::string& what) {
    if (status == 0) return;
    fits_clear_errmsg();
    char text[FLEN_STATUS];
    fits_get_errstatus(status, text);
    fail(what + ": " + text);
}
