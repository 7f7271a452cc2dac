/// Reads the rows of a table in blocks, and its cells by what their columns really hold.
#pragma once

#include <string>

#include "fitsheader.h"

namespace highfits {

class TableReader {
public:
    /// The current HDU's table; another HDU counts as a table without columns. Units that columns
    /// are to have are chosen before.
    explicit TableReader(fitsfile* file, int rowsAtOnce = 1000);
    ~TableReader() { ReleaseBintable(&header_, &table_); }
    TableReader(const TableReader&) = delete;
    TableReader& operator=(const TableReader&) = delete;

    const FitsHeader& header() const { return header_; }
    long rowCount() const { return table_.nRows; }
    unsigned repeat(int column) const { return table_.repeat[column]; }

    enum class Case { matters, isIgnored };
    /// What the caller will ask of a column. Flags are at most 16 bits, or a number.
    enum class Kind { number, flags, text };
    /// -1 when there is none of that kind, or one without a cell.
    int find(const char* name, Case letterCase, Kind kind = Kind::number) const;

    /// Reads the next block, and returns how many rows it has; 0 behind the last.
    long readNext() { return read(firstRow_ + rowsRead_); }
    /// The same from a row on; rows count from 1.
    long read(long firstRow);

    // Rows count from 0, the block's first.

    double number(int column, long row, unsigned element = 0) const;
    int whole(int column, long row, unsigned element = 0) const;
    unsigned short flags(int column, long row) const;
    /// Without blanks at its end.
    std::string text(int column, long row) const;

private:
    fitsfile* file_;
    FitsHeader header_;
    BintableInfo table_{};
    long firstRow_ = 1, rowsRead_ = 0;
};

}  // namespace highfits
