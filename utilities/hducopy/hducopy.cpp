/*
 * Steps for copying HDUs from file to file. Those that take a status pointer hand a failure on
 * through it, and CFITSIO calls do nothing once it is set. The others throw, which ends the run at
 * once.
 */
#include "hducopy.h"

#include "cfitsiostate/cfitsiostate.h"
#include "libzwutils_2.7/inputnames.h"
#include "libzwutils_2.7/outputs.h"
#include "qmb.h"
#include "zwinitrun/olderrun.h"
#include "zwutils.h"

namespace hducopy {

std::string readFileName(const char* parameter) {
    char name[QMBMAXLINE];
    const int status = QMBGetFname(parameter, name);
    if (status == 0) return name;
    const std::string message =
        std::string("Error reading '") + parameter + "' parameter in .par file";
    throw zwinitrun::ReportedFailure{ZWerror_throw(message.c_str(), "hducopy", __LINE__, status)};
}

void check(int status) {
    if (status) throw zwinitrun::ReportedFailure{status};
}

Input::Input(const std::string& name, Start start) {
    if (start == Start::firstWithData) {
        zwutils::noteInput(name);
        fitscalls::openData(name, READONLY, &handle, &status);
    } else {
        zwutils::openInput(name, &handle, &status);
    }
    // A throw here still closes off the base File, which is already complete and so gets
    // destroyed.
    check(status);
}

void copyHdus(fitsfile* from, int first, int last, fitsfile* to, int* status) {
    // A last of INT_MAX means all the rest: the loop then ends where moveTo returns false.
    for (int hdu = first; hdu <= last && fitscalls::moveTo(from, hdu, status); ++hdu) {
        requireComplete(from, status);
        fits_copy_hdu(from, to, 0, status);
    }
}

void requireComplete(fitsfile* hdu, int* status) {
    if (*status || fitscalls::isComplete(hdu)) return;
    fits_write_errmsg((cfitsiostate::fileName(hdu) + std::string(" is cut short")).c_str());
    *status = END_OF_FILE;
}

void renewChecksums(fitsfile* file, int hdu, int* status) {
    // This changes the current HDU of the file, so a caller that needs the old position must note
    // it before.
    fits_movabs_hdu(file, hdu, nullptr, status);
    if (fitscalls::readKey<std::string>(file, "CHECKSUM")) fits_write_chksum(file, status);
}

}  // namespace hducopy
