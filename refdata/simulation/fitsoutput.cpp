/*
 * Wraps cfitsio so that callers need not check single calls. One status is shared by all of them:
 * after a failure, cfitsio's writing functions return at once and leave it as it is, and close()
 * turns it into an exception.
 */
#include "fitsoutput.h"

#include <cstdio>
#include <stdexcept>
#include <utility>

FitsOutput::FitsOutput(const std::string& path) {
    // cfitsio refuses to create a file that exists already.
    std::remove(path.c_str());
    fitscalls::createNamed(path, &file_.handle, &file_.status);
}

void FitsOutput::writeImage(int type, long width, long height, const std::vector<double>& pixels) {
    long size[] = {width, height};
    fits_create_img(file_.handle, type, 2, size, &file_.status);
    fits_write_img(file_.handle, TDOUBLE, 1, width * height, const_cast<double*>(pixels.data()),
                   &file_.status);
}

void FitsOutput::startTable(const char* name, const std::vector<fitscalls::Column>& columns) {
    fitscalls::appendTable(file_.handle, name, 0, columns, &file_.status);
}

void FitsOutput::writeKey(const char* name, const char* value) {
    fits_write_key_str(file_.handle, name, value, nullptr, &file_.status);
}

void FitsOutput::writeKey(const char* name, double value) {
    // A negative number of decimals asks cfitsio for the general format, here with 15 significant
    // digits.
    fits_write_key_dbl(file_.handle, name, value, -15, nullptr, &file_.status);
}

void FitsOutput::writeKey(const char* name, int value) {
    fits_write_key_lng(file_.handle, name, value, nullptr, &file_.status);
}

void FitsOutput::writeTexts(int column, std::vector<const char*> values) {
    fits_write_col(file_.handle, TSTRING, column, 1, 1, static_cast<LONGLONG>(values.size()),
                   values.data(), &file_.status);
}

void FitsOutput::close() {
    // The handle is given up first, so that file_ keeps no pointer to a closed file even when this
    // throws.
    if (fits_close_file(std::exchange(file_.handle, nullptr), &file_.status) == 0) return;
    char text[FLEN_STATUS];
    fits_get_errstatus(file_.status, text);
    throw std::runtime_error(text);
}
