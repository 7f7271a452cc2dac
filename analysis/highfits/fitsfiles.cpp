/*
 * Opens, creates, closes, checksums and copies FITS files through CFITSIO. Each function starts
 * with a fresh status and reports failures itself, the openers returning null and the others a
 * status.
 */
#include "fitsfiles.h"

#include <string>
#include <string_view>

#include "fitscalls/fitscalls.h"
#include "fitsfailure.h"
#include "libzwutils_2.7/outputs.h"
#include "reports/reports.h"

using highfits::reportFitsFailure;
using reports::Failure;
using reports::statusOf;

fitsfile* OpenFitsFile(const char* name, int mode) {
    fitsfile* file = nullptr;
    int status = 0;
    fitscalls::openNamed(name, mode, &file, &status);
    return reportFitsFailure("OpenFitsFile", "ffopen", status) ? nullptr : file;
}

fitsfile* OpenWriteFitsFile(const char* name) {
    fitsfile* file = nullptr;
    int status = 0;
    // The leading "!" makes CFITSIO overwrite an existing file instead of failing.
    fitscalls::createNamed(std::string("!") + name, &file, &status);
    return reportFitsFailure("OpenWriteFitsFile", "ffinit", status) ? nullptr : file;
}

int CloseFitsFile(fitsfile* file) {
    int status = 0, mode = READONLY;
    char name[FLEN_FILENAME] = "";
    fits_file_mode(file, &mode, &status);
    fits_file_name(file, name, &status);
    // A packed file is smaller than its data.
    if (mode == READWRITE && !std::string_view(name).ends_with(".gz"))
        zwutils::closeWritten(file, &status);
    else
        fits_close_file(file, &status);
    return reportFitsFailure("CloseFitsFile", "ffclos", status);
}

int ChecksumCalc(fitsfile* file) {
    return statusOf("ChecksumCalc", [&] {
        int hdu = 1, status = 0;
        for (; fitscalls::moveTo(file, hdu, &status); ++hdu)
            if (fits_write_chksum(file, &status)) throw Failure();
        // A zero status here means that the walk simply ran out of HDUs; otherwise hdu is the one
        // that could not be reached.
        if (status) throw Failure(0).line("ChecksumCalc: Unable to move in hdu %d in file\n", hdu);
    });
}

// HDU numbers count from 1. The input file is left at the copied HDU, and the copy is appended to
// the output.
int CopyHdu(fitsfile* in, fitsfile* out, int hduNumber) {
    return statusOf("CopyHdu", [&] {
        int status = 0;
        if (fits_movabs_hdu(in, hduNumber, nullptr, &status))
            throw Failure(4).line("CopyHdu: Unable to move in  hdu num: %d.\n", hduNumber);
        if (fits_copy_hdu(in, out, 0, &status))
            throw Failure(4).line("CopyHdu: Unable to copy %d HDU.\n", hduNumber);
    });
}
