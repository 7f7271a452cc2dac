#pragma once

#include <fitsio.h>

#include <string>
#include <vector>

#include "layout.h"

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

    /// Gives the table its new columns, zero in each row. The handle is closed: the file is changed
    /// underneath.
    void apply(fitsfile* table, const std::string& path);

private:
    std::string headerFor(fitsfile* table, long long extra) const;

    std::string where_;
    fitsfile* header_ = nullptr;
    TableLayout layout_;
    std::vector<int> origins_;  // each column's index in the table as it is, or -1
};

}  // namespace qorfits
