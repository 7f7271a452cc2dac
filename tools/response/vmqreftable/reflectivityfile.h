#pragma once

#include <fitsio.h>

#include <memory>
#include <string>
#include <vector>

#include "fitscalls/fitscalls.h"
#include "libzwutils_2.7/outputfile.h"

namespace vmqreftable {

/// A FITS file to which tables are added. Whatever fails is kept until the next check, which
/// throws; its argument tells the step, as for checkForFITSError.
class ReflectivityFile {
public:
    /// A new file, or a changed copy of the old one unless the name begins with "!". Other runs
    /// that change the same file wait until this one has ended.
    explicit ReflectivityFile(const std::string& name);

    /// If the old file has such an extension, it is deleted, or without clobber refused.
    void removeOld(const std::string& extension, const std::string& refusal);

    struct Column : fitscalls::Column {
        std::string comment;
    };
    /// Returns the number of the new HDU, which is the current one.
    int createTable(const std::string& extension, size_t rowCount,
                    const std::vector<Column>& columns);
    void moveTo(int hdu);

    // Keywords of the current table.
    void writeText(const std::string& key, const std::string& value, const char* comment = nullptr);
    void writeWhole(const std::string& key, long value, const std::string& comment);
    void writeComment(const std::string& text);

    /// One cell of a list of numbers, or a column of single ones. Rows count from 1.
    void writeNumbers(int column, size_t row, const std::vector<double>& values);

    void check(const std::string& action);
    /// Writes what a table's header says of its data.
    void writeDateAndChecksums();
    /// The file takes its name, unless the run has failed.
    void close();

    const std::string& name() const { return file_->name(); }
    fitsfile* file() const { return *file_; }
    int* status() { return &status_; }

private:
    void copyFrom(const std::string& oldFile);

    std::unique_ptr<zwutils::OutputFile> file_;
    int status_ = 0;
};

}  // namespace vmqreftable
