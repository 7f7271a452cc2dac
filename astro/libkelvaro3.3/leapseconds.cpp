/*
 * Keeps the process's one table of leap seconds, which starts with built-in rows and can be
 * replaced from a FITS table or a text file. atMissionTimeInit picks the source, has it read into
 * fresh rows and installs them through use, so a refused file leaves the old table as it was.
 * leapSeconds loads a table at the first need. Faults in a file end the reading by the exception
 * Refused for strict callers, while others get a warning and, if no rows remain, the built-in
 * table.
 */
#include "leapseconds.h"

#include <fitsio.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>

#include "atmissiontime.h"
#include "fitscalls/fitscalls.h"
#include "text/plainlocale.h"

namespace {

using Rows = std::vector<AtLeapSecRow>;

// Both readers keep the first 100 rows of a longer file and warn; in a FITS file, a strict caller
// gets a refusal instead.
constexpr long maxRows = 100;
constexpr char prefix[] = "atMissionTime";
constexpr char builtIn[] = "none";

Rows builtInRows() {
    // Modified Julian Dates of the days that begin just after a step: 41499 is 1972-07-01, so the
    // second was added at the end of June 30.
    constexpr int days[] = {41317, 41499, 41683, 42048, 42413, 42778, 43144, 43509,
                            43874, 44239, 44786, 45151, 45516, 46247, 47161, 47892,
                            48257, 48804, 49169, 49534, 50083, 50630, 51179, 53736};
    Rows rows;
    for (const int day : days) {
        // The first row marks the start of UTC in its present form.
        rows.push_back({{}, day, rows.empty() ? 0 : 1});
        atMJDateD(day, &rows.back().date);
    }
    return rows;
}

// The rows are usable from the start; loaded tells whether a source was chosen, even if that ended
// in the built-in rows.
struct Table {
    Rows rows = builtInRows();
    bool loaded = false;
    char source[1024] = "none";  // callers keep its address
};

Table& table() {
    static Table only;
    return only;
}

// Lookups rely on rising days, hence the sort; rows of the same day stay in file order. The table
// is overwritten in place, so references and source pointers handed out earlier show the new
// contents. A source name is cut to 1023 characters.
void use(Rows rows, const std::string& source, bool isLoaded) {
    std::stable_sort(rows.begin(), rows.end(),
                     [](const auto& row, const auto& next) { return row.mjd < next.mjd; });
    table().rows = std::move(rows);
    table().loaded = isLoaded;
    std::snprintf(table().source, sizeof table().source, "%s", source.c_str());
}

void list() {
    std::fflush(nullptr);
    int number = 0;
    for (const auto& [date, mjd, step] : table().rows)
        std::printf("%02d: %04d-%02d-%02d %02d:%02d:%02d.%03.0f   %+.1f sec\n", ++number, date.year,
                    date.month, date.day, date.hour, date.minute, date.second, date.fraction * 1000,
                    static_cast<double>(step));
    std::printf("%s: %d lines were read\n", prefix, number);
    std::fflush(nullptr);
}

void announce(const std::string& name) {
    std::fflush(nullptr);
    std::printf("%s: reading leapsec file '%s' ...\n", prefix, name.c_str());
    std::fflush(nullptr);
}

/// A FITS file can't be used because of a fault that a strict caller doesn't accept.
struct Refused {};

// Reads the leap second table of one open file, which it doesn't close. It keeps a reference to
// the name, so the string must outlive it. After report, code goes on just for lenient callers;
// for strict ones report throws.
class FitsReader {
public:
    FitsReader(fitsfile* handle, const std::string& fileName, bool isStrict)
        : file(handle), name(fileName), strict(isStrict) {}

