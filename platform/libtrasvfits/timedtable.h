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

/// A FITS table, searched by its column TIME. Of the rows it keeps the times alone, and reads them
/// as it is asked. Rows without a time or without data count as missing, and so do strays.
class TimedTable {
public:
    using DataTest = bool (*)(const TimedRow&);

    /// The values are those of one column or, in this order, of several with one number each.
    /// Throws when the rows have no order in time.
    TimedTable(const std::string& name, const std::string& extension,
               const std::vector<TimedColumn>& columns, int valueCount, DataTest hasData);

    qorfits::FilePtr file() const { return file_; }
    long rowCount() const { return rowCount_; }
    /// False when all rows are missing; the functions below then mean nothing.
    bool hasRows() const { return !rows_.empty(); }
    double start() const { return rows_.front().time; }
    double stop() const { return rows_.back().time; }

    /// Throws when all rows are missing, and says whether it is their times or the data.
    void requireRows(const std::string& extension, const std::string& data) const;

    /// Any row, missing or not.
    const TimedRow& read(long number);

    /// Makes before() and after() the rows around a time, which after() doesn't belong to; beyond
    /// the table, its two first or last ones. They are the same when there is only one.
    void moveTo(double time) {
        if (!isAround(time)) search(time);
    }
    const TimedRow& before() const { return before_; }
    const TimedRow& after() const { return after_; }

private:
    struct RowTime {
        double time;
        long number;
    };

    void readOrder(DataTest hasData);
    bool isAround(double time) const {
        if (time < start()) return before_.number == rows_.front().number;
        if (time >= stop()) return after_.number == rows_.back().number;
        return before_.time <= time && time < after_.time;
    }
    void search(double time);

    qorfits::OpenFile file_;
    qorfits::Router bindings_;
    long rowCount_;
    TimedRow read_;
    bool hasTime_ = false;
    std::vector<RowTime> rows_;  ///< those that aren't missing, in the order of their times
    TimedRow before_, after_;    ///< number 0 until a time has been looked for
};

}  // namespace trasvfits
