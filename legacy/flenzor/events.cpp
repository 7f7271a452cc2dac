#include "events.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <stdexcept>

#include "cfitsiostate/cfitsiostate.h"
#include "fitscalls/lists.h"

namespace flenzor {
namespace {

constexpr long long pendingBytes = 1 << 19;
/// Stands for an undefined whole number; no range holds it.
constexpr int undefined = INT_MIN;

void check(int status, const std::string& step) {
    if (status == 0) return;
    char reason[FLEN_STATUS];
    fits_get_errstatus(status, reason);
    throw std::runtime_error(step + ": " + reason);
}

}  // namespace

EventReader::EventReader(qorfits::FilePtr table, const ColumnInfo& columns, double defaultTime)
    : table_(table), channelElement_(columns.channelElement), row_(table) {
    event_.time = defaultTime;
    if (!columns.time.empty()) row_.connectScalar(qorfits::readOnly, columns.time, event_.time);
    for (const auto& [column, value] :
         {std::pair(&columns.chip, &event_.chip), {&columns.x, &event_.x}, {&columns.y, &event_.y}})
        if (column->isUsed())
            row_.connectScalar(qorfits::readOnly, column->name, *value, qorfits::ifNull(undefined));
    if (columns.channel.isUsed()) {
        channels_.resize(qorfits::columnLength(table, columns.channel.name));
        row_.connectFixedLengthArray(qorfits::readOnly, columns.channel.name, channels_.data(),
                                     qorfits::ifNull(undefined));
    }
    if (!columns.grade.empty())
        row_.connectScalar(qorfits::readOnly, columns.grade, event_.grade,
                           qorfits::ifNull(undefined));
}

const Event& EventReader::complete() {
    event_.row = qorfits::currentRow(table_);
    if (!channels_.empty()) event_.channel = channels_[channelElement_];
    return event_;
}

RowCopier::RowCopier(qorfits::FilePtr from, qorfits::FilePtr to)
    : from_(from), to_(to), width_(cfitsiostate::rowLength(qorfits::cfitsio(to))) {}

void RowCopier::copy(long long row) {
    if (!rows_.empty() && (row < rows_.back() || (row - rows_.front() + 1) * width_ > pendingBytes))
        writePending();
    rows_.push_back(row);
}

void RowCopier::finish() {
    writePending();
    int status = 0;
    fitscalls::copyLists(qorfits::cfitsio(from_), qorfits::cfitsio(to_), &status);
    check(status, "Unable to copy the lists of " + qorfits::fileName(from_));
}

void RowCopier::writePending() {
    if (rows_.empty()) return;
    fitsfile *const from = qorfits::cfitsio(from_), *const to = qorfits::cfitsio(to_);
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
    written_ += std::ssize(rows_);
    rows_.clear();
}

}  // namespace flenzor