    Rows read() {
        if (!moveToTable()) {
            report("BINARY_TBL extension not found in `" + name + "'", "internal table is used\n");
            return {};
        }
        const long long count = fitscalls::countRows(file, &status);
        if (status || count < 1) {
            report("fits_get_num_rows() failed in `" + name + "'", "internal table is used\n");
            return {};
        }
        if (count > maxRows)
            report("too many lines (" + std::to_string(count) + ") in `" + name + "'",
                   "truncated to " + std::to_string(maxRows) + ".\n");
        const int days = findColumn("MJD");
        // LEAPSECS is not looked for once MJD is missing, so a lenient caller gets one warning,
        // and steps == 0 covers both cases.
        const int steps = days == 0 ? 0 : findColumn("LEAPSECS");
        return steps == 0 ? Rows() : readRows(days, steps, std::min<long>(count, maxRows));
    }

private:
    /// Tells of a fault, which a strict caller doesn't accept, and otherwise its consequence.
    void report(const std::string& fault, const std::string& consequence) {
        std::fprintf(stderr, "%s: %s:: %s%s%s", prefix, strict ? "ERROR" : "WARNING", fault.c_str(),
                     strict ? "\n" : ",\n\t", strict ? "" : consequence.c_str());
        if (strict) throw Refused();
    }

    bool moveToTable() {
        int number = 0, type = 0;
        // The first HDU of a FITS file can't be a binary table, so the search moves on by one; a
        // file opened at a later HDU is judged where it stands.
        if (fits_get_hdu_num(file, &number) == 1)
            fits_movrel_hdu(file, 1, &type, &status);
        else
            fits_get_hdu_type(file, &type, &status);
        return status == 0 && type == BINARY_TBL;
    }

    int findColumn(const char* column) {
        if (const int number = fitscalls::findColumn(file, column)) return number;
        report(std::string(column) + " column not found in `" + name + "'",
               "internal table is used\n");
        return 0;
    }

    double readCell(int column, long row) {
        const auto cell = fitscalls::readCells<double>(file, column, row, 1, NAN, &status);
        // The 0 is a mere filler: readRows checks status before it uses the number.
        return cell.empty() ? 0 : cell[0];
    }

    Rows readRows(int days, int steps, long count) {
        Rows rows;
        for (long row = 1; row <= count; ++row) {
            const std::string place = "' at irow=" + std::to_string(row);
            const double mjd = readCell(days, row), step = readCell(steps, row);
            if (status != 0) {
                report("read error in `" + name + place, "remaining lines are ignored\n");
                // Rows read before the error are kept.
                break;
            }
            add(mjd, step, place, rows);
        }
        return rows;
    }

    // Steps take effect at midnight, so a day with a time of its own is rejected. So is a step
    // other than -1, 0 or 1; NaN differs from all three and fails too.
    void add(double mjd, double step, const std::string& place, Rows& rows) {
        AtTimeD date;
        atMJDateD(mjd, &date);
        if (date.hour != 0 || date.minute != 0 || date.second != 0 || date.fraction != 0)
            report("MJD is not an integer in '" + name + place, "this line is ignored\n");
        else if (step != -1 && step != 0 && step != 1)
            report("invalid step of leap seconds in '" + name + place +
                       ",\n\tLEAPSECS=" + std::to_string(step) + " is not an integer within +-1",
                   "this line is ignored");
        else
            rows.push_back({date, static_cast<std::int64_t>(mjd), static_cast<int>(step)});
    }

