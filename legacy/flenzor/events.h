/// The rows of the event table, read and copied in blocks: one by one they would take ten times as
/// long.
#pragma once

#include <fitsio.h>

#include <span>
#include <string>
#include <vector>

#include "columns.h"

namespace flenzor {

struct Event {
    long long row;
    double time;  ///< NaN for a null
    int chip, x, y, channel, grade;
};

class EventReader {
public:
    /// Events of a table without a time column get the default time.
    EventReader(fitsfile* table, const ColumnInfo& columns, double defaultTime);
    /// The next block of events; an empty one at the end. Throws when a row can't be read.
    std::span<const Event> next();

private:
    struct Source {
        int column;
        long long element, repeat;  ///< element from 0 on
    };
    Source findSource(int column, long long element = 0) const;
    template <typename T>
    bool readValues(const Source& source, int type, T* null, long long first, long long count,
                    std::vector<T>& values);
    bool readBlock(long long first, long long count);
    long long findBadRow(long long first, long long count);

    fitsfile* const table_;
    const double defaultTime_;
    const Source time_, chip_, x_, y_, channel_, grade_;
    long long rows_ = 0, blockRows_ = 0, firstRow_ = 1;
    std::vector<Event> events_;
    std::vector<double> times_;
    std::vector<int> numbers_;
};

/// Appends rows of one table to another with the same columns.
class RowCopier {
public:
    RowCopier(fitsfile* from, fitsfile* to);
    /// Rows in ascending order.
    void copy(std::span<const long long> rows);
    /// Writes what is pending.
    void finish();

private:
    void copyBytes(std::span<const long long> rows);
    void copyWithLists(std::span<const long long> rows);

    fitsfile *const from_, *const to_;
    long long width_ = 0, written_ = 0;
    bool hasLists_ = false;
    std::vector<unsigned char> bytes_;
};

}  // namespace flenzor
