#include "hducopy.h"

#include "cfitsiostate/cfitsiostate.h"
#include "fitscalls/fitscalls.h"
#include "libzwutils_2.7/inputnames.h"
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
    int status = 0;
    zwutils::openInput(name, &file_, &status);
    if (start == Start::firstWithData && zwutils::inputSelection(name).empty())
        fitscalls::moveToData(file_, &status);
    check(status);
}

Input::~Input() {
    int status = 0;
    fits_close_file(file_, &status);
}

void copyHdus(fitsfile* from, int first, int last, fitsfile* to, int* status) {
    for (int hdu = first; hdu <= last && *status == 0; ++hdu) {
        fits_movabs_hdu(from, hdu, nullptr, status);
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
    fits_movabs_hdu(file, hdu, nullptr, status);
    if (fitscalls::readKey<std::string>(file, "CHECKSUM")) fits_write_chksum(file, status);
}

}  // namespace hducopy
