#include "hducopy.h"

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
    if (start == Start::firstWithData)
        fits_open_data(&file_, name.c_str(), READONLY, &status);
    else
        fits_open_file(&file_, name.c_str(), READONLY, &status);
    check(status);
}

Input::~Input() {
    int status = 0;
    fits_close_file(file_, &status);
}

void renewChecksums(fitsfile* file, int hdu, int* status) {
    fits_movabs_hdu(file, hdu, nullptr, status);
    char card[FLEN_CARD];
    int missing = 0;
    fits_write_errmark();
    fits_read_card(file, "CHECKSUM", card, &missing);
    fits_clear_errmark();
    if (missing == 0) fits_write_chksum(file, status);
}

}  // namespace hducopy
