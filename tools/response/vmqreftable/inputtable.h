#pragma once

#include <fitsio.h>

#include <memory>
#include <source_location>
#include <string>
#include <vector>

namespace vmqreftable {

/// One table of an input file, read column by column. What fails throws and names the file.
class InputTable {
public:
    /// Opens the extension that the name selects, else the file's first table. opening tells the
    /// step in an error, as for checkForFITSError.
    InputTable(const std::string& name, const std::string& opening);
    /// Opens the extension so called, whatever the name selects.
    InputTable(const std::string& name, const std::string& extension, const std::string& opening);

    const std::string& name() const { return name_; }

    /// The numbers of columns, found without regard to case.
    std::vector<int> columns(const std::vector<std::string>& names) const;

    // reading tells the step in an error.
    std::string key(const std::string& name,
                    const std::string& reading = "reading keyword in") const;
    int wholeKey(const std::string& name) const;
    /// The other text when there is no such keyword.
    std::string keyOr(const std::string& other, const std::string& name,
                      const std::string& reading = "reading keyword in") const;
    /// Throws unless the column has the unit, in any case: "SUBJECT, and TUNIT2 needs to VERB
    /// 'UNIT'".
    void requireUnit(int column, const std::string& unit, const std::string& subject,
                     const std::string& verb = "say",
                     std::source_location where = std::source_location::current()) const;

    // Whole columns, of lists the first elements. Nulls are NaN; texts have no trailing blanks.
    std::vector<double> numbers(int column) const;
    std::vector<int> wholes(int column) const;
    std::vector<std::string> texts(int column) const;

    /// The same for a column in eV or keV, converted to eV.
    std::vector<double> energies(int column) const;

    void close();

private:
    struct Closer {
        void operator()(fitsfile* file) const;
    };

    void countRows();

    std::string name_;
    std::unique_ptr<fitsfile, Closer> file_;
    long rowCount_ = 0;
};

}  // namespace vmqreftable
