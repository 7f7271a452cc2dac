/*
 * Opens a FITS table, sorts its usable rows by time and finds the two rows around a given time.
 * The constructor binds the columns to the one buffer read_, then passes once over the table to
 * keep times and row numbers in rows_. Later reads go back to the file by row number and fill the
 * same buffer, from which search() copies its two results.
 */
#include "timedtable.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <stdexcept>

#include "libqorfits_1.0/readtable.h"
#include "timedrows/strays.h"

using trasvfits::TimedTable;

TimedTable::TimedTable(const std::string& name, const std::string& extension,
                       const std::vector<TimedColumn>& columns, int valueCount, DataTest hasData)
    : file_(name, extension),
      bindings_(file_),
      rowCount_(static_cast<long>(qorfits::numRows(file_))) {
    bindings_.connectScalar(qorfits::readOnly, "TIME", read_.time);
    qorfits::convertColumns(file_, {"TIME"}, "s");
    for (const TimedColumn& column : columns)
        if (!column.unit.empty())
            qorfits::convertColumns(file_, {column.name.c_str()}, column.unit.c_str());
    // A single column has to hold all the values as a vector, such as POSITION with 3 numbers for
    // a valueCount of 3; several columns give one number each.
    if (columns.size() == 1) {
        const std::string& column = columns[0].name;
        const long long width = qorfits::columnRepeat(file_, column);
        if (width != valueCount)
            throw std::runtime_error(name + ": the column " + column + " has " +
                                     std::to_string(width) + " numbers a row instead of " +
                                     std::to_string(valueCount));
        bindings_.connectFixedLengthArray(qorfits::readOnly, column, read_.values.data(), nullptr,
                                          valueCount);
    } else {
        // at() throws when there are fewer columns than values, or more values than a row has room
        // for.
        for (int i = 0; i < valueCount; ++i)
            bindings_.connectScalar(qorfits::readOnly, columns.at(i).name, read_.values.at(i));
    }
    readOrder(hasData);
}

void TimedTable::readOrder(DataTest hasData) {
    std::vector<double> times;
    times.reserve(rowCount_);
    qorfits::forEachRow(file_, [&] {
        // Looks at every row, even one without data, so that requireRows() can tell missing times
        // from missing data.
        hasTime_ = hasTime_ || std::isfinite(read_.time);
        // A missing row keeps its place as NaN, because the order found below is used as an index
        // into times.
        times.push_back(hasData(read_) ? read_.time : std::numeric_limits<double>::quiet_NaN());
    });
    const auto order = timedrows::sortRows(times, qorfits::fileName(file_));
    rows_.reserve(order.size());
    // The indexes count from 0, FITS rows from 1.
    for (const std::size_t row : order) rows_.push_back({times[row], static_cast<long>(row) + 1});
}

void TimedTable::requireRows(const std::string& extension, const std::string& data) const {
    if (hasRows()) return;
    throw std::runtime_error(qorfits::fileName(file_) + ": no row of " + extension + " has " +
                             (hasTime_ || rowCount_ == 0 ? data : "a TIME"));
}

// The result refers to the shared buffer, so the next read overwrites it; copy it to keep it.
const trasvfits::TimedRow& TimedTable::read(long number) {
    qorfits::gotoRow(file_, number);
    qorfits::readRow(file_);
    read_.number = number;
    return read_;
}

void TimedTable::search(double time) {
    // With rows at 10, 20 and 30, a time of 20 gives later = 2 and so the rows 20 and 30. A time
    // of 5 is clamped to the first two rows, 40 to the last two. With one row, last is 0 and both
    // results are that row.
    const long later = std::ranges::upper_bound(rows_, time, {}, &RowTime::time) - rows_.begin();
    const long last = std::ssize(rows_) - 1;
    const long before = std::clamp(later - 1, 0L, std::max(last - 1, 0L));
    before_ = read(rows_[before].number);
    after_ = read(rows_[std::min(before + 1, last)].number);
}
