/*
 * Turns messages and CFITSIO statuses into exceptions, after withFinalNames has gone over the
 * whole text.
 */
#include "errors.h"

#include <stdexcept>

#include "fitscalls/fitscalls.h"
#include "libzwutils_2.7/outputs.h"

void qorfits::fail(const std::string& message) {
    throw std::runtime_error(zwutils::withFinalNames(message));
}

void qorfits::check(int status, const std::string& what) {
    if (status) fail(what + ": " + fitscalls::statusText(status));
}
