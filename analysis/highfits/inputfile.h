/// Open FITS files that are closed with their scope.
#pragma once

#include <utility>

#include "fitscalls/fitscalls.h"
#include "fitsfiles.h"

namespace highfits {

class OpenFile {
public:
    explicit OpenFile(fitsfile* file) : file_(file) {}
    ~OpenFile() {
        if (file_) CloseFitsFile(file_);
    }
    OpenFile(const OpenFile&) = delete;
    OpenFile& operator=(const OpenFile&) = delete;

    /// Null when it couldn't be opened.
    operator fitsfile*() const { return file_; }
    /// Returns false when that fails.
    bool close() { return CloseFitsFile(std::exchange(file_, nullptr)) == 0; }

    // They return false when there is no such HDU.

    /// A primary header of that name only counts without an extension that has it.
    bool moveTo(const char* extension) {
        int status = 0;
        for (int hdu = 2; fitscalls::moveTo(file_, hdu, &status); ++hdu)
            if (fitscalls::isCalled(file_, extension)) return true;
        return fitscalls::moveTo(file_, 1, &status) && fitscalls::isCalled(file_, extension);
    }
    bool moveTo(int hdu) {
        int status = 0;
        return fits_movabs_hdu(file_, hdu, nullptr, &status) == 0;
    }

private:
    fitsfile* file_;
};

struct InputFile : OpenFile {
    explicit InputFile(const char* name, int mode = READONLY)
        : OpenFile(OpenFitsFile(name, mode)) {}
};

/// Replaces an old file.
struct OutputFile : OpenFile {
    explicit OutputFile(const char* name) : OpenFile(OpenWriteFitsFile(name)) {}
};

}  // namespace highfits
