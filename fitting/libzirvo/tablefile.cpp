/*
 * Writes a table of double columns with its keywords to a FITS file. writeTable first has
 * requireWritable check the name, then fill passes the layout, the keywords and the cells to
 * CFITSIO, and finish gets the resulting status. One status runs through these calls in turn, and
 * CFITSIO routines do nothing once it is nonzero, so fill needs no check between them.
 */
#include "tablefile.h"

#include <fitsio.h>

#include <filesystem>

#include "fitscalls/fitscalls.h"
#include "libzwutils_2.7/outputfile.h"
#include "streams.h"
#include "usedfile.h"

namespace zirvo {
namespace {

// The -15 has CFITSIO write a double with up to 15 significant digits. In the last branch bool is
// the one alternative left, so std::get can't throw there.
void writeKeyword(fitsfile* file, const std::string& name, const KeywordValue& value, int* status) {
    const char* key = name.c_str();
    if (const auto* text = std::get_if<std::string>(&value))
        fitscalls::updateText(file, key, text->c_str(), nullptr, status);
    else if (const auto* real = std::get_if<double>(&value))
        fits_update_key_dbl(file, key, *real, -15, nullptr, status);
    else if (const auto* whole = std::get_if<int>(&value))
        fits_update_key_lng(file, key, *whole, nullptr, status);
    else
        fits_update_key_log(file, key, std::get<bool>(value), nullptr, status);
}

void fill(fitsfile* file, const Table& table, int* status) {
    std::vector<fitscalls::Column> columns;
    for (const auto& [name, format, unit, values] : table.columns)
        columns.push_back({name, format, unit});
    // The first column sets the row count, so there must be one, and the others need at least as
    // many values, since the loop below reads that many from each.
    const auto rows = static_cast<long long>(table.columns.front().values.size());
    fitscalls::appendTable(file, table.extension, rows, columns, status);
    for (const auto& [name, value] : table.keywords) writeKeyword(file, name, value, status);
    int number = 0;
    for (const TableColumn& column : table.columns)
        fits_write_col(file, TDOUBLE, ++number, 1, 1, rows,
                       const_cast<double*>(column.values.data()), status);
}

}  // namespace

// The test gives 1 or 0, which is where the copy starts: "!a.fits" becomes "a.fits", and "a.fits"
// stays whole.
std::string plainName(const std::string& name) { return name.substr(name.starts_with('!')); }

void requireWritable(const std::string& name) {
    const std::string path = plainName(name);
    if (isUsed(path))
        throw YellowAlert("The file " + path + " is in use here, so it can't be replaced.");
    if (path == name && std::filesystem::exists(path))
        throw YellowAlert("The file " + path + " exists. To replace it, write \"!\" before it.");
}

void writeTable(const std::string& name, const Table& table) {
    requireWritable(name);
    try {
        zwutils::OutputFile file(name);
        int status = 0;
        fill(file, table, &status);
        file.finish(status);
    } catch (const std::exception& error) {
        fits_clear_errmsg();
        throw YellowAlert(error.what());
    }
}

}  // namespace zirvo
