#pragma once

#include <fitsio.h>

#include <string>
#include <vector>

#include "layout.h"
#include "rowmove.h"

namespace qorfits {

/// Columns that a table shall get. They stand in a copy of its header, in memory and without rows,
/// until all are known; then the rows are moved once.
class TableDraft {
public:
    /// where names the table in messages.
    TableDraft(fitsfile* table, std::string where);
    ~TableDraft();
    TableDraft(const TableDraft&) = delete;
    TableDraft& operator=(const TableDraft&) = delete;

    void insertColumn(int number, const std::string& name, const std::string& format);
    /// The header, for keywords that describe columns.
    fitsfile* header() { return header_; }
    void headerChanged();
    const TableLayout& layout() const { return layout_; }

    // What moveTable needs to give the table its new columns, which are zero in each row.
    TableMove move(fitsfile* table) const;
    std::string fullHeader(fitsfile* table) const;

private:
    std::string where_;
    fitsfile* header_ = nullptr;
    TableLayout layout_;
    std::vector<int> origins_;  // each column's index in the table as it is, or -1
};

}  // namespace qorfits
