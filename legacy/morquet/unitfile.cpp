#include "unitfile.h"

#include "filenames/filenames.h"
#include "libjyv/messages.h"

extern "C" {
void ftopen_(int* unit, const char* name, int* mode, int* blockSize, int* status, long length);
void ftclos_(int* unit, int* status);
}

namespace morquet {

void failAloud(int status, const std::string& message) {
    jyv::echo(message);
    throw Failure(status, message);
}

int findColumn(fitsfile* table, const std::string& name, int* status) {
    const fitscalls::Quiet quiet;
    int column = 0;
    std::string sought = name;
    fits_get_colnum(table, CASEINSEN, sought.data(), &column, status);
    return *status ? 0 : column;
}

int requireColumn(fitsfile* table, const std::string& name, const std::string& message) {
    int status = 0;
    const int column = findColumn(table, name, &status);
    require(status, message);
    return column;
}

std::vector<double> readColumn(fitsfile* table, int column, long rows, int* status) {
    std::vector<double> values(static_cast<std::size_t>(std::max(rows, 0L)));
    if (rows > 0) readCells(table, column, 1, 1, static_cast<int>(rows), values.data(), status);
    return values;
}

int moveToTable(fitsfile* file, const std::string& name) {
    const fitscalls::Quiet quiet;
    std::string sought = name;
    int status = 0;
    return fits_movnam_hdu(file, BINARY_TBL, sought.data(), 0, &status);
}

int closeUnit(int unit) {
    int status = 0;
    ftclos_(&unit, &status);
    return status;
}

UnitFile::UnitFile(int unit, const std::string& name, int mode, const std::string& message)
    : unit_(unit) {
    const quvels::FileName parsed = quvels::parseFileName(name);
    namesExtension_ = parsed.extension.has_value();
    extension_ = parsed.extension.value_or(1);
    int status = 0, blockSize = 0;
    ftopen_(&unit, parsed.bare.c_str(), &mode, &blockSize, &status,
            static_cast<long>(parsed.bare.size()));
    require(status, message);
    file_ = CUnit2FITS(unit);
}

UnitFile::~UnitFile() {
    if (!isKept_) closeUnit(unit_);
}

int UnitFile::moveToTable(int extension, const std::string& moveMessage,
                          const std::string& typeMessage) {
    int status = 0, type = IMAGE_HDU;
    require(fits_movabs_hdu(file_, extension + 1, &type, &status), moveMessage);
    if (type == IMAGE_HDU) throw Failure(1, typeMessage);
    long rows = 0;
    require(fits_get_num_rows(file_, &rows, &status), typeMessage);
    return static_cast<int>(rows);
}

int UnitFile::close() {
    isKept_ = true;
    return closeUnit(unit_);
}

}  // namespace morquet
