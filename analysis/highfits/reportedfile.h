#pragma once

#include <utility>

#include "fitscalls/fitscalls.h"
#include "fitsfiles.h"

namespace highfits {

/// An open FITS file, closed with the object. What fails at either is reported, as this layer does.
class ReportedFile {
public:
    explicit ReportedFile(const char* name, int mode = READONLY)
        : ReportedFile(OpenFitsFile(name, mode)) {}
    /// Replaces an old file.
    static ReportedFile create(const char* name) { return ReportedFile(OpenWriteFitsFile(name)); }
    ~ReportedFile() {
        if (file_) CloseFitsFile(file_);
    }
    ReportedFile(const ReportedFile&) = delete;
    ReportedFile& operator=(const ReportedFile&) = delete;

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
    explicit ReportedFile(fitsfile* file) : file_(file) {}

    fitsfile* file_;
};

}  // namespace highfits
