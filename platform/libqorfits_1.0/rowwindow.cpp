/*
 * Keeps a contiguous stretch of a table's rows in memory and moves it along as rows are asked for
 * or appended. A row that isn't held goes through load, which first writes back the changed ones,
 * then picks a new stretch by the pattern of access and reads it. Changes are kept as one range of
 * row numbers, and writeBack writes that range at once, making room in the file where needed. Rows
 * can therefore exist here before the file has them, until writeBack is called.
 */
#include "rowwindow.h"

#include <algorithm>
#include <cstring>
#include <limits>

#include "cfitsiostate/cfitsiostate.h"
#include "errors.h"

namespace qorfits {
namespace {

constexpr long long windowBytes = 512 * 1024;
constexpr long long firstReadBytes = 4096;  // what a jump reads, in case another one follows
// With an end of 0 this makes an empty range, which the first markChanged replaces at both ends.
constexpr long long unchanged = std::numeric_limits<long long>::max();

}  // namespace

// Changed rows of a former table must be written back beforehand, since setSpan would write them
// to the new one.
void RowWindow::attach(fitsfile* table, std::string where, int rowLimit) {
    table_ = table;
    where_ = std::move(where);
    rowLimit_ = rowLimit;
    rowLength_ = cfitsiostate::rowLength(table);
    rows_ = reserved_ = cfitsiostate::storedRows(table);
    spanLength_ = -1;  // so that even rows without a byte count as new
    setSpan(0, rowLength_);
}

void RowWindow::setSpan(long long begin, long long length) {
    if (begin == spanBegin_ && length == spanLength_) return;
    writeBack();
    drop();
    spanBegin_ = begin;
    spanLength_ = length;
    // Rows of 1000 bytes give 524. A limit given by the caller is honoured between 1 and 64 times
    // that, here 33536.
    capacity_ = std::max(1LL, windowBytes / std::max(1LL, length));
    if (rowLimit_ >= 0) capacity_ = std::clamp<long long>(rowLimit_, 1, 64 * capacity_);
    bytes_ = std::make_unique_for_overwrite<unsigned char[]>(capacity_ * spanLength_);
}

void RowWindow::drop() {
    first_ = 1;
    count_ = 0;
    ahead_ = 1;
    changedBegin_ = unchanged;
    changedEnd_ = 0;
}

void RowWindow::keepBehind(long long rows) {
    const long long keep = std::min(rows, count_);
    // The move comes before first_ changes, as address counts from it. Of rows 1 to 100, keeping
    // 12 leaves 89 to 100 at the front of the buffer. The others are lost, so changes must have
    // been written.
    std::memmove(bytes_.get(), address(first_ + count_ - keep), keep * spanLength_);
    first_ += count_ - keep;
    count_ = keep;
}

unsigned char* RowWindow::load(long long number) {
    if (number < 1 || number > rows_)
        fail("there is no row " + std::to_string(number) + " in " + where_);
    // The buffer is about to be refilled, and read may reach appended rows that the file doesn't
    // have yet.
    writeBack();
    const long long next = first_ + count_;
    // Small skips count as progress too. With 1000-byte rows, a jump to row 1 reads 4 rows, row 5
    // then brings 8 more, and row 13 another 16.
    if (count_ > 0 && number >= next && number - next <= ahead_ / 2) {
        // Steady progress: read more each time, and keep some rows for a caller who looks back.
        keepBehind(capacity_ / 8);
        ahead_ = std::min(2 * ahead_, capacity_);
        read(std::min(ahead_, capacity_ - count_));
    } else if (number < first_ && first_ - number <= capacity_) {
        // A short way back fills the whole window, beginning an eighth of it earlier: with 524
        // rows, asking for 999 reads 934 to 1457, as far as the table goes.
        first_ = std::max(1LL, number - capacity_ / 8);
        count_ = 0;
        read(capacity_);
    } else {
        first_ = number;
        count_ = 0;
        ahead_ = std::clamp(firstReadBytes / std::max(1LL, spanLength_), 1LL, capacity_);
        read(ahead_);
    }
    return address(number);
}

void RowWindow::read(long long rows) {
    const long long begin = first_ + count_;
    rows = std::min(rows, rows_ - begin + 1);
    transfer(false, begin, rows);
    count_ += rows;
}

void RowWindow::append() {
    const long long number = rows_ + 1;
    // The rows held must stay contiguous, so a window that doesn't end at the last row starts
    // afresh at the new one.
    if (number != first_ + count_) {
        writeBack();
        first_ = number;
        count_ = 0;
    } else if (count_ == capacity_) {
        writeBack();
        keepBehind(capacity_ / 8);
    }
    ++count_;
    ++rows_;
    std::memset(address(number), 0, spanLength_);
    markChanged(number);
}

void RowWindow::writeBack() {
    if (changedBegin_ >= changedEnd_) return;
    makeCurrent();
    const long long begin = changedBegin_, end = changedEnd_;
    // Cleared before the transfer, so a write that fails is not tried again by the next call.
    changedBegin_ = unchanged;
    changedEnd_ = 0;
    // The last table of a file grows as it is written, unless a heap or a gap would be overrun.
    if (!cfitsiostate::isLastHdu(table_) || cfitsiostate::bytesBehindRows(table_) > 0 || !isWhole())
        reserve(end - 1);
    transfer(true, begin, end - begin);
}

void RowWindow::makeCurrent() {
    int status = 0, columns = 0;
    // The number of columns isn't needed: CFITSIO puts a handle back on its own HDU before it
    // answers, and another handle to the same file may have moved away.
    fits_get_num_cols(table_, &columns, &status);
    check(status, "returning to " + where_);
    if (cfitsiostate::rowLength(table_) != rowLength_)
        fail("the columns of " + where_ + " were changed while its rows were in use");
}

void RowWindow::transfer(bool write, long long number, long long rows) {
    makeCurrent();
    int status = 0;
    const auto move = write ? fits_write_tblbytes : fits_read_tblbytes;
    if (isWhole()) {
        move(table_, number, 1, rows * rowLength_, address(number), &status);
    } else {
        // A partial span isn't contiguous in the file, so each row takes its own call. CFITSIO
        // does nothing once status is set, so one check after the loop finds the first error.
        for (long long row = number; row < number + rows; ++row)
            move(table_, row, spanBegin_ + 1, spanLength_, address(row), &status);
    }
    check(status, (write ? "writing rows " : "reading rows ") + std::to_string(number) + " to " +
                      std::to_string(number + rows - 1) + " of " + where_);
}

void RowWindow::reserve(long long number) {
    const long long present = cfitsiostate::storedRows(table_);
    if (number <= present) return;
    // Doubling keeps the cost of a row constant, though each time a heap or HDUs behind may move.
    const long long more = std::max({number - present, present, 100LL});
    int status = 0;
    fits_insert_rows(table_, present, more, &status);
    check(status, "adding rows to " + where_);
    reserved_ = present + more;
}

void RowWindow::trim() {
    const long long present = cfitsiostate::storedRows(table_);
    // A count other than the one reserved means that rows were added or removed by other means,
    // and then none are taken away.
    if (present <= rows_ || present != reserved_) return;
    int status = 0;
    fits_delete_rows(table_, rows_ + 1, present - rows_, &status);
    check(status, "removing unused rows of " + where_);
    reserved_ = rows_;
    drop();  // deleting rows packs the heap, so the cells' descriptors may have changed
}

}  // namespace qorfits