    fitsfile* const file;
    const std::string& name;
    const bool strict;
    int status = 0;
};

/// Throws Refused.
Rows readFits(fitsfile* file, const std::string& name, bool strict) {
    // Has to run on both ways out, as the handle doesn't close itself. It uses its own status,
    // since that of the reader may already hold an error.
    const auto close = [&] {
        int status = 0;
        if (fits_close_file(file, &status) == 0) return;
        std::fprintf(stderr, "%s: %s: fits_close_file(`%s') failed%s\n", prefix,
                     strict ? "ERROR" : "WARNING", name.c_str(), strict ? "" : ", ignored");
        if (strict) throw Refused();
    };
    Rows rows;
    try {
        rows = FitsReader(file, name, strict).read();
    } catch (const Refused&) {
        close();
        throw;
    }
    close();
    return rows;
}

/// The whole number without the fraction, as far as a step or day can reach.
int truncated(double value) { return static_cast<int>(std::fmax(-1e9, std::fmin(value, 1e9))); }

Rows readText(std::FILE* file, const std::string& name) {
    Rows rows;
    AtTimeD date;
    double step = 0;
    const text::PlainLocale plain;
    // Fields are separated by any white space, as in "1999 1 1 0 0 0 0.0 1". The first group that
    // doesn't yield eight numbers ends the reading without a message, and earlier rows stay.
    while (std::fscanf(file, "%d %d %d %d %d %d %lf %lf", &date.year, &date.month, &date.day,
                       &date.hour, &date.minute, &date.second, &date.fraction, &step) == 8) {
        if (rows.size() == maxRows) {
            std::fprintf(stderr, "%s: too many lines in `%s', truncated to %ld\n", prefix,
                         name.c_str(), maxRows);
            break;
        }
        double mjd = 0;
        atMJulianD(&date, &mjd);
        // The record keeps the date as written, while day and step lose their fractions: a step of
        // 1.9 counts as 1.
        rows.push_back({date, truncated(mjd), truncated(step)});
    }
    return rows;
}

/// Without rows when the built-in table has to stand in. Throws Refused.
Rows readFile(const std::string& name, bool strict, bool verbose) {
    fitsfile* fits = nullptr;
    int status = 0;
    // FITS is tried first, and a file that opens so is not tried as text, even if it gives no
    // rows. Text files are for lenient callers.
    if (fitscalls::openNamed(name, READONLY, &fits, &status) == 0) {
        if (verbose) announce(name);
        return readFits(fits, name, strict);
    }
    if (strict) {
        std::fprintf(stderr, "%s: ERROR: leapsec file '%s' open failed\n", prefix, name.c_str());
        throw Refused();
    }
    Rows rows;
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(name.c_str(), "r"),
                                                               std::fclose);
    if (file) {
        if (verbose) announce(name);
        rows = readText(file.get(), name);
    }
    // Reached both when the file can't be opened and when its text holds no usable row.
    if (rows.empty())
        std::fprintf(stderr,
                     "%s: WARNING: leapsec file `%s' open failed,\n\tinternal table is used\n",
                     prefix, name.c_str());
    return rows;
}

}  // namespace

const std::vector<AtLeapSecRow>& kelvaro::leapSeconds() {
    if (!table().loaded) {
        const char* const name = std::getenv("LEAPTABLE");
        // Mode 1 is verbose and lenient, so this ends with some table installed and loaded set;
        // later calls don't read again.
        atMissionTimeInit(name && *name ? name : "leapsec.fits", 1);
    }
    return table().rows;
}

// Clears loaded as well, so the next call of leapSeconds looks for a file again.
void atMissionTimeResetTable() { use(builtInRows(), builtIn, false); }

// A negative mode is strict and an odd one verbose: -1 is both, -2 strict but quiet, 0 neither.
// Without a name it just tells the present source, or null if none was loaded.
const char* atMissionTimeInit(const char* name, int mode) {
    if (!name || !*name) return table().loaded ? table().source : nullptr;
    const bool strict = mode < 0, verbose = mode & 1;
    if (strict && table().loaded) {
        std::fprintf(stderr, "%s: ERROR: leapsec table already initialized\n", prefix);
        return nullptr;
    }
    const std::string source = name;  // the name may be the table's own
    Rows rows;
    if (source == builtIn) {
        std::fflush(nullptr);
        std::printf("%s: using internal table ...\n", prefix);
    } else {
        bool isRefused = false;
        // The messages above tell of all faults; CFITSIO's own would turn up behind a later one.
        fits_write_errmark();
        try {
            rows = readFile(source, strict, verbose);
        } catch (const Refused&) {
            // Noted rather than returned at once, so that the error mark is cleared on this way
            // too.
            isRefused = true;
        }
        fits_clear_errmark();
        if (isRefused || (rows.empty() && strict)) return nullptr;
    }
    // Empty for "none" or after a lenient failure. The table is thus never left without rows,
    // which atMissionToAtTimeD needs.
    if (rows.empty())
        use(builtInRows(), builtIn, true);
    else
        use(std::move(rows), source, true);
    if (verbose) list();
    return table().source;
}
