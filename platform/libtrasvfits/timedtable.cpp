#include "timedtable.h"

#include <cmath>
#include <stdexcept>

#include "timedrows/rowsearch.h"

using trasvfits::TimedTable;

TimedTable::TimedTable(const std::string& name, const std::string& extension,
                       const std::vector<TimedColumn>& columns, int valueCount, DataTest hasData)
    : file_(name, extension),
      bindings_(file_),
      hasData_(hasData),
      rowCount_(static_cast<long>(qorfits::numRows(file_))) {
    bindings_.connectScalar(qorfits::readOnly, "TIME", read_.time);
    qorfits::convertColumns(file_, {"TIME"}, "s");
    for (const TimedColumn& column : columns)
        if (!column.unit.empty())
            qorfits::convertColumns(file_, {column.name.c_str()}, column.unit.c_str());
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
        for (int i = 0; i < valueCount; ++i)
            bindings_.connectScalar(qorfits::readOnly, columns.at(i).name, read_.values.at(i));
    }
    first_ = findPresent(1, 1);
    last_ = findPresent(rowCount_, -1);
}

void TimedTable::requireRows(const std::string& extension, const std::string& data) {
    if (hasRows()) return;
    bool hasTime = rowCount_ == 0;
    for (long number = 1; number <= rowCount_ && !hasTime; ++number)
        hasTime = std::isfinite(read(number).time);
    throw std::runtime_error(qorfits::fileName(file_) + ": no row of " + extension + " has " +
                             (hasTime ? data : "a TIME"));
}

void TimedTable::requireOrder() const {
    if (first_.time > last_.time)
        throw std::runtime_error(qorfits::fileName(file_) +
                                 ": the rows aren't in the order of TIME");
}

const trasvfits::TimedRow& TimedTable::read(long number) {
    qorfits::gotoRow(file_, number);
    qorfits::readRow(file_);
    read_.number = number;
    return read_;
}

bool TimedTable::isPresent(long number) {
    return std::isfinite(read(number).time) && hasData_(read_);
}

trasvfits::TimedRow TimedTable::findPresent(long number, int direction) {
    for (; number >= 1 && number <= rowCount_; number += direction)
        if (isPresent(number)) return read_;
    return {};
}

/// A missing row passes for the one before it, so that the search can step on it.
double TimedTable::timeOf(long number) {
    while (!isPresent(number)) --number;
    return read_.time;
}

void TimedTable::search(double time) {
    requireOrder();
    TimedRow before = first_, after = last_;
    if (first_.number == last_.number) {
        // There are no others.
    } else if (time < first_.time) {
        after = findPresent(first_.number + 1, 1);
    } else if (time >= last_.time) {
        before = findPresent(last_.number - 1, -1);
    } else {
        if (before_.number > 0) (before_.time <= time ? before : after) = before_;
        const long row =
            timedrows::findRowBefore(time, {before.number, before.time}, {after.number, after.time},
                                     [this](long number) { return timeOf(number); });
        before = findPresent(row, -1);
        after = findPresent(row + 1, 1);
    }
    before_ = before;
    after_ = after;
    requireOrderAround(time);
}

void TimedTable::requireOrderAround(double time) {
    const TimedRow earlier = findPresent(before_.number - 1, -1);
    const TimedRow later = findPresent(after_.number + 1, 1);
    const bool isOrdered = before_.time <= after_.time &&
                           (earlier.number == 0 || earlier.time <= before_.time) &&
                           (later.number == 0 || after_.time <= later.time);
    if (!isOrdered || !isAround(time))
        throw std::runtime_error(qorfits::fileName(file_) + ": the rows around row " +
                                 std::to_string(before_.number) + " aren't in the order of TIME");
}
