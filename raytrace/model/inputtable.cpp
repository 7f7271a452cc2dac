/*
 * Wraps a CFITSIO table so that keywords and whole columns can be fetched by name, with each
 * call's status checked on the spot. The constructor opens the file and the object owns the handle
 * until close or the destructor gives it back. A column is read by sizing the vector to the
 * table's rows and letting the element type choose one of the readCells overloads. otherTable
 * makes the name for opening a further table of the same file.
 */
#include "inputtable.h"

#include "fitscheck.h"
#include "nametext.h"
#include "report.h"

namespace {

// The pointer serves only to choose the overload that gives CFITSIO's type code; it isn't
// followed.
int typeOf(const long*) { return TLONG; }
int typeOf(const double*) { return TDOUBLE; }

template <typename T>
void readCells(fitsfile* file, int column, std::vector<T>& values, int* status) {
    fits_read_col(file, typeOf(values.data()), column, 1, 1, values.size(), nullptr, values.data(),
                  nullptr, status);
}

void readCells(fitsfile* file, int column, std::vector<bool>& values, int* status) {
    // A vector of bool packs its elements and has no array to read into. CFITSIO fills one char
    // for each logical value, and any but 0 becomes true.
    std::vector<char> flags(values.size());
    fits_read_col(file, TLOGICAL, column, 1, 1, flags.size(), nullptr, flags.data(), nullptr,
                  status);
    values.assign(flags.begin(), flags.end());
}

void readCells(fitsfile* file, int column, std::vector<std::string>& values, int* status) {
    int width = 0;
    fits_get_col_display_width(file, column, &width, status);
    // One more than the widest cell, for the closing null character.
    std::string cell(width + 1, '\0');
    char* buffer = cell.data();
    // CFITSIO takes an array of char pointers for strings. Reading one row at a time lets a single
    // buffer serve for all; the loop ends at the first error, also one from the width above.
    for (size_t row = 0; row < values.size() && *status == 0; ++row) {
        fits_read_col(file, TSTRING, column, row + 1, 1, 1, nullptr, &buffer, nullptr, status);
        values[row] = buffer;
    }
}

}  // namespace

InputTable::InputTable(const std::string& name, const std::string& noExtension) : name_(name) {
    int status = 0;
    fits_open_table(&file_, name.c_str(), READONLY, &status);
    // The caller's message is used only for a missing extension. Other failures, and this one
    // without a message, go to the general check.
    if (status == BAD_HDU_NUM && !noExtension.empty()) fail(noExtension);
    checkForFITSError(status, "opening", name);
    logInfo(2) << "Processing file: " << name << std::endl;
}

// A failure to close is ignored here, since a destructor must not throw. After close the handle is
// null and isn't closed again.
InputTable::~InputTable() {
    int status = 0;
    if (file_) fits_close_file(file_, &status);
}

void InputTable::close() {
    int status = 0;
    fits_close_file(file_, &status);
    // Cleared before the check, so that the destructor doesn't close the file a second time if the
    // check throws.
    file_ = nullptr;
    checkForFITSError(status, "closing", name_);
}

void InputTable::checkMission(const std::string& kind, const Param& param,
                              std::source_location caller) const {
    // Gives an empty text when the values agree, whatever their case, else the start of a sentence
    // that the two uses below complete in their own way.
    const auto difference = [&](const std::string& keyword, const std::string& parameter,
                                const std::string& value) -> std::string {
        const std::string found = text(keyword, "getting " + keyword + " keyword in");
        if (isEqualNoCase(found, value)) return "";
        return keyword + " keyword in " + kind + " file (" + found + ", in file " + name_ +
               ") and input parameter '" + parameter + "' (" + value + ") ";
    };
    if (const auto telescope = difference("TELESCOP", "telescop", param.m_telescop);
        !telescope.empty())
        fail(telescope + "must match", caller);
    if (const auto instrument = difference("INSTRUME", "instrume", param.m_instrume);
        !instrument.empty())
        logInfo(2, caller) << instrument << "do not match" << std::endl;
}

std::string InputTable::text(const std::string& keyword, const std::string& action) const {
    int status = 0;
    char* value = nullptr;
    fits_read_key_longstr(file_, keyword.c_str(), &value, nullptr, &status);
    checkForFITSError(status, action, name_);
    // CFITSIO allocated the text, so it is copied before being given back.
    const std::string result = value;
    fits_free_memory(value, &status);
    return result;
}

double InputTable::number(const std::string& keyword) const {
    int status = 0;
    double value = 0;
    fits_read_key(file_, TDOUBLE, keyword.c_str(), &value, nullptr, &status);
    checkForFITSError(status, "reading keyword " + keyword + " in", name_);
    return value;
}

long InputTable::integer(const std::string& keyword) const {
    int status = 0;
    long value = 0;
    fits_read_key(file_, TLONG, keyword.c_str(), &value, nullptr, &status);
    checkForFITSError(status, "reading " + keyword + " keyword in", name_);
    return value;
}

bool InputTable::flag(const std::string& keyword) const {
    int status = 0, value = 0;
    // For a logical keyword CFITSIO writes an int, unlike the chars of a logical column.
    fits_read_key(file_, TLOGICAL, keyword.c_str(), &value, nullptr, &status);
    checkForFITSError(status, "reading keyword " + keyword + " in", name_);
    return value != 0;
}

long InputTable::numRows() const {
    int status = 0;
    long rows = 0;
    fits_get_num_rows(file_, &rows, &status);
    checkForFITSError(status, "getting number of rows in", name_);
    if (rows == 0) fail("There are no rows in " + name_);
    return rows;
}

int InputTable::columnNumber(const std::string& column, const std::string& action) const {
    int status = 0, number = 0;
    fits_get_colnum(file_, CASEINSEN, const_cast<char*>(column.c_str()), &number, &status);
    checkForFITSError(status, action, name_);
    return number;
}

template <typename T>
void InputTable::read(const std::string& column, std::vector<T>& values) const {
    int status = 0;
    // The size has to be set first, as readCells reads as many rows as the vector has elements. An
    // empty table has already failed in numRows.
    values.resize(numRows());
    readCells(file_, columnNumber(column), values, &status);
    checkForFITSError(status, "getting data from", name_);
}
// The template's body is in this source file, so other files can link only to the types listed
// here. A further type needs its line here and a matching typeOf or readCells.
template void InputTable::read(const std::string&, std::vector<long>&) const;
template void InputTable::read(const std::string&, std::vector<double>&) const;
template void InputTable::read(const std::string&, std::vector<std::string>&) const;
template void InputTable::read(const std::string&, std::vector<bool>&) const;

std::string otherTable(const std::string& name, const std::string& extension) {
    int status = 0;
    char file[FLEN_FILENAME] = "";
    // Cuts off an extension or filter that the name carries: mirror.fits[MIRROR] with SURFACE
    // becomes mirror.fits[SURFACE].
    fits_parse_rootname(const_cast<char*>(name.c_str()), file, &status);
    checkForFITSError(status, "getting filename of", name);
    return std::string(file) + "[" + extension + "]";
}
