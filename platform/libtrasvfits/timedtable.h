#pragma once

#include <array>
#include <string>
#include <vector>

#include "libqorfits_1.0/openfile.h"
#include "qorfits.h"

namespace trasvfits {

/// A row's time and the numbers that it holds.
struct TimedRow {
    long number = 0;
    double time = 0;
    std::array<double, 6> values{};
};

/// A column whose numbers are wanted in that unit; an empty one leaves them as they are.
struct TimedColumn {
    std::string name, unit;
};

/// A FITS table in the order of its column TIME, read as it is asked, a few rows at a time. Rows
/// without a time or without data count as missing.
class TimedTable {
public:
    using DataTest = bool (*)(const TimedRow&);

    /// The values are those of one column or, in this order, of several with one number each.
    TimedTable(const std::string& name, const std::string& extension,
               const std::vector<TimedColumn>& columns, int valueCount, DataTest hasData);

    qorfits::FilePtr file() const { return file_; }
    long rowCount() const { return rowCount_; }
    /// False when all rows are missing; the functions below then mean nothing.
    bool hasRows() const { return first_.number > 0; }
    double start() const { return first_.time; }
    double stop() const { return last_.time; }

    /// Throws when all rows are missing, and says whether it is their times or the data.
    void requireRows(const std::string& extension, const std::string& data);
    /// Throws when the table ends before it starts, as parts joined in the wrong order do: most
    /// times would seem to lie outside.
    void requireOrder() const;

    /// Any row, missing or not.
    const TimedRow& read(long number);

    /// Makes before() and after() the rows around a time, which after() doesn't belong to; beyond
    /// the table, its two first or last ones. They are the same when there is only one. Throws when
    /// these or their neighbours aren't in order: one wrong time leads the search astray.
    void moveTo(double time) {
        if (!isAround(time)) search(time);
    }
    const TimedRow& before() const { return before_; }
    const TimedRow& after() const { return after_; }

private:
    bool isAround(double time) const {
        if (time < first_.time) return before_.number == first_.number;
        if (time >= last_.time) return after_.number == last_.number;
        return before_.time <= time && time < after_.time;
    }
    void search(double time);
    void requireOrderAround(double time);
    double timeOf(long number);
    bool isPresent(long number);
    /// The first row from a number on, upwards or downwards, that isn't missing; number 0 when
    /// there is none.
    TimedRow findPresent(long number, int direction);

    qorfits::OpenFile file_;
    qorfits::Router bindings_;
    DataTest hasData_;
    long rowCount_;
    TimedRow read_;
    TimedRow first_, last_;
    TimedRow before_, after_;  ///< number 0 until a time has been looked for
};

}  // namespace trasvfits
