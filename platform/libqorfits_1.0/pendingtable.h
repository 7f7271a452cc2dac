#pragma once

#include <fitsio.h>

#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "hdusbehind.h"
#include "heap.h"
#include "tabledraft.h"

namespace qorfits {

/// What the current table's file still lacks. CFITSIO would move rows, heap and later HDUs for each
/// new column, row and list, so they wait here until the table is settled.
class PendingTable {
public:
    using Change = std::function<void(const std::string& path)>;
    /// rewrite lets a change be made to the file on disk while no handle of CFITSIO's is on it.
    explicit PendingTable(std::function<void(const Change&)> rewrite)
        : rewrite_(std::move(rewrite)) {}

    /// The draft that holds the new columns; null when none wait.
    TableDraft* columns() const { return columns_.get(); }
    void startColumns(fitsfile* table, const std::string& where) {
        columns_ = std::make_unique<TableDraft>(table, where);
    }
    void writeColumns(fitsfile* table) {
        if (columns_) moveRows(table);
    }

    /// The elements of the lists, also for those who only read them.
    Heap& heap() { return heap_; }
    void writeHeap() { heap_.isAside() ? heap_.putBack() : heap_.writeBack(); }
    /// TFORM must tell the greatest length of the lists, which may have changed.
    void noteLists() { listsChanged_ = true; }
    void writeListLengths(fitsfile* table, const std::string& where);

    /// Takes the HDUs behind the table, which must be written out, from the file.
    void putBehindAside(fitsfile* table);
    void putBehindBack();

private:
    void moveRows(fitsfile* table);

    std::function<void(const Change&)> rewrite_;
    std::unique_ptr<TableDraft> columns_;
    Heap heap_;
    bool listsChanged_ = false;
    std::unique_ptr<HdusBehind> behind_;
};

}  // namespace qorfits
