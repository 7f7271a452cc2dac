/*
 * Reads a light curve from a FITS file into the caller's arrays and reports its span in days.
 * readlc_ and readlc2_ share read, which opens the file, takes sizes and units from the header,
 * finds the columns by name and copies them; the two differ in undefined values and in how they
 * give the reference date. The header has to come before the columns, because times and bin size
 * need its unit. Errors end in read as messages, and the faces then pass on what the curve holds
 * so far.
 */
#include <algorithm>
#include <limits>
#include <optional>
#include <string>

#include "arithmetic/day.h"
#include "cfaces/cfaces.h"
#include "fitsunits/fitsunits.h"
#include "inputs.h"
#include "keywords.h"
#include "libjyv/messages.h"
#include "lightcurvecorrections.h"
#include "messages/messages.h"
#include "ranges.h"
#include "reports.h"

namespace qvz {
namespace {

// readlc_ passes this for times, rates and errors alike.
constexpr float undefined = -100;

// Compared with shortened titles, so a name has to be given with at most 8 letters: RATE_ERR finds
// a column RATE_ERROR, but RATE_ERROR doesn't.
struct ColumnNames {
    std::string time, rate, error;
};

/// Where the caller wants the values.
struct Places {
    // Room for mostRows values is needed in each array.
    double* times;
    float *rates, *errors;
};

// Filled step by step, so after a failure the later fields still have these defaults. binSize
// starts in the header's unit and ends in timeUnit.
struct LightCurve {
    int rows = 0;
    double binSize = 0, start = 0, stop = 0;
    double timeZero = 0, mjdRef = 0;  ///< in the header's unit; days
    std::string timeUnit, rateUnit, headerUnit;
    bool hasTimes = false;
};

/// Texts of the header have 8 characters here.
std::string shortText(const std::string& text) {
    // A unit such as counts/sec becomes counts/s. The minimum keeps shorter texts from being read
    // past their end.
    constexpr std::size_t longest = 8;
    return cfaces::fromPadded(text.c_str(), static_cast<int>(std::min(text.size(), longest)));
}

struct Column {
    int number = 0;  ///< 0 for none
    std::string unit;
};

// The search goes on after a match, so of several columns with the same short name the last one
// counts. Numbers without a title are passed over, and a missing unit is empty.
Column findNamed(fitsfile* file, const std::string& name) {
    constexpr int searched = 10;
    Column found;
    for (int i = 1; i <= searched; ++i) {
        const auto title = readKey<std::string>(file, "TTYPE" + std::to_string(i));
        if (title && shortText(*title) == name)
            found = {
                i, shortText(readKey<std::string>(file, "TUNIT" + std::to_string(i)).value_or(""))};
    }
    return found;
}

/// Nothing where undefined values stay as they are.
using Substitute = std::optional<float>;

// Throws if reading fails, but only after copying, so the place may have changed by then.
template <typename Number>
void readInto(fitsfile* file, int column, int rows, const Substitute& substitute, Number* place) {
    int status = 0;
    // NaN as the substitute leaves an undefined value NaN.
    const Number value =
        substitute ? Number(*substitute) : std::numeric_limits<Number>::quiet_NaN();
    std::ranges::copy(readCells<Number>(file, column, 1, rows, value, &status), place);
    if (status) throw cfaces::Failure(status, "error reading the light curve's columns");
}

// Takes what doesn't depend on the chosen columns. A missing MJDREF counts as 0, while unit, bin
// size and zero time are required.
void readHeader(fitsfile* file, const std::string& name, int mostRows, LightCurve& curve) {
    int status = 0;
    const long long rows = fitscalls::countRows(file, &status);
    if (status) throw cfaces::Failure(status, "error reading nrows keyword from FITS file");
    if (rows > mostRows)
        jyv::error("Warning: " + name + " has too many rows, truncating at " +
                   std::to_string(mostRows));
    // The smaller number is taken before the cast, so a huge row count can't overflow: 5000 rows
    // with room for 4096 give 4096.
    curve.rows = static_cast<int>(std::min<long long>(rows, mostRows));
    curve.headerUnit = shortText(requireKey<std::string>(file, "TIMEUNIT"));
    curve.binSize = requireKey<double>(file, "TIMEDEL");
    curve.mjdRef = readTimeKey(file, "MJDREF").value_or(0);
    curve.timeZero = requireTime(file, "TIMEZERO");
}

// Decides the unit of times and bin size together. The header's unit stands in for a column that
// has none, and for a missing column.
void readTimes(fitsfile* file, const Column& column, const Substitute& substitute,
               LightCurve& curve, double* times) {
    curve.hasTimes = column.number > 0;
    curve.timeUnit = column.unit.empty() ? curve.headerUnit : column.unit;
    if (!curve.hasTimes) {
        // Made-up times stay in the header's unit, as the bin size does: with bins of 10 they are
        // 0, 10, 20.
        for (int i = 0; i < curve.rows; ++i) times[i] = i * curve.binSize;
        return;
    }
    // Brings the bin size into the column's unit: 0.5 in a header that counts days becomes 0.5 *
    // 86400 / 1 = 43200 for a column in seconds.
    curve.binSize *= secondsIn(curve.headerUnit) / secondsIn(curve.timeUnit);
    readInto(file, column.number, curve.rows, substitute, times);
}

// Looks for the rate and error columns before reading, so a missing one leaves the arrays
// untouched. The rate is complained about first if both are missing. Where a missing error column
// is allowed, the caller's errors stay as they were.
void readValues(fitsfile* file, const ColumnNames& names, const Substitute& substitute,
                LightCurve& curve, const Places& places, int* isColumnMissing) {
    const Column rate = findNamed(file, names.rate), error = findNamed(file, names.error);
    const char* complaint = rate.number == 0 ? "Requested Intensity column not found"
                            : error.number == 0 && names.error != "ERROR"
                                ? "Requested Error column not found"
                                : nullptr;
    if (complaint) {
        *isColumnMissing = 1;
        // Status 0, as there is no CFITSIO error behind this.
        throw cfaces::Failure(0, complaint);
    }
    curve.rateUnit = rate.unit;
    readTimes(file, findNamed(file, names.time), substitute, curve, places.times);
    readInto(file, rate.number, curve.rows, substitute, places.rates);
    if (error.number > 0) readInto(file, error.number, curve.rows, substitute, places.errors);
}

// 43200 s are 43200 / (86400 / 1) = 0.5 days.
double inDays(double time, const std::string& unit) {
    return time / (day::seconds / secondsIn(unit));
}

// isOpen is set before the move to the extension, so the caller knows that there is a file to
// close even if that move fails.
fitsfile* open(int unit, const std::string& name, int* isOpen) {
    int status = 0;
    openOnUnit(unit, splitName(name, "").file, READONLY, &status);
    if (status) throw cfaces::Failure(status, "unable to open infile");
    *isOpen = 1;
    // One step on from the primary HDU, which has no table.
    if (fits_movrel_hdu(CUnit2FITS(unit), 1, nullptr, &status))
        throw cfaces::Failure(status, "error moving to extension number");
    return CUnit2FITS(unit);
}

/// Everything that both faces return alike.
LightCurve read(int unit, const std::string& name, int* isOpen, const ColumnNames& names,
                const Places& places, int mostRows, int* isColumnMissing,
                const Substitute& substitute) {
    // Declared outside readAll, so what was read before a failure is still returned, such as the
    // row count when a column is missing.
    LightCurve curve;
    const auto readAll = [&] {
        fitsfile* file = open(unit, name, isOpen);
        readHeader(file, name, mostRows, curve);
        readValues(file, names, substitute, curve, places, isColumnMissing);
        // Without rows there is no first or last time to look at, and start and stop stay 0.
        if (curve.rows == 0) return;
        curve.start = inDays(places.times[0], curve.timeUnit);
        curve.stop = inDays(places.times[curve.rows - 1], curve.timeUnit);
    };
    int status = 0;
    cfaces::guarded(&status, readAll,
                    [](const std::exception& error) { jyv::error(error.what()); });
    quvels::reportFitsStatus(status);
    return curve;
}

}  // namespace
}  // namespace qvz

