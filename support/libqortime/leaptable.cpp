/*
 * Reads a leap second table from a FITS file into two maps, one by date and one by MJD. load opens
 * the file, finds the three columns, checks each row and fills a local table, which replaces the
 * caller's only after the file is closed. The caller's table is emptied first, so a failure at any
 * step leaves it empty. The helpers take the place of load along, so that their errors are
 * reported as its own.
 */
#include <fitsio.h>

#include <cmath>
#include <utility>

#include "celltexts/celltexts.h"
#include "fitscalls/fitscalls.h"
#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/inputnames.h"
#include "qortime.h"

using qorlog::fail;

namespace qortime::leapsec {
namespace {

using Place = std::source_location;  // of the exported function, whose errors all of them are

/// At the table that the file's name selects, else the first one.
void openTable(const std::string& name, fitscalls::File& file, const Place& place) {
    if (zwutils::openInput(name, &file.handle, &file.status))
        fail("unable to open leap second file for reading: " + name, place);
    int number = 0, type = 0;
    // HDU 1 is the primary one, where a file opened without a selection stands; the first
    // extension is HDU 2.
    const bool isSelected = fits_get_hdu_num(file.handle, &number) > 1;
    // A selected HDU is moved to again because this call also yields its type.
    if (fits_movabs_hdu(file.handle, isSelected ? number : 2, &type, &file.status))
        fail("unable to move to first extension of leap second file", place);
    if (type != BINARY_TBL)
        fail("first extension of leap second file is not a binary table", place);
}

struct Column {
    Column(fitsfile* file, const char* title, const Place& place)
        : name(title), number(fitscalls::findColumn(file, name)) {
        if (number == 0)
            fail("unable to get column number for " + name + " column in leapsecond file", place);
    }
    [[noreturn]] void failAt(long row, const Place& place) const {
        fail("unable to read " + name + " column for row " + std::to_string(row), place);
    }

    // Must stay before number, whose initializer reads it: members are initialized in the order of
    // their declaration.
    std::string name;
    int number;
};

double readNumber(fitsfile* file, const Column& column, long row, const Place& place) {
    int status = 0;
    const auto cell = fitscalls::readCells<double>(file, column.number, row, 1, NAN, &status);
    // isfinite also keeps NaN out of the map by MJD, whose ordering a NaN key would break.
    if (status || !std::isfinite(cell[0])) column.failAt(row, place);
    return cell[0];
}

/// A text that begins with yyyy-mm-dd, as yyyymmdd.
int readDate(fitsfile* file, const Column& column, long row, const Place& place) {
    int status = 0;
    const auto texts = celltexts::read(file, column.number, row, 1, 1, "", &status);
    // Ten characters are needed for the substr calls below, which take "2017-01-01" apart into
    // "20170101".
    if (status || texts.front().size() < 10) column.failAt(row, place);
    const std::string& text = texts.front();
    const std::string digits = text.substr(0, 4) + text.substr(5, 2) + text.substr(8, 2);
    // Without this check stoi could throw an exception of its own on letters; eight digits fit an
    // int.
    if (!isNumber(digits)) column.failAt(row, place);
    return std::stoi(digits);
}

}  // namespace

void load(const std::string& filename, LeapSecTable& table) {
    clear(table);
    const Place here = Place::current();
    fitscalls::File file;
    openTable(filename, file, here);
    const long long rows = fitscalls::countRows(file.handle, &file.status);
    if (file.status) fail("the leap second file " + filename + " is cut short");
    const Column dateColumn(file.handle, "DATE", here), mjdColumn(file.handle, "MJD", here),
        leapColumn(file.handle, "LEAPSECS", here);
    LeapSecTable result;
    for (long long row = 1; row <= rows; ++row) {
        const int date = readDate(file.handle, dateColumn, row, here);
        const double mjd = readNumber(file.handle, mjdColumn, row, here);
        const double leaps = readNumber(file.handle, leapColumn, row, here);
        // Compared as a double, so that 0.5 is refused instead of being cut to 0.
        if (leaps != 0 && std::abs(leaps) != 1)
            fail("leap second file has invalid number of leapseconds; must be 0, +/- 1");
        // Both maps get the same value. A later row with the same date or MJD replaces the earlier
        // one.
        result.leapsByDate[date] = result.leapsByMJD[mjd] = static_cast<int>(leaps);
    }
    // The handle is null before the close is tried, so file no longer refers to a closed file,
    // even on failure.
    if (fits_close_file(std::exchange(file.handle, nullptr), &file.status))
        fail("unable to close leapseconds file");
    table = std::move(result);
}

void clear(LeapSecTable& table) { table = {}; }

// One map is enough to look at, as load fills both together. A file without rows loads, but counts
// as not loaded.
bool isLoaded(const LeapSecTable& table) { return !table.leapsByDate.empty(); }

}  // namespace qortime::leapsec
