/// An open FITS file that is closed with its scope.
#pragma once

#include <utility>

#include "fitsfiles.h"

namespace highfits {

class InputFile {
public:
    explicit InputFile(const char* name, int mode = READONLY) : file_(OpenFitsFile(name, mode)) {}
    ~InputFile() {
        if (file_) CloseFitsFile(file_);
    }
    InputFile(const InputFile&) = delete;
    InputFile& operator=(const InputFile&) = delete;

    /// Null when it couldn't be opened.
    operator fitsfile*() const { return file_; }
    /// Returns false when that fails.
    bool close() { return CloseFitsFile(std::exchange(file_, nullptr)) == 0; }

    // They return false when there is no such HDU.
    bool moveTo(const char* extension) {
        int status = 0;
        return fits_movnam_hdu(file_, ANY_HDU, const_cast<char*>(extension), 0, &status) == 0;
    }
    bool moveTo(int hdu) {
        int status = 0;
        return fits_movabs_hdu(file_, hdu, nullptr, &status) == 0;
    }

private:
    fitsfile* file_;
};

}  // namespace highfits
