/*
 * Loads a gain history from the second HDU of a FITS file into rows, each a span of time with a
 * factor for each of 32 pixels, and looks factors up by pixel and time. The constructor reads the
 * table column by column, and afterwards the file is no longer needed. A lookup first moves to the
 * row that holds the time and remembers it for the next call, so a table is changed by reading it.
 */
#include "drifttable.h"

#include <cmath>

#include "eventbank/eventbank.h"
#include "libzwutils_2.7/inputfile.h"
#include "modulework/modulework.h"

using modulework::check;
using modulework::formatted;
using zhvpi::DriftTable;

namespace {

std::vector<double> readColumn(fitsfile* file, const std::string& column) {
    int status = 0;
    // Undefined cells become NaN. A factor of that kind fails when an event needs it, and a row
    // with such a START or STOP holds no time at all.
    std::vector<double> values = fitscalls::readColumn<double>(file, column, NAN, &status);
    check(status,
          (status == COL_NOT_FOUND ? "fits_get_colnum('" : "fits_read_col_dbl('") + column + "')");
    return values;
}

}  // namespace

DriftTable::DriftTable(const std::string& name) : isUsed_(true) {
    zwutils::InputFile file(name);
    check(file.status, "fits_open_file", name);
    int type = 0;
    check(fits_movabs_hdu(file.handle, 2, &type, &file.status), "fits_movabs_hdu", name);
    if (type != BINARY_TBL) modulework::fail("hdutype is not BINARY_TBL (%d)", file.status);
    eventbank::requireSameEpoch(file.handle, name);
    fitscalls::convertColumns(file.handle, {"START", "STOP"}, "s");
    const std::vector<double> start = readColumn(file.handle, "START"),
                              stop = readColumn(file.handle, "STOP");
    const std::size_t rows = start.size();
    // START sets the number of rows, and the factors are filled in below, once each row exists.
    for (std::size_t row = 0; row < rows; ++row) rows_.push_back({start[row], stop[row], {}});
    for (int pixel = 0; pixel < pixels; ++pixel) {
        const std::vector<double> factors = readColumn(file.handle, formatted("PIXEL%02d", pixel));
        for (std::size_t row = 0; row < rows; ++row) rows_[row].factors[pixel] = factors[row];
    }
}

void DriftTable::findRow(double time) {
    // Spans include both ends, so a time on the border of two rows stays with the current one.
    if (current_ < rows_.size() && rows_[current_].holds(time)) return;
    // The search restarts at the first row, so times may also go back; that costs only speed.
    current_ = 0;
    while (current_ < rows_.size() && !rows_[current_].holds(time)) ++current_;
    if (current_ == rows_.size())
        modulework::fail("t=%f exceeds gain history file time region", time);
}

double DriftTable::factor(int pixel, double time) {
    if (isUsed_) findRow(time);
    const bool isKnown = pixel >= 0 && pixel < pixels;
    // The pixel is tested before it serves as an index.
    const double found = isKnown && isUsed_ ? rows_[current_].factors[pixel] : 1;
    if (!isKnown || !std::isfinite(found))
        modulework::fail("no drift factor for PIXEL=%d, TIME=%.3f", pixel, time);
    return found;
}
