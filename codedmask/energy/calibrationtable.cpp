/*
 * Opens a calibration file, finds the extension with the detector maps and copies maps out of its
 * columns. A file must be opened first and moved to its extension by find, as column and readMap
 * work on whichever extension is current.
 */
#include "calibrationtable.h"

#include <algorithm>

#include "jorvask.h"

namespace jorvask {

int CalibrationTable::open(const std::string& name) {
    int status = 0;
    return fitscalls::openNamed(name, READONLY, &file_.handle, &status);
}

int CalibrationTable::openData(const std::string& name) {
    int status = 0;
    return fitscalls::openData(name, READONLY, &file_.handle, &status);
}

bool CalibrationTable::isNamed(const std::string& extension) const {
    // The type stays an image if the call fails, so a failure counts as not having the name.
    int type = IMAGE_HDU, status = 0;
    fits_get_hdu_type(file_.handle, &type, &status);
    return type != IMAGE_HDU && fitscalls::isCalled(file_.handle, extension);
}

int CalibrationTable::find(const std::string& extension) {
    int status = 0;
    return isNamed(extension) ? 0 : fitscalls::moveToTable(file_.handle, extension, &status);
}

int CalibrationTable::find(int number, const std::string& extension) {
    if (number < 0) return find(extension);
    int status = 0;
    // CFITSIO counts HDUs from 1, so extension 2 is HDU 3.
    if (fits_movabs_hdu(file_.handle, number + 1, nullptr, &status)) return status;
    return isNamed(extension) ? 0 : BAD_HDU_NUM;
}

int CalibrationTable::column(const char* name, int& number) {
    int status = 0;
    return fits_get_colnum(file_.handle, CASEINSEN, const_cast<char*>(name), &number, &status);
}

// The map must have room for ZNQ_PIXELS values.
int CalibrationTable::readMap(int column, long row, float null, float* map) {
    int status = 0;
    std::ranges::copy(
        fitscalls::readCell<float>(file_.handle, column, row, ZNQ_PIXELS, null, &status), map);
    return status;
}

int CalibrationTable::readMap(const char* name, float null, float* map) {
    int number = 0;
    const int status = column(name, number);
    // Without a row given, the map is in the first.
    return status ? status : readMap(number, 1, null, map);
}

}  // namespace jorvask
