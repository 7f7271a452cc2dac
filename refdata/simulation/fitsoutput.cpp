#include "fitsoutput.h"

#include <cstdio>
#include <stdexcept>

#include "fitscalls/fitscalls.h"

FitsOutput::FitsOutput(const std::string& path) {
    std::remove(path.c_str());
    fitscalls::createNamed(path, &file_, &status_);
}

FitsOutput::~FitsOutput() {
    int status = 0;
    if (file_) fits_close_file(file_, &status);
}

void FitsOutput::writeImage(int type, long width, long height, const std::vector<double>& pixels) {
    long size[] = {width, height};
    fits_create_img(file_, type, 2, size, &status_);
    fits_write_img(file_, TDOUBLE, 1, width * height, const_cast<double*>(pixels.data()), &status_);
}

void FitsOutput::startTable(const char* name, const std::vector<ColumnForm>& columns) {
    fits_create_tbl(file_, BINARY_TBL, 0, 0, nullptr, nullptr, nullptr, name, &status_);
    int number = 0;
    for (const ColumnForm& column : columns) {
        fits_insert_col(file_, ++number, const_cast<char*>(column.name),
                        const_cast<char*>(column.form), &status_);
        if (*column.unit) writeKey(("TUNIT" + std::to_string(number)).c_str(), column.unit);
    }
}

void FitsOutput::writeKey(const char* name, const char* value) {
    fits_write_key_str(file_, name, value, nullptr, &status_);
}

void FitsOutput::writeKey(const char* name, double value) {
    fits_write_key_dbl(file_, name, value, -15, nullptr, &status_);
}

void FitsOutput::writeKey(const char* name, int value) {
    fits_write_key_lng(file_, name, value, nullptr, &status_);
}

void FitsOutput::writeTexts(int column, std::vector<const char*> values) {
    fits_write_col(file_, TSTRING, column, 1, 1, static_cast<LONGLONG>(values.size()),
                   values.data(), &status_);
}

void FitsOutput::close() {
    fits_close_file(file_, &status_);
    file_ = nullptr;
    if (status_ == 0) return;
    char text[FLEN_STATUS];
    fits_get_errstatus(status_, text);
    throw std::runtime_error(text);
}
