#pragma once

#include <fitsio.h>

#include <memory>
#include <string>

namespace qorfits {

/// The rows of a table that are held in memory, as the file's own bytes. They are read in large
/// stretches, and the changed ones written back together.
class RowWindow {
public:
    /// Starts anew on the table that the handle is on. rowLimit is the number of rows to hold at
    /// most; a negative one leaves the choice to the window.
    void attach(fitsfile* table, std::string where, int rowLimit);
    /// Forgets all rows; changed ones must have been written back.
    void drop();

    long long rows() const { return rows_; }  ///< in the table, appended ones included

    /// The bytes of a row, valid until another one is asked for.
    unsigned char* row(long long number) {
        return number >= first_ && number < first_ + count_ ? address(number) : load(number);
    }
    /// Adds a row of zeros behind the last one.
    void append();
    void markChanged(long long number) {
        if (number < changedBegin_) changedBegin_ = number;
        if (number >= changedEnd_) changedEnd_ = number + 1;
    }
    void writeBack();

    /// Very wide rows are held only in the span of bytes that is used.
    static constexpr long long wideRow = 30000;
    void setSpan(long long begin, long long length);

    /// Makes the file itself hold all rows up to this one, for callers that write into it directly.
    void reserve(long long number);
    /// Takes back what was reserved beyond the last row.
    void trim();

private:
    unsigned char* address(long long number) {
        return bytes_.get() + (number - first_) * spanLength_;
    }
    void makeCurrent();
    unsigned char* load(long long number);
    void read(long long rows);  ///< behind those held
    void keepBehind(long long rows);
    void transfer(bool write, long long number, long long rows);
    bool isWhole() const { return spanLength_ == rowLength_; }

    fitsfile* table_ = nullptr;
    std::string where_;
    int rowLimit_ = -1;
    long long rowLength_ = 0, rows_ = 0;
    long long reserved_ = 0;  // rows that the file held when last made longer
    long long spanBegin_ = 0, spanLength_ = 0;
    long long capacity_ = 1;  // rows
    std::unique_ptr<unsigned char[]> bytes_;
    long long first_ = 1, count_ = 0;
    long long ahead_ = 0;  // rows to read at the next sequential step
    long long changedBegin_ = 0, changedEnd_ = 0;
};

}  // namespace qorfits
