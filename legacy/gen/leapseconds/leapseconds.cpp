#include "leapseconds.h"

#include <fitsio.h>

#include <optional>
#include <vector>

#include "calendar/calendar.h"
#include "cfaces/cfaces.h"
#include "libjyv/messages.h"
#include "messages/messages.h"

namespace {

struct LeapSecond {
    double moment, step;  ///< the moment after it, and its length
};

struct LeapTable {
    int year = 0;  ///< at whose start the moments are 0
    std::vector<LeapSecond> rows;

    double countUpTo(double moment) const {
        double sum = 0;
        for (const LeapSecond& row : rows)
            if (row.moment <= moment) sum += row.step;
        return sum;
    }
};

std::vector<double> readColumn(fitsfile* file, std::string name, long rows, int* status) {
    int number = 0;
    double null = -99;
    std::vector<double> values(rows);
    fits_get_colnum(file, CASEINSEN, name.data(), &number, status);
    fits_read_col(file, TDOUBLE, number, 1, 1, rows, &null, values.data(), nullptr, status);
    return values;
}

LeapTable readRows(fitsfile* file, int* status) {
    LeapTable table;
    long rows = 0;
    fits_movabs_hdu(file, 2, nullptr, status);
    fits_get_num_rows(file, &rows, status);
    fits_read_key(file, TINT, "REFYEAR", &table.year, nullptr, status);
    if (*status) return table;
    const std::vector<double> moments = readColumn(file, "SECONDS", rows, status),
                              steps = readColumn(file, "LEAPSECS", rows, status);
    for (long i = 0; i < rows; ++i) table.rows.push_back({moments[i], steps[i]});
    return table;
}

std::optional<LeapTable> readTable(const std::string& name, int* status) {
    fitsfile* file = nullptr;
    if (fits_open_file(&file, name.c_str(), READONLY, status)) {
        jyv::error(" Error finding leapsecond file" + name);
        return std::nullopt;
    }
    LeapTable table;
    cfaces::guarded(status, [&] { table = readRows(file, status); });
    int ignored = 0;
    fits_close_file(file, &ignored);
    if (*status == 0) return table;
    jyv::error(" Error in reading leapsecond file");
    quvels::reportFitsStatus(*status);
    return std::nullopt;
}

/// The start of a year on the table's line of time.
double startOf(int year, const LeapTable& table) {
    constexpr double secondsPerDay = 86400;
    double start =
        secondsPerDay * (quvels::dayNumber({year, 1, 1}) - quvels::dayNumber({table.year, 1, 1}));
    for (const LeapSecond& row : table.rows)
        if (start >= row.moment - row.step) start += row.step;
    return start;
}

}  // namespace

int quvels::leapSeconds(double seconds, int referenceYear, const std::string& file, int* status) {
    static std::optional<LeapTable> table;
    if (*status) return 0;
    if (!table) table = readTable(file, status);
    if (!table) return 0;
    const double start = startOf(referenceYear, *table);
    return static_cast<int>(table->countUpTo(start + seconds) - table->countUpTo(start));
}

int leapsec_(const double* seconds, const int* referenceYear, const char* file, int* status,
             int length) {
    return quvels::leapSeconds(*seconds, *referenceYear, cfaces::fromPadded(file, length), status);
}
