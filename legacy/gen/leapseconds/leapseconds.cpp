/*
 * Counts the leap seconds between the start of a year and a moment, from a FITS table that is kept
 * for the whole run once it has been read. The start of the year is first placed on the table's
 * own line of time, which includes the leap seconds; the answer is then the difference of two
 * running sums, one up to the moment and one up to that start.
 */
#include "leapseconds.h"

#include <fitsio.h>

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "arithmetic/day.h"
#include "calendar/calendar.h"
#include "cfaces/cfaces.h"
#include "fitscalls/fitscalls.h"
#include "libjyv/messages.h"
#include "messages/messages.h"

namespace {

struct LeapSecond {
    double moment, step;  ///< the moment after it, and its length
};

struct LeapTable {
    int year = 0;  ///< at whose start the moments are 0
    std::vector<LeapSecond> rows;

    // A row counts from its moment on, that moment included, so within the leap second itself it
    // doesn't count yet.
    double countUpTo(double moment) const {
        double sum = 0;
        for (const LeapSecond& row : rows)
            if (row.moment <= moment) sum += row.step;
        return sum;
    }
};

LeapTable readRows(fitsfile* file, int* status) {
    LeapTable table;
    fits_movabs_hdu(file, 2, nullptr, status);
    fitscalls::readKey(file, "REFYEAR", table.year, status);
    const auto moments = fitscalls::readColumn<double>(file, "SECONDS", NAN, status),
               steps = fitscalls::readColumn<double>(file, "LEAPSECS", NAN, status);
    // Missing values come as NaN, and the sum is NaN if either is, so half a row is never kept.
    // The status is checked first because the columns may not match after a failed read.
    for (std::size_t i = 0; *status == 0 && i < moments.size(); ++i)
        if (!std::isnan(moments[i] + steps[i])) table.rows.push_back({moments[i], steps[i]});
    // startOf walks the rows in order of time and adds to its start on the way, so it needs them
    // ascending.
    std::ranges::stable_sort(table.rows, {}, &LeapSecond::moment);
    return table;
}

std::optional<LeapTable> readTable(const std::string& name, int* status) {
    fitsfile* file = nullptr;
    if (fitscalls::openNamed(name, READONLY, &file, status)) {
        jyv::error(" Error finding leapsecond file" + name);
        return std::nullopt;
    }
    const LeapTable table = readRows(file, status);
    // Closing has a status of its own: it can neither hide a read error nor spoil a table that was
    // read.
    int ignored = 0;
    fits_close_file(file, &ignored);
    if (*status == 0) return table;
    jyv::error(" Error in reading leapsecond file");
    quvels::reportFitsStatus(*status);
    return std::nullopt;
}

/// The start of a year on the table's line of time.
double startOf(int year, const LeapTable& table) {
    double start =
        day::seconds * (quvels::dayNumber({year, 1, 1}) - quvels::dayNumber({table.year, 1, 1}));
    // row.moment - row.step is where the leap second begins, and a year due right there starts
    // after it. With a step of 1 and a moment of 101, a start of 100 becomes 101. Later rows are
    // compared with the start already moved.
    for (const LeapSecond& row : table.rows)
        if (start >= row.moment - row.step) start += row.step;
    return start;
}

}  // namespace

int quvels::leapSeconds(double seconds, int referenceYear, const std::string& file, int* status) {
    // Stays empty after a failure, so a later call with status 0 tries again, perhaps with another
    // file. Once it is filled, the file argument no longer matters.
    static std::optional<LeapTable> table;
    if (*status) return 0;
    if (!table) table = readTable(file, status);
    if (!table) return 0;
    const double start = startOf(referenceYear, *table);
    // With leap seconds of 1 at 101 and 201 and the year starting at 101, a moment 150 later is
    // 251: 2 up to there, less 1 up to the start, gives 1.
    return static_cast<int>(table->countUpTo(start + seconds) - table->countUpTo(start));
}

int leapsec_(const double* seconds, const int* referenceYear, const char* file, int* status,
             int length) {
    return quvels::leapSeconds(*seconds, *referenceYear, cfaces::fromPadded(file, length), status);
}
