#include "drifttable.h"

#include "libzwutils_2.7/inputfile.h"
#include "modulework/modulework.h"

using modulework::check;
using modulework::formatted;
using zhvpi::DriftTable;

namespace {

std::vector<double> readColumn(fitsfile* file, const std::string& column, long rows) {
    std::vector<double> values(rows);
    int number = 0, status = 0;
    fits_get_colnum(file, CASEINSEN, const_cast<char*>(column.c_str()), &number, &status);
    check(status, "fits_get_colnum('" + column + "')");
    if (rows > 0) fits_read_col_dbl(file, number, 1, 1, rows, 0, values.data(), nullptr, &status);
    check(status, "fits_read_col_dbl('" + column + "')");
    return values;
}

}  // namespace

DriftTable::DriftTable(const std::string& name) : isUsed_(true) {
    zwutils::InputFile file(name);
    check(file.status, "fits_open_file", name);
    int type = 0;
    check(fits_movabs_hdu(file.handle, 2, &type, &file.status), "fits_movabs_hdu", name);
    if (type != BINARY_TBL) modulework::fail("hdutype is not BINARY_TBL (%d)", file.status);
    const long rows = zwutils::countRows(file);
    check(file.status, "fits_read_key('NAXIS2')", name);
    const std::vector<double> start = readColumn(file.handle, "START", rows),
                              stop = readColumn(file.handle, "STOP", rows);
    for (long row = 0; row < rows; ++row) rows_.push_back({start[row], stop[row], {}});
    for (int pixel = 0; pixel < pixels; ++pixel) {
        const std::vector<double> factors =
            readColumn(file.handle, formatted("PIXEL%02d", pixel), rows);
        for (long row = 0; row < rows; ++row) rows_[row].factors[pixel] = factors[row];
    }
}

void DriftTable::findRow(double time) {
    if (current_ < rows_.size() && rows_[current_].holds(time)) return;
    current_ = 0;
    while (current_ < rows_.size() && !rows_[current_].holds(time)) ++current_;
    if (current_ == rows_.size())
        modulework::fail("t=%f exceeds gain history file time region", time);
}

double DriftTable::factor(int pixel, double time) {
    if (isUsed_) findRow(time);
    if (pixel < 0 || pixel >= pixels)
        modulework::fail("no drift factor for PIXEL=%d, TIME=%.3f", pixel, time);
    return isUsed_ ? rows_[current_].factors[pixel] : 1;
}
