/*
 * Turns the tables and images of calibration files into Curves and Image values. readCurves
 * collects the rows and refuses values that aren't finite; checkGrid and checkShares then test
 * what it collected. readCurves leaves the grid's order to its callers, because a table may hold
 * several grids one after another.
 */
#include "tables.h"

#include <algorithm>
#include <cmath>

#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"
#include "text/numbers.h"

using qorlog::fail;

namespace merzoq {

void checkGrid(const std::vector<double>& grid, const std::string& where,
               const std::string& column) {
    if (grid.empty()) fail(where + ": the table is empty");
    // Equal neighbours fail too, since interpolation divides by their distance. Rows are counted
    // from 1 in the message: energies 2, 1 fail in row 2.
    for (std::size_t row = 0; row < grid.size(); ++row)
        if (!std::isfinite(grid[row]) || (row > 0 && grid[row] <= grid[row - 1]))
            fail(where + ": " + column + " doesn't ascend in row " + std::to_string(row + 1));
}

Curves readCurves(qorfits::FilePtr table, const std::string& gridColumn,
                  const std::string& column) {
    Curves curves;
    double x = 0;
    const long long length = qorfits::columnLength(table, column);
    if (length < 1) fail(qorfits::fileName(table) + ": the column " + column + " has no values");
    std::vector<double> values(length);
    qorfits::Router row(table);
    row.connectScalar(qorfits::readOnly, gridColumn, x);
    // The row reader keeps the addresses of x and values, so neither may move or change its size
    // until the loop is done. Each row overwrites them, hence the copies below.
    row.connectFixedLengthArray(qorfits::readOnly, column, values.data(), nullptr, values.size());
    qorfits::forEachRow(table, [&] {
        if (!std::ranges::all_of(values, [](double value) { return std::isfinite(value); }))
            fail(qorfits::fileName(table) + ": no valid " + column + " in row " +
                 std::to_string(qorfits::currentRow(table)));
        curves.grid.push_back(x);
        curves.values.push_back(values);
    });
    return curves;
}

Curves readSpectra(const std::string& file, const std::string& column, const char* unit) {
    const qorfits::OpenFile table(file);
    qorfits::selectTable(table);
    qorfits::convertColumns(table, {"ENERGY"}, "keV");
    // An empty unit skips the conversion, and the column's numbers are taken as they stand.
    if (*unit) qorfits::convertColumns(table, {column.c_str()}, unit);
    const Curves spectra = readCurves(table, "ENERGY", column);
    checkGrid(spectra.grid, file, "ENERGY");
    return spectra;
}

void checkShares(const Curves& curves, const std::string& file, const std::string& column) {
    // The limit lies well above 1 to let measured values such as 1.02 pass, while 77.55, plainly
    // in percent, fails. One value above it is enough.
    constexpr double highest = 2;
    for (const std::vector<double>& values : curves.values)
        for (const double value : values)
            if (value > highest)
                fail(file + ": " + column + " goes from 0 to 1 and can't be " +
                     text::precise(value));
}

Image<double> readPixels(const std::string& file, const std::string& extension, long xsize,
                         long ysize) {
    const qorfits::OpenFile image(file, extension);
    qorfits::Img2d<double> rows;
    long long width = 0, height = 0;
    qorfits::readImage(image, rows, width, height);
    if (width != xsize || height != ysize)
        fail(file + ", " + extension + ": an image of " + std::to_string(width) + " x " +
             std::to_string(height) + " pixels for a detector of " + std::to_string(xsize) + " x " +
             std::to_string(ysize));
    Image<double> pixels(xsize, std::vector<double>(ysize));
    // The image comes as [y][x], line by line, while Image is [x][y]; the size check above keeps
    // both indices in range.
    for (long x = 0; x < xsize; ++x)
        for (long y = 0; y < ysize; ++y) pixels[x][y] = rows[y][x];
    return pixels;
}

}  // namespace merzoq
