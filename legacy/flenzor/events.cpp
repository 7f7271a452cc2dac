/*
 * Reads the events of a table into one reused record and copies chosen rows to another table.
 * EventReader ties the used columns to the fields of its event when it is made, and complete adds
 * what a plain read can't fill. RowCopier collects row numbers and writes them in blocks; finish
 * has to follow the last copy, or the rows still waiting are never written. CFITSIO status codes
 * become exceptions through check.
 */
#include "events.h"

#include <climits>
#include <stdexcept>

#include "fitscalls/lists.h"
#include "fitscalls/rows.h"

namespace flenzor {
namespace {

/// Stands for an undefined whole number; no range holds it.
constexpr int undefined = INT_MIN;

void check(int status, const std::string& step) {
    if (status == 0) return;
    char reason[FLEN_STATUS];
    fits_get_errstatus(status, reason);
    throw std::runtime_error(step + ": " + reason);
}

}  // namespace

// The columns are bound to the addresses of event_ and channels_, so these must stay where they
// are while rows are read.
EventReader::EventReader(qorfits::FilePtr table, const ColumnInfo& columns, double defaultTime,
                         const RowRange& rows)
    : table_(table), channelElement_(columns.channelElement), rows_(rows), row_(table) {
    // Without a time column nothing overwrites this, and each event keeps the default time.
    event_.time = defaultTime;
    if (!columns.time.empty()) row_.connectScalar(qorfits::readOnly, columns.time, event_.time);
    for (const auto& [column, value] :
         {std::pair(&columns.chip, &event_.chip), {&columns.x, &event_.x}, {&columns.y, &event_.y}})
        if (column->isUsed())
            row_.connectScalar(qorfits::readOnly, column->name, *value, qorfits::ifNull(undefined));
    if (columns.channel.isUsed()) {
        // The buffer gets its full size before its address is handed over; resizing it later could
        // move it.
        channels_.resize(qorfits::columnLength(table, columns.channel.name));
        row_.connectFixedLengthArray(qorfits::readOnly, columns.channel.name, channels_.data(),
                                     qorfits::ifNull(undefined));
    }
    if (!columns.grade.empty())
        row_.connectScalar(qorfits::readOnly, columns.grade, event_.grade,
                           qorfits::ifNull(undefined));
}

// To be called once a row has been read. The reference is to the same event each time, so the next
// row replaces its contents.
const Event& EventReader::complete() {
    event_.row = qorfits::currentRow(table_);
    if (!channels_.empty()) event_.channel = channels_[channelElement_];
    return event_;
}

void RowCopier::copy(long long row) {
    constexpr std::size_t most = 1 << 16;
    rows_.push_back(row);
    // Writing in blocks of 65536 rows bounds the memory for the list.
    if (rows_.size() == most) writePending();
}

// The remaining rows go first, then the lists that belong to the table.
void RowCopier::finish() {
    writePending();
    int status = 0;
    fitscalls::copyLists(qorfits::cfitsio(from_), qorfits::cfitsio(to_), &status);
    check(status, "Unable to copy the lists of " + qorfits::fileName(from_));
}

void RowCopier::writePending() {
    int status = 0;
    // FITS rows count from 1, so the second block begins at row 65537.
    fitscalls::copyRows(qorfits::cfitsio(from_), rows_, qorfits::cfitsio(to_), written_ + 1,
                        &status);
    check(status, "Unable to copy events of " + qorfits::fileName(from_));
    // The count must be taken before the list is cleared, and only after check has passed.
    written_ += std::ssize(rows_);
    rows_.clear();
}

}  // namespace flenzor
