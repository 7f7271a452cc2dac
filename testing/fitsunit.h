/// A FITS file that is open on a unit number, for interfaces that take one.
#pragma once

#include <fitsio.h>

#include <stdexcept>
#include <string>

extern "C" {
void ftgiou_(int* unit, int* status);
void ftfiou_(int* unit, int* status);
void ftnopn_(int* unit, const char* name, int* mode, int* status, long length);
void ftclos_(int* unit, int* status);
}

class FitsUnit {
public:
    /// The name may tell an extension, as in "events.fits[EVENTS]".
    explicit FitsUnit(const std::string& name, int mode = READONLY) {
        int status = 0;
        ftgiou_(&number, &status);
        ftnopn_(&number, name.c_str(), &mode, &status, static_cast<long>(name.size()));
        if (status != 0) throw std::runtime_error("can't open " + name);
    }
    ~FitsUnit() {
        int status = 0;
        ftclos_(&number, &status);
        status = 0;
        ftfiou_(&number, &status);
    }
    FitsUnit(const FitsUnit&) = delete;
    FitsUnit& operator=(const FitsUnit&) = delete;

    fitsfile* file() const { return CUnit2FITS(number); }

    int number = 0;
};