using cfaces::fromPadded, cfaces::toPadded;

// The size of a FITS block, returned as a constant and not taken from the file.
constexpr int fitsBlock = 2880;

// With TIMEZERO 43200 s and MJDREF 50000, timeZero becomes 50000.5, and a first time of 86400 s
// gives start 50001.5. isColumnMissing is touched only if a column is missing, so the caller has
// to clear it beforehand.
void readlc_(const int* unit, const char* file, int* isOpen, int* blockSize, int* rowCount,
             double* start, double* stop, const char* timeColumn, const char* rateColumn,
             const char* errorColumn, int* hasTimes, double* times, float* rates, float* errors,
             double* binSize, char* rateUnit, char* timeUnit, double* timeZero, const int* mostRows,
             int* isColumnMissing, int fileLength, int timeColumnLength, int rateColumnLength,
             int errorColumnLength, int rateUnitLength, int timeUnitLength) {
    const qvz::LightCurve curve = qvz::read(
        *unit, fromPadded(file, fileLength), isOpen,
        {fromPadded(timeColumn, timeColumnLength), fromPadded(rateColumn, rateColumnLength),
         fromPadded(errorColumn, errorColumnLength)},
        {times, rates, errors}, *mostRows, isColumnMissing, qvz::undefined);
    *timeZero = qvz::inDays(curve.timeZero, curve.headerUnit) + curve.mjdRef;
    *start = curve.start + *timeZero;
    *stop = curve.stop + *timeZero;
    *blockSize = fitsBlock;
    *rowCount = curve.rows;
    *hasTimes = curve.hasTimes;
    *binSize = curve.binSize;
    toPadded(curve.rateUnit, rateUnit, rateUnitLength);
    // This is the unit of times and binSize; start and stop are in days whatever it is.
    toPadded(curve.timeUnit, timeUnit, timeUnitLength);
}

