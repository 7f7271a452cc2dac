#include "events.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <stdexcept>

#include "cfitsiostate/cfitsiostate.h"

namespace flenzor {
namespace {

constexpr long long pendingBytes = 1 << 19;

void check(int status, const char* step) {
    if (status == 0) return;
    char reason[FLEN_STATUS];
    fits_get_errstatus(status, reason);
    throw std::runtime_error(std::string(step) + ": " + reason);
}

}  // namespace

EventReader::EventReader(qorfits::FilePtr table, const ColumnInfo& columns, double defaultTime)
    : table_(table), channelElement_(columns.channelElement), row_(table) {
    event_.time = defaultTime;
    if (!columns.time.empty())
        row_.connectScalar(qorfits::readOnly, columns.time, event_.time, &isTimeNull_);
    for (const auto& [column, value] :
         {std::pair(&columns.chip, &event_.chip), {&columns.x, &event_.x}, {&columns.y, &event_.y}})
        if (column->isUsed()) row_.connectScalar(qorfits::readOnly, column->name, *value);
    if (columns.channel.isUsed()) {
        channels_.resize(qorfits::columnLength(table, columns.channel.name));
        row_.connectFixedLengthArray(qorfits::readOnly, columns.channel.name, channels_.data());
    }
    if (!columns.grade.empty()) row_.connectScalar(qorfits::readOnly, columns.grade, event_.grade);
}

const Event& EventReader::complete() {
    event_.row = qorfits::currentRow(table_);
    if (isTimeNull_) event_.time = std::numeric_limits<double>::quiet_NaN();
    if (!channels_.empty()) event_.channel = channels_[channelElement_];
    return event_;
}

RowCopier::RowCopier(qorfits::FilePtr from, qorfits::FilePtr to)
    : from_(from), to_(to), written_(qorfits::numRows(to)) {
    const fitsfile* const table = qorfits::cfitsio(to);
    width_ = cfitsiostate::rowLength(table);
    hasLists_ = std::ranges::any_of(cfitsiostate::columns(table),
                                    [](const tcolumn& column) { return column.tdatatype < 0; });
}

void RowCopier::copy(long long row) {
    if (!rows_.empty() && (row - rows_.front() + 1) * width_ > pendingBytes) finish();
    rows_.push_back(row);
}

void RowCopier::finish() {
    if (rows_.empty()) return;
    fitsfile *const from = qorfits::cfitsio(from_), *const to = qorfits::cfitsio(to_);
    if (hasLists_)
        copyWithLists(from, to);
    else
        copyBytes(from, to);
    written_ += std::ssize(rows_);
    rows_.clear();
}

/// Lists lie behind the rows, which CFITSIO keeps together.
void RowCopier::copyWithLists(fitsfile* from, fitsfile* to) {
    int status = 0;
    for (std::size_t i = 0, next; i < rows_.size(); i = next) {
        next = i + 1;
        while (next < rows_.size() && rows_[next] == rows_[next - 1] + 1) ++next;
        fits_copy_rows(from, to, rows_[i], static_cast<LONGLONG>(next - i), &status);
    }
    check(status, "Unable to copy events");
}

void RowCopier::copyBytes(fitsfile* from, fitsfile* to) {
    const long long first = rows_.front();
    bytes_.resize((rows_.back() - first + 1) * width_);
    int status = 0;
    fits_read_tblbytes(from, first, 1, std::ssize(bytes_), bytes_.data(), &status);
    check(status, "Unable to read events");
    unsigned char* end = bytes_.data();
    for (const long long row : rows_) {
        std::memmove(end, &bytes_[(row - first) * width_], width_);
        end += width_;
    }
    fits_write_tblbytes(to, written_ + 1, 1, end - bytes_.data(), bytes_.data(), &status);
    check(status, "Unable to write events");
}

}  // namespace flenzor
