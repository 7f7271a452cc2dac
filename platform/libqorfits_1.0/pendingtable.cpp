/*
 * Carries out what waited for a table: new columns, list lengths and the HDUs behind it.
 */
#include "pendingtable.h"

#include "cfitsiostate/cfitsiostate.h"
#include "departure.h"

namespace qorfits {

// The move and the header are worked out while CFITSIO's handle is still on the table, because
// rewrite_ lets go of it. The draft leaves columns_ first and so no longer counts as pending.
void PendingTable::moveRows(fitsfile* table) {
    const std::unique_ptr<TableDraft> columns = std::move(columns_);
    const TableMove move = columns->move(table);
    const std::string header = columns->fullHeader(table);
    rewrite_([&](const std::string& path) {
        DiskFile file(path, DiskFile::Mode::update);
        moveTable(file, move, header);
        file.close();
    });
}

void PendingTable::writeListLengths(fitsfile* table, const std::string& where) {
    if (std::exchange(listsChanged_, false)) renewListLengths(table, where);
}

void PendingTable::putBehindAside(fitsfile* table) {
    // Asked for now, while the handle is still there.
    const long long end = cfitsiostate::hduEnd(table);
    rewrite_([&](const std::string& path) { behind_ = std::make_unique<HdusBehind>(path, end); });
}

void PendingTable::putBehindBack() {
    if (!behind_) return;
    const std::unique_ptr<HdusBehind> behind = std::move(behind_);
    rewrite_([&](const std::string&) { behind->putBack(); });
}

}  // namespace qorfits
