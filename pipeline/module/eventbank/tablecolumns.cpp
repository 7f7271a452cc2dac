#include "tablecolumns.h"

#include <algorithm>
#include <cmath>

#include "modulework/modulework.h"

using modulework::check;
using modulework::formatted;

long zhvevents::countRows(fitsfile* file) {
    long rows = 0;
    int status = 0;
    check(fits_get_num_rows(file, &rows, &status), "fits_read_key('NAXIS2')");
    return rows;
}

int zhvevents::findColumn(fitsfile* file, const char* column) {
    int number = 0, status = 0;
    fits_get_colnum(file, CASESEN, const_cast<char*>(column), &number, &status);
    check(status, formatted("fits_get_colnum('%s')", column));
    return number;
}

std::vector<double> zhvevents::readTimes(fitsfile* file) {
    std::vector<double> times(countRows(file));
    const int column = findColumn(file, "TIME");
    int status = 0;
    if (!times.empty())
        fits_read_col_dbl(file, column, 1, 1, times.size(), 0, times.data(), nullptr, &status);
    check(status, "fits_read_col_dbl('TIME')");
    std::ranges::replace_if(
        times, [](double time) { return std::isnan(time); }, 0.0);
    return times;
}
