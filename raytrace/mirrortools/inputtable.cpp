/*
 * Reads one table of a FITS file and turns failures into errors that tell the step and the file's
 * name. The constructors open the file and move to a table; later calls work on that table through
 * one shared handle. A column read goes from the check of the name through the unit conversion to
 * the values, and the stricter numbers and energies build on column. A conversion stays in force
 * on the handle, so it also affects later reads of the same column.
 */
#include "inputtable.h"

#include <algorithm>
#include <cmath>
#include <concepts>
#include <filesystem>
#include <limits>

#include "fitscalls/fitscalls.h"
#include "fitscalls/unittexts.h"
#include "fitscheck.h"
#include "libqorfits_1.0/readtable.h"
#include "libqorfits_1.0/selecttable.h"
#include "libqorlog_1.0/report.h"
#include "libzwutils_2.7/inputnames.h"
#include "text/text.h"

using qorlog::fail;
using qorlog::logInfo;

namespace mirrortools {
namespace {

std::string unitKey(int column) { return "TUNIT" + std::to_string(column); }

/// What the table library throws tells the action, too.
template <typename Step>
auto attempt(const std::string& action, const std::string& fileName, Step step) {
    try {
        return step();
    } catch (const std::runtime_error& error) {
        // failWhile doesn't return, so the step's value is the only result and the return type can
        // be deduced from it.
        failWhile(action, fileName, error.what());
    }
}

qorfits::FilePtr open(const std::string& name, const std::string& opening) {
    qorfits::FilePtr file = nullptr;
    attempt(opening, name, [&] { qorfits::open(name, "", &file); });
    return file;
}

template <typename T>
void requireNumbers(const std::vector<T>& values, const std::string& column,
                    const std::string& fileName) {
    // Null arrives as NaN in floating point and as the type's smallest value in whole numbers, the
    // mark that column asks for.
    const auto isMissing = [](T value) {
        return std::floating_point<T> ? std::isnan(value) : value == std::numeric_limits<T>::min();
    };
    if (std::ranges::any_of(values, isMissing))
        fail("Column " + column + " lacks a number in " + fileName);
}

template <typename T>
T readKey(const InputTable& table, const std::string& keyword, const std::string& reading) {
    int status = 0;
    const auto value = fitscalls::readKey<T>(table.file(), keyword, &status);
    // Throws on failure, so value is dereferenced only after a successful read.
    checkForFITSError(status, reading.empty() ? "reading keyword " + keyword + " in" : reading,
                      table.name());
    return *value;
}

}  // namespace

InputTable::InputTable(const std::string& name, const std::string& opening)
    : name_(name), file_(open(name, opening)) {
    attempt(opening, name, [&] { qorfits::selectTable(file_); });
    logInfo(2) << "Processing file: " << name_ << std::endl;
}

InputTable::InputTable(const std::string& name, const std::string& extension,
                       const std::string& opening)
    : name_(name), file_(open(name, opening)) {
    attempt("opening " + extension + " extension in", name,
            [&] { qorfits::move(file_, extension); });
    logInfo(2) << "Processing file: " << name_ << std::endl;
}

std::string InputTable::text(const std::string& keyword, const std::string& reading) const {
    return readKey<std::string>(*this, keyword, reading);
}

std::string InputTable::textOr(const std::string& other, const std::string& keyword,
                               const std::string& reading) const {
    int status = 0;
    const auto value = fitscalls::readKey<std::string>(file(), keyword, &status);
    // Only a missing keyword gives the other text; any other read error still throws below.
    if (status == KEY_NO_EXIST) return other;
    checkForFITSError(status, reading, name_);
    return *value;
}

double InputTable::number(const std::string& keyword, const std::string& reading) const {
    return readKey<double>(*this, keyword, reading);
}
long InputTable::whole(const std::string& keyword, const std::string& reading) const {
    return readKey<long long>(*this, keyword, reading);
}
bool InputTable::flag(const std::string& keyword) const {
    return readKey<bool>(*this, keyword, "");
}

void InputTable::checkOrigin(const std::string& kind, const std::string& telescop,
                             const std::string& instrume, std::source_location where) const {
    const auto mismatch = [&](const std::string& keyword, const std::string& found,
                              const std::string& parameter, const std::string& expected) {
        return keyword + " keyword in " + kind + " file (" + found + ", in file " + name_ +
               ") and input parameter '" + parameter + "' (" + expected + ")";
    };
    // A missing keyword counts as empty text: a file without TELESCOP fails unless telescop is
    // empty too, while one without INSTRUME is at most logged.
    const std::string telescope = textOr("", "TELESCOP");
    if (!text::isEqualNoCase(telescope, telescop))
        fail(mismatch("TELESCOP", telescope, "telescop", telescop) + " must match", where);
    const std::string instrument = textOr("", "INSTRUME");
    if (!text::isEqualNoCase(instrument, instrume))
        logInfo(2, where) << mismatch("INSTRUME", instrument, "instrume", instrume)
                          << " do not match" << std::endl;
}

long InputTable::rowCount() const {
    return attempt("getting number of rows in", name_,
                   [&] { return static_cast<long>(qorfits::numRows(file_)); });
}

void InputTable::requireRows(std::source_location where) const {
    if (rowCount() == 0) fail("There are no rows in " + name_, where);
}

int InputTable::columnNumber(const std::string& column, const std::string& finding) const {
    int number = 0, status = 0;
    // CFITSIO treats the name as a template, so a wildcard that fits several columns gives a
    // non-zero status and throws as well. The cast is needed because the parameter isn't const.
    fits_get_colnum(file(), CASEINSEN, const_cast<char*>(column.c_str()), &number, &status);
    checkForFITSError(status, finding, name_);
    return number;
}

void InputTable::convert(const std::string& column, const char* unit) const {
    qorfits::convertColumns(file_, {column.c_str()}, unit);
}

template <typename T>
std::vector<T> InputTable::column(const std::string& column, const char* unit) const {
    // Called only for its check: a missing column fails here with its own message, before anything
    // is converted or read.
    columnNumber(column);
    if (*unit) convert(column, unit);
    // bool counts as integral, but its smallest value is false, so each false would pass for a
    // null.
    constexpr bool isWhole = std::integral<T> && !std::same_as<T, bool>;
    qorfits::NullMark null;
    // A whole number has no NaN, so null is read as the smallest value and rejected below. With a
    // 32-bit int, a cell that really holds -2147483648 is rejected as well.
    if constexpr (isWhole) null = qorfits::ifNull(std::numeric_limits<T>::min());
    std::vector<T> values = attempt("getting data from", name_,
                                    [&] { return qorfits::readColumn<T>(file_, column, null); });
    if constexpr (isWhole) requireNumbers(values, column, name_);
    return values;
}
// The template's body stands in this source file, so other files can link only to the types listed
// here. A new type needs a line of its own.
template std::vector<int> InputTable::column(const std::string&, const char*) const;
template std::vector<long> InputTable::column(const std::string&, const char*) const;
template std::vector<double> InputTable::column(const std::string&, const char*) const;
template std::vector<bool> InputTable::column(const std::string&, const char*) const;
template std::vector<std::string> InputTable::column(const std::string&, const char*) const;

std::vector<double> InputTable::numbers(const std::string& column, const char* unit) const {
    // this-> is needed because the parameter called column hides the method.
    const std::vector<double> values = this->column<double>(column, unit);
    requireNumbers(values, column, name_);
    return values;
}

std::vector<double> InputTable::energies(const std::string& column, const char* unit) const {
    // Reads the unit that the file states before numbers converts the column. A column without its
    // TUNIT keyword already fails in text.
    const std::string own = text(unitKey(columnNumber(column)), "checking units of energy in");
    // Some tables have eV and others keV, so none can be taken for granted.
    if (!fitscalls::tellsUnit(own) || !fitscalls::unitFactor(own, "keV"))
        fail("Energy column must have TUNIT of eV or keV, in file " + name_);
    return numbers(column, unit);
}

long InputTable::cellLength(int column) const {
    int status = 0, type = 0;
    long length = 0;
    fits_get_coltype(file(), column, &type, &length, nullptr, &status);
    checkForFITSError(status, "getting keyword information in", name_);
    // CFITSIO marks columns of variable length with a negative type; their rows have no common
    // count to return.
    if (type < 0)
        fail("Column " + std::to_string(column) + " in " + name_ +
             " must have the same number of values in each row");
    return length;
}

std::vector<double> InputTable::cells(int column, long firstRow, long count,
                                      const std::string& reading) const {
    std::vector<double> values(count);
    // CFITSIO puts this in place of nulls, and requireNumbers then finds it, so a null and a
    // stored NaN fail alike.
    double missing = NAN;
    int anyNull = 0, status = 0;
    // Starts at the first element of firstRow and runs on into the rows after it: with 3 values a
    // cell, firstRow 2 and count 6 read rows 2 and 3.
    fits_read_col(file(), TDOUBLE, column, firstRow, 1, count, &missing, values.data(), &anyNull,
                  &status);
    checkForFITSError(status, reading, name_);
    requireNumbers(values, std::to_string(column), name_);
    return values;
}

void InputTable::requireUnit(const std::string& column, const std::string& unit,
                             const std::string& subject, const std::string& verb,
                             std::source_location where) const {
    const std::string keyword = unitKey(columnNumber(column)), own = text(keyword);
    // A unit of the same kind isn't enough, since the factor must be 1: where keV is asked for, a
    // column in eV fails instead of being converted.
    if (!fitscalls::tellsUnit(own) || fitscalls::unitFactor(own, unit) != 1)
        fail(subject + ", and " + keyword + " needs to " + verb + " '" + unit + "' in " + name_,
             where);
    fitscalls::requireFactor(name_ + ": " + column, own, unit);  // warns where it can't be read
}

bool isDiskFile(const std::string& value) {
    // is_regular_file throws filesystem_error, which is a runtime_error, when the system can't
    // examine the path, as with a name that is too long. A file that doesn't exist simply gives
    // false.
    try {
        return std::filesystem::is_regular_file(zwutils::inputPath(value));
    } catch (const std::runtime_error&) {
        return false;  // a long list of numbers, for one
    }
}

}  // namespace mirrortools
