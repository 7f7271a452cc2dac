/// The rows of the event table, and those that are kept.
#pragma once

#include <fitsio.h>

#include <limits>
#include <vector>

#include "columns.h"
#include "qorfits.h"

namespace flenzor {

struct Event {
    long long row;
    double time;  ///< NaN for a null
    int chip, x, y, channel, grade;
};

/// All rows of a table, unless others are named.
struct RowRange {
    long long first = 1, last = std::numeric_limits<long long>::max();
};

/// Reads the events of a table.
class EventReader {
public:
    /// Events of a table without a time column get the default time.
    EventReader(qorfits::FilePtr table, const ColumnInfo& columns, double defaultTime,
                const RowRange& rows = {});
    EventReader(const EventReader&) = delete;
    EventReader& operator=(const EventReader&) = delete;
    /// Does the task with each event.
    template <typename Task>
    void forEach(Task task) {
        for (long long row = rows_.first; row <= rows_.last && qorfits::readRowAt(table_, row);
             ++row)
            task(complete());
    }

private:
    /// The event of the row that was just read.
    const Event& complete();

    const qorfits::FilePtr table_;
    const std::size_t channelElement_;
    const RowRange rows_;
    qorfits::Router row_;
    Event event_{};
    std::vector<int> channels_;
};

/// Appends rows of one table to another with the same columns, many at once.
class RowCopier {
public:
    RowCopier(qorfits::FilePtr from, qorfits::FilePtr to) : from_(from), to_(to) {}
    void copy(long long row);
    /// Writes what is pending.
    void finish();

private:
    void writePending();

    const qorfits::FilePtr from_, to_;
    long long written_ = 0;
    std::vector<long long> rows_;
};

}  // namespace flenzor
