/*
 * Reads keywords and columns from one table of a FITS file through CFITSIO, whose status codes
 * become errors that name the file. A constructor opens the file, hands it to file_ and stores the
 * number of rows, which the column readers then go by. They take column numbers, which columns
 * finds from names. The file is closed with the object or earlier by close, after which nothing
 * more can be read.
 */
#include "inputtable.h"

#include <cmath>

#include "fitscheck.h"
#include "nametext.h"
#include "report.h"

namespace vmqreftable {
namespace {

std::string unitKey(int column) { return "TUNIT" + std::to_string(column); }

/// The first element of each row, read by a function for one.
template <typename Read>
auto readColumn(long rowCount, const std::string& fileName, const Read& read) {
    // The element type is whatever read returns, so one loop serves numbers and texts.
    std::vector<decltype(read(0L, std::declval<int*>()))> values;
    values.reserve(rowCount);
    int status = 0;
    // FITS rows count from 1. The loop ends after the first failure, and the value added for that
    // row is lost with the others when the check below throws.
    for (long row = 1; row <= rowCount && status == 0; ++row) values.push_back(read(row, &status));
    checkForFITSError(status, "getting data from", fileName);
    return values;
}

}  // namespace

// Runs from a destructor, which must not throw, so the status is dropped. Use close to learn of a
// failure.
void InputTable::Closer::operator()(fitsfile* file) const {
    int status = 0;
    fits_close_file(file, &status);
}

InputTable::InputTable(const std::string& name, const std::string& opening) : name_(name) {
    int status = 0;
    fitsfile* file = nullptr;
    fits_open_table(&file, name.c_str(), READONLY, &status);
    // Taken over before the check, so that the file is closed if this or a later step throws. If
    // none was opened, the pointer is null and Closer isn't called.
    file_.reset(file);
    checkForFITSError(status, opening, name);
    countRows();
}

InputTable::InputTable(const std::string& name, const std::string& extension,
                       const std::string& opening)
    : name_(name) {
    int status = 0;
    fitsfile* file = nullptr;
    fits_open_file(&file, name.c_str(), READONLY, &status);
    file_.reset(file);
    checkForFITSError(status, opening, name);
    // The 0 accepts any version of the extension. CFITSIO wants a char* for the name, hence the
    // cast.
    fits_movnam_hdu(file, ANY_HDU, const_cast<char*>(extension.c_str()), 0, &status);
    checkForFITSError(status, "opening " + extension + " extension in", name);
    countRows();
}

void InputTable::countRows() {
    int status = 0;
    fits_get_num_rows(file_.get(), &rowCount_, &status);
    checkForFITSError(status, "getting number of rows in", name_);
}

std::vector<int> InputTable::columns(const std::vector<std::string>& names) const {
    std::vector<int> numbers;
    int status = 0;
    // CFITSIO calls do nothing once status is set, so one check after the loop is enough. The
    // address of the new element is used before the vector can grow again.
    for (const std::string& name : names)
        fits_get_colnum(file_.get(), CASEINSEN, const_cast<char*>(name.c_str()),
                        &numbers.emplace_back(), &status);
    checkForFITSError(status, "getting column numbers in", name_);
    return numbers;
}

std::string InputTable::key(const std::string& name, const std::string& reading) const {
    char value[FLEN_VALUE] = "";
    int status = 0;
    fits_read_key(file_.get(), TSTRING, name.c_str(), value, nullptr, &status);
    checkForFITSError(status, reading, name_);
    return value;
}

int InputTable::wholeKey(const std::string& name) const {
    int value = 0, status = 0;
    fits_read_key(file_.get(), TINT, name.c_str(), &value, nullptr, &status);
    checkForFITSError(status, "reading keyword in", name_);
    return value;
}

std::string InputTable::keyOr(const std::string& other, const std::string& name,
                              const std::string& reading) const {
    int status = 0;
    char card[FLEN_CARD];
    // The mark lets the messages of this lookup alone be removed from CFITSIO's error stack, as a
    // missing keyword is no error here.
    fits_write_errmark();
    fits_read_card(file_.get(), name.c_str(), card, &status);
    fits_clear_errmark();
    // After any other failure key reads the keyword again and reports what goes wrong.
    return status == KEY_NO_EXIST ? other : key(name, reading);
}

void InputTable::requireUnit(int column, const std::string& unit, const std::string& subject,
                             const std::string& verb, std::source_location where) const {
    // A column without a unit keyword already fails in key. The error carries the caller's place
    // in the source, unless another is given.
    if (!isEqualNoCase(key(unitKey(column)), unit))
        fail(subject + ", and " + unitKey(column) + " needs to " + verb + " '" + unit + "' in " +
                 name_,
             where);
}

std::vector<double> InputTable::numbers(int column) const {
    return readColumn(rowCount_, name_, [&](long row, int* status) {
        // CFITSIO puts the value of null in place of an undefined element.
        double value = 0, null = NAN;
        fits_read_col(file_.get(), TDOUBLE, column, row, 1, 1, &null, &value, nullptr, status);
        return value;
    });
}

std::vector<int> InputTable::wholes(int column) const {
    return readColumn(rowCount_, name_, [&](long row, int* status) {
        int value = 0;
        fits_read_col(file_.get(), TINT, column, row, 1, 1, nullptr, &value, nullptr, status);
        return value;
    });
}

std::vector<std::string> InputTable::texts(int column) const {
    int width = 0, widthStatus = 0;
    fits_get_col_display_width(file_.get(), column, &width, &widthStatus);
    checkForFITSError(widthStatus, "getting data from", name_);
    // One character more than the display width, for the terminating zero. The rows share this
    // buffer, so each text is copied out of it.
    std::string buffer(width + 1, '\0');
    return readColumn(rowCount_, name_, [&](long row, int* status) {
        // For strings CFITSIO expects an array of pointers; the address of cell serves as an array
        // of one.
        char* cell = buffer.data();
        fits_read_col(file_.get(), TSTRING, column, row, 1, 1, nullptr, &cell, nullptr, status);
        const std::string text = cell;
        // For a blank text the search gives npos, and adding 1 wraps round to 0, which leaves an
        // empty string.
        return text.substr(0, text.find_last_not_of(' ') + 1);
    });
}

std::vector<double> InputTable::energies(int column) const {
    std::vector<double> values = numbers(column);
    // In a keV column 1.5 becomes 1500, and NaN stays NaN.
    if (getEnergyUnit(file_.get(), name_, column) == KEV)
        for (double& value : values) value *= 1000;
    return values;
}

void InputTable::close() {
    int status = 0;
    // Released first, so that Closer won't close the file a second time, even if the check below
    // throws.
    fits_close_file(file_.release(), &status);
    checkForFITSError(status, "closing", name_);
}

}  // namespace vmqreftable
