#pragma once

#include <fitsio.h>

#include <source_location>
#include <string>
#include <vector>

#include "libqorfits_1.0/openfile.h"

namespace mirrortools {

/// One table of an input file, read column by column. What fails throws and names the file; the
/// texts that tell the step are as for checkForFITSError. Upper and lower case in column names are
/// the same.
class InputTable {
public:
    /// Opens the extension that the name selects, else the file's first table.
    explicit InputTable(const std::string& name, const std::string& opening = "opening");
    /// Opens the extension so called, whatever the name selects.
    InputTable(const std::string& name, const std::string& extension, const std::string& opening);

    const std::string& name() const { return name_; }
    /// CFITSIO's own handle, for what isn't here.
    fitsfile* file() const { return qorfits::cfitsio(file_); }

    // Keywords.
    std::string text(const std::string& keyword,
                     const std::string& reading = "reading keyword in") const;
    /// The other text when there is no such keyword.
    std::string textOr(const std::string& other, const std::string& keyword,
                       const std::string& reading = "reading keyword in") const;
    // An empty step is "reading keyword NAME in".
    double number(const std::string& keyword, const std::string& reading = "") const;
    long whole(const std::string& keyword, const std::string& reading = "") const;
    bool flag(const std::string& keyword) const;
    /// Ends the run for another telescope's file and reports another instrument's. kind is the
    /// file's in the messages, as in "mirror".
    void checkOrigin(const std::string& kind, const std::string& telescop,
                     const std::string& instrume,
                     std::source_location where = std::source_location::current()) const;

    long rowCount() const;
    void requireRows(std::source_location where = std::source_location::current()) const;

    int columnNumber(const std::string& column,
                     const std::string& finding = "getting column numbers in") const;
    /// From now on the column gives its numbers in that unit.
    void convert(const std::string& column, const char* unit) const;
    /// A whole column with one value a row, as int, long, double, bool or std::string. Null is NaN
    /// as double, and throws as a whole number; texts have no trailing blanks. Numbers with another
    /// unit than the given one are converted.
    template <typename T>
    std::vector<T> column(const std::string& column, const char* unit = "") const;
    /// A whole column of numbers. Throws where one is missing.
    std::vector<double> numbers(const std::string& column, const char* unit = "") const;
    /// The same for energies, which must tell their unit.
    std::vector<double> energies(const std::string& column, const char* unit) const;
    /// How many values a cell holds. Throws where each row may have another number of them.
    long cellLength(int column) const;
    /// So many numbers from a row on, counted from 1; lists stand one behind the other. Throws
    /// where a number is missing.
    std::vector<double> cells(int column, long firstRow, long count,
                              const std::string& reading) const;
    /// Throws unless the column has the unit, in any case: "SUBJECT, and TUNIT2 needs to VERB
    /// 'UNIT'".
    void requireUnit(const std::string& column, const std::string& unit, const std::string& subject,
                     const std::string& verb = "say",
                     std::source_location where = std::source_location::current()) const;

private:
    std::string name_;
    qorfits::OpenFile file_;
};

/// Whether a parameter names a file on disk, not a list of numbers.
bool isDiskFile(const std::string& value);

}  // namespace mirrortools
