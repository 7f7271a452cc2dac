/// FITS files and their HDUs, with messages. HDUs count from 1, the primary one.
#pragma once

#include <fitsio.h>

#pragma GCC visibility push(default)
extern "C" {

/// mode is READONLY or READWRITE. Null for a failure, as below.
fitsfile* OpenFitsFile(const char* name, int mode);
/// Replaces an old file.
fitsfile* OpenWriteFitsFile(const char* name);

// They return 0, or 1 for a failure.
int CloseFitsFile(fitsfile* file);
/// Renews the checksums of all HDUs.
int ChecksumCalc(fitsfile* file);
/// Appends a copy of an HDU.
int CopyHdu(fitsfile* in, fitsfile* out, int hduNumber);
}
#pragma GCC visibility pop
