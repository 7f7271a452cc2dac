/// Steps of the programs that put an HDU into another file. A failure is a ReportedFailure.
#pragma once

#include <string>

#include "fitscalls/fitscalls.h"

namespace hducopy {

/// The value of a parameter that names a file. A failure stands on the error stack.
std::string readFileName(const char* parameter);

/// Ends the run with a status of CFITSIO unless it is 0.
void check(int status);

/// A file open for reading. It is at the HDU that its name selects, or else at the first one, or
/// the first that holds data.
struct Input : fitscalls::File {
    enum class Start { first, firstWithData };
    explicit Input(const std::string& name, Start start = Start::first);
};

/// Copies HDUs, the first of which is 1, to the end of another file, up to the last one that there
/// is. One whose data the file has no room for is an END_OF_FILE, where CFITSIO would fill in
/// zeros.
void copyHdus(fitsfile* from, int first, int last, fitsfile* to, int* status);
void requireComplete(fitsfile* hdu, int* status);

/// Makes the checksums of an HDU fit again, if it has any.
void renewChecksums(fitsfile* file, int hdu, int* status);

}  // namespace hducopy