void readlc2_(const int* unit, const char* file, int* isOpen, int* blockSize, int* rowCount,
              double* start, double* stop, const char* timeColumn, const char* rateColumn,
              const char* errorColumn, int* hasTimes, double* times, float* rates, float* errors,
              double* binSize, char* rateUnit, char* timeUnit, double* timeZero, double* mjdRef,
              const int* mostRows, int* isColumnMissing, int fileLength, int timeColumnLength,
              int rateColumnLength, int errorColumnLength, int rateUnitLength, int timeUnitLength) {
    *isColumnMissing = 0;
    const qvz::LightCurve curve = qvz::read(
        *unit, fromPadded(file, fileLength), isOpen,
        {fromPadded(timeColumn, timeColumnLength), fromPadded(rateColumn, rateColumnLength),
         fromPadded(errorColumn, errorColumnLength)},
        {times, rates, errors}, *mostRows, isColumnMissing, std::nullopt);
    *timeZero = curve.timeZero;
    *mjdRef = curve.mjdRef;
    // In days for start and stop, though timeZero itself goes out unconverted. The reference date
    // isn't added: TIMEZERO 43200 s and a first time of 86400 s give start 1.5.
    const double zero = qvz::inDays(curve.timeZero, curve.headerUnit);
    *start = curve.start + zero;
    *stop = curve.stop + zero;
    *blockSize = fitsBlock;
    *rowCount = curve.rows;
    *hasTimes = curve.hasTimes;
    *binSize = curve.binSize;
    toPadded(curve.rateUnit, rateUnit, rateUnitLength);
    // Made-up times have the first letter of their unit here.
    toPadded(curve.timeUnit.substr(0, curve.hasTimes ? curve.timeUnit.npos : 1), timeUnit,
             timeUnitLength);
}
