/*
 * Opens FITS files on unit numbers that the caller chose, finds tables, columns and row counts in
 * them, and turns a failing status into a thrown Failure. A UnitFile holds its unit from
 * construction on, and its destructor closes the unit unless keepOpen or close came before.
 */
#include "unitfile.h"

#include "filenames/filenames.h"
#include "libjyv/messages.h"

extern "C" void ftclos_(int* unit, int* status);

namespace morquet {

void failAloud(int status, const std::string& message) {
    jyv::echo(message);
    throw Failure(status, message);
}

int requireColumn(fitsfile* table, const std::string& name, const std::string& message) {
    const int column = fitscalls::findColumn(table, name);
    if (column == 0) throw Failure(COL_NOT_FOUND, message);
    return column;
}

int countRows(fitsfile* table, const std::string& message) {
    int status = 0;
    const long long rows = fitscalls::countRows(table, &status);
    require(status, message);
    return static_cast<int>(rows);
}

int moveToTable(fitsfile* file, const std::string& name) {
    const fitscalls::Quiet quiet;
    int status = 0;
    return fitscalls::moveToTable(file, name, &status);
}

int closeUnit(int unit) {
    int status = 0;
    ftclos_(&unit, &status);
    return status;
}

UnitFile::UnitFile(int unit, const std::string& name, int mode, const std::string& message)
    : unit_(unit) {
    const quvels::FileName parsed = quvels::parseFileName(name);
    if (fitscalls::isFiltered(parsed.selection))
        throw Failure(URL_PARSE_ERROR, "This input can't be filtered by its name: " + name);
    namesExtension_ = parsed.extension.has_value();
    extension_ = parsed.extension.value_or(1);
    int status = 0;
    require(fitscalls::openUnit(unit, parsed.bare, mode, &status), message);
    file_ = CUnit2FITS(unit);
}

UnitFile::~UnitFile() {
    if (!isKept_) closeUnit(unit_);
}

int UnitFile::moveToTable(int extension, const std::string& moveMessage,
                          const std::string& typeMessage) {
    int status = 0, type = IMAGE_HDU;
    // HDUs are counted from 1 and the primary one comes first, so extension 1 is HDU 2. An image
    // there fails, too, since only a table has rows.
    require(fits_movabs_hdu(file_, extension + 1, &type, &status), moveMessage);
    if (type == IMAGE_HDU) throw Failure(1, typeMessage);
    return countRows(file_, typeMessage);
}

int UnitFile::close() {
    // Set before the closing, so that the destructor leaves the unit alone even where this closing
    // fails.
    isKept_ = true;
    return closeUnit(unit_);
}

}  // namespace morquet
