#include "fitsfiles.h"

#include <unistd.h>

#include <filesystem>
#include <string_view>

#include "fitsfailure.h"
#include "libzwutils_2.7/outputs.h"
#include "reports/reports.h"

using highfits::reportFitsFailure;
using reports::Failure;
using reports::statusOf;

fitsfile* OpenFitsFile(const char* name, int mode) {
    fitsfile* file = nullptr;
    int status = 0;
    std::error_code ignored;
    // CFITSIO would take brackets in a file's own name for a selection.
    if (std::filesystem::is_regular_file(name, ignored))
        fits_open_diskfile(&file, name, mode, &status);
    else
        fits_open_file(&file, name, mode, &status);
    return reportFitsFailure("OpenFitsFile", "ffopen", status) ? nullptr : file;
}

fitsfile* OpenWriteFitsFile(const char* name) {
    unlink(name);
    fitsfile* file = nullptr;
    int status = 0;
    fits_create_file(&file, name, &status);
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
        int count = 0, status = 0;
        if (fits_get_num_hdus(file, &count, &status))
            throw Failure(0).line("ChecksumCalc: Unable to get the total number of HDUs\n");
        for (int hdu = 1; hdu <= count; ++hdu) {
            if (fits_movabs_hdu(file, hdu, nullptr, &status))
                throw Failure(0).line("ChecksumCalc: Unable to move in hdu %d in file\n", hdu);
            if (fits_write_chksum(file, &status)) throw Failure();
        }
    });
}

int CopyHdu(fitsfile* in, fitsfile* out, int hduNumber) {
    return statusOf("CopyHdu", [&] {
        int status = 0;
        if (fits_movabs_hdu(in, hduNumber, nullptr, &status))
            throw Failure(4).line("CopyHdu: Unable to move in  hdu num: %d.\n", hduNumber);
        if (fits_copy_hdu(in, out, 0, &status))
            throw Failure(4).line("CopyHdu: Unable to copy %d HDU.\n", hduNumber);
    });
}
