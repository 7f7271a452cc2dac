#include "calibrationtable.h"

#include "fitscalls/fitscalls.h"
#include "jorvask.h"

namespace jorvask {

CalibrationTable::~CalibrationTable() {
    int status = 0;
    if (file_) fits_close_file(file_, &status);
}

int CalibrationTable::open(const std::string& name) {
    int status = 0;
    return fitscalls::openNamed(name, READONLY, &file_, &status);
}

int CalibrationTable::openData(const std::string& name) {
    int status = 0;
    return fitscalls::openData(name, READONLY, &file_, &status);
}

bool CalibrationTable::isNamed(const std::string& extension) const {
    int type = IMAGE_HDU, status = 0;
    fits_get_hdu_type(file_, &type, &status);
    return type != IMAGE_HDU && fitscalls::isCalled(file_, extension);
}

int CalibrationTable::find(const std::string& extension) {
    int status = 0;
    return isNamed(extension) ? 0 : fitscalls::moveToTable(file_, extension, &status);
}

int CalibrationTable::find(int number, const std::string& extension) {
    if (number < 0) return find(extension);
    int status = 0;
    if (fits_movabs_hdu(file_, number + 1, nullptr, &status)) return status;
    return isNamed(extension) ? 0 : BAD_HDU_NUM;
}

int CalibrationTable::column(const char* name, int& number) {
    int status = 0;
    return fits_get_colnum(file_, CASEINSEN, const_cast<char*>(name), &number, &status);
}

int CalibrationTable::readMap(int column, long row, float null, float* map) {
    int status = 0, type = 0, haveNull = 0;
    long length = 0, width = 0;
    fits_get_coltype(file_, column, &type, &length, &width, &status);
    // CFITSIO would go on in the next row.
    if (status == 0 && length < ZNQ_PIXELS) status = BAD_ELEM_NUM;
    return fits_read_col_flt(file_, column, row, 1, ZNQ_PIXELS, null, map, &haveNull, &status);
}

int CalibrationTable::readMap(const char* name, float null, float* map) {
    int number = 0;
    const int status = column(name, number);
    return status ? status : readMap(number, 1, null, map);
}

}  // namespace jorvask
