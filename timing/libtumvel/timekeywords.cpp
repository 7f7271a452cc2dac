/*
 * Works out when a file's data begin and end, in days with all offsets, from FITS keywords and
 * table cells. All results go into the timing_file record, which later steps read back: time
 * system, then units, offsets, chosen rows and last the span. qyftgtky does this for the data
 * table and needs data_kind, nrows, the column numbers and the options beforehand. qyftgtgti then
 * does it for the table of good times and relies on the time system, day offset, rows and span
 * found before. keepToGoodTimes in turn needs the columns, unit and offset of the good times.
 */
#include <algorithm>
#include <cmath>

#include "arithmetic/day.h"
#include "cfitsiostate/cfitsiostate.h"
#include "fitscalls/times.h"
#include "fitscalls/unittexts.h"
#include "keywords.h"
#include "options.h"
#include "raise.h"
#include "timeunits.h"
#include "tumvel.h"
#include "zwio.h"

using namespace tumvel;
using intervals::Interval;

namespace {

enum TimeSystem { noSystem = -1, fromReference, mjd, jd, tjd };
constexpr double firstTjd = 40000;  // as an MJD
// The same instant as firstTjd, since JD = MJD + 2400000.5.
constexpr double firstTjdInJd = 2440000.5;
constexpr int noSpan = -1046, noUnit = -1048;

// A unit that qycnvtun refuses, such as 0, gives 0 and leaves the caller's status alone. NaN stays
// NaN, which edgeOf relies on to find rows without a time.
double toDays(double value, int unit) {
    double days = 0;
    int status = 0;
    qycnvtun(value, unit, unitDay, &days, &status);
    return status ? 0 : days;
}

double toSeconds(double value, int unit) {
    double seconds = 0;
    int status = 0;
    qycnvtun(value, unit, unitSecond, &seconds, &status);
    return status ? 0 : seconds;
}

// TIMESYS wins over MJDREF, but only with one of these three exact names. Another value, such as
// "TT", counts as if it were absent, and the reference date decides.
int findTimeSystem(fitsfile* fits, const std::optional<double>& reference) {
    const std::string name = keywordText(fits, "TIMESYS");
    if (name == "MJD") return mjd;
    if (name == "JD") return jd;
    if (name == "TJD") return tjd;
    return reference ? fromReference : noSystem;
}

/// NaN for a cell without a value.
double readCell(fitsfile* fits, int column, int64_t row) {
    // The status is local: a cell that can't be read looks to the caller like one without a value.
    int status = 0;
    const auto cells = fitscalls::readCells<double>(fits, column, row, 1, NAN, &status);
    return cells.empty() ? NAN : cells[0];
}

/// A row's width in seconds.
double widthOf(fitsfile* fits, const timing_file& file, int64_t row) {
    // Events without a width have timedel -1, which becomes 0 here.
    if (!file.timedel_col) return std::max(file.timedel, 0.);
    const double cell = toSeconds(readCell(fits, file.timedel_col, row), file.width_unit);
    // NaN fails this comparison too, so a missing width counts as 0 and doesn't spoil the row's
    // time. A half width of 5 gives 10.
    return cell > 0 ? cell * (file.half_widths ? 2 : 1) : 0;
}

/// The centre of a row's time in days, with all offsets.
double timeOf(fitsfile* fits, const timing_file& file, int64_t row) {
    // Without a time column the rows follow each other evenly: with timedel 10, row 3 stands 20 s
    // after the first. The shift then moves the time to the centre, here by 5 s to 25 s if
    // pixel_shift is 0.5.
    const double relative = file.time_col
                                ? toDays(readCell(fits, file.time_col, row), file.column_unit)
                                : static_cast<double>(row - 1) * file.timedel / day::seconds;
    return file.timezero + file.day_offset + relative +
           file.pixel_shift * widthOf(fits, file, row) / day::seconds;
}

/// The outer edge of the file's first row with a time, or of its last one.
double edgeOf(fitsfile* fits, const timing_file& file, bool isFirst) {
    int64_t row = isFirst ? file.first_row : file.last_row;
    // The search runs inwards and stops at the other end of the chosen rows. If none of them has a
    // time the result is NaN, which findSpan turns into an error.
    const int64_t end = isFirst ? file.last_row : file.first_row;
    while (row != end && std::isnan(timeOf(fits, file, row))) row += isFirst ? 1 : -1;
    // Only bins reach beyond their centre; events are taken as points.
    const double half = file.data_kind == timing_binned ? widthOf(fits, file, row) / 2 : 0;
    return timeOf(fits, file, row) + (isFirst ? -half : half) / day::seconds;
}

// Options below 1 count as not set. A last row beyond the table is an error, and so is an empty
// table, where the range would be 1 to 0.
int chooseRows(timing_file& file, int* status) {
    const timing_option &first = file.options[options::firstRow],
                        &last = file.options[options::lastRow];
    file.first_row = first.is_set && first.whole >= 1 ? first.whole : 1;
    file.last_row = last.is_set && last.whole >= 1 ? last.whole : file.nrows;
    if (file.first_row <= file.last_row && file.last_row <= file.nrows) return *status;
    return raise(status, invalidValue, "fits/qyftgtky", "%s has no rows %ld to %ld", file.name,
                 static_cast<long>(file.first_row), static_cast<long>(file.last_row));
}

// Both in days. Whether the day offset is already in them depends on the function that returns the
// span.
struct Span {
    double start, stop;
};

/// From the keywords TSTART and TSTOP, without the file's offset.
std::optional<Span> spanOfKeywords(fitsfile* fits, int unit) {
    const auto start = fitscalls::readTimeKey(fits, "TSTART");
    const auto stop = fitscalls::readTimeKey(fits, "TSTOP");
    // Written as a negation so that NaN is turned down as well as a stop at or before the start.
    if (!start || !stop || !(*stop > *start)) return std::nullopt;
    return Span{toDays(*start, unit), toDays(*stop, unit)};
}

// Bins are measured by the edges of their rows alone. For other data the keywords take precedence
// over the rows, as far as the chosen rows reach the ends of the table.
void findSpan(fitsfile* fits, timing_file& file, int* status) {
    const std::optional<Span> keywords = spanOfKeywords(fits, file.header_unit);
    const bool isBinned = file.data_kind == timing_binned;
    if (isBinned || file.time_col) {
        file.start = edgeOf(fits, file, true);
        file.stop = edgeOf(fits, file, false);
    }
    if (keywords && !isBinned) {
        // The keywords describe the whole table, so each replaces only an end from which no rows
        // were cut. With rows 5 to nrows and a time column, start remains the time at row 5 while
        // stop comes from TSTOP.
        if (file.first_row == 1) file.start = keywords->start + file.day_offset;
        if (file.last_row == file.nrows) file.stop = keywords->stop + file.day_offset;
    }
    const bool isKnown = isBinned || file.time_col || keywords;
    if (!isKnown || !std::isfinite(file.start) || !std::isfinite(file.stop))
        raise(status, noSpan, "fits/qyftgtky", "Failed to determine start and stop time");
}

/// The good times as they stand in the current table.
std::vector<Interval> readGoodTimes(fitsfile* fits, const timing_file& file, int* status) {
    const auto cells = [&](int column) {
        return fitscalls::readCells<double>(fits, column, 1, file.gti_nrows, NAN, status);
    };
    const std::vector<double> starts = cells(file.gti_start_col), stops = cells(file.gti_stop_col);
    std::vector<Interval> list;
    // After a failed read nothing is paired, so stops isn't indexed where it may be shorter than
    // starts.
    for (std::size_t i = 0; i < starts.size() && *status == 0; ++i)
        list.push_back({starts[i], stops[i]});
    return list;
}

/// From the earliest start of the good times to the latest stop, with all offsets. Rows that hold
/// no interval, as some tables are filled up with, don't count.
std::optional<Span> spanOf(const std::vector<Interval>& list, const timing_file& file) {
    // The rows may stand in any order; the first start and last stop are the outer limits only
    // once the list is merged.
    const std::vector<Interval> good = intervals::merged(list);
    if (good.empty()) return std::nullopt;
    // The offsets are days, so they are added after the conversion from gti_unit.
    const double offset = file.day_offset + file.gti_timezero;
    return Span{toDays(good.front().start, file.gti_unit) + offset,
                toDays(good.back().stop, file.gti_unit) + offset};
}

/// Nothing is known of the time beside the chosen rows.
void setGoodSpan(timing_file& file, const Span& span) {
    // Needs the span that findSpan has set. If rows were cut at the beginning, good times from
    // 10.0 and data from 10.2 give 10.2; with row 1 included, 10.0 stands.
    file.gti_start = file.first_row > 1 ? std::max(span.start, file.start) : span.start;
    file.gti_stop = file.last_row < file.nrows ? std::min(span.stop, file.stop) : span.stop;
}

// Returns the days to add to the file's times to make them truncated Julian ones. For the system
// fromReference, the reference has a value, as findTimeSystem chooses it only then. An MJDREF of
// 50814 gives 10814; one up to 40000 gives 0, as does the option withoutOffset.
double findOffset(fitsfile* fits, const timing_file& file, const std::optional<double>& reference) {
    switch (file.time_system) {
        case mjd:
            return -firstTjd;
        case jd:
            return -firstTjdInJd;
        case tjd:
            return 0;
        case fromReference:
            return *reference > firstTjd && !file.options[options::withoutOffset].is_set
                       ? *reference - firstTjd
                       : 0;
        default:
            break;
    }
    // With no time system the offset only keeps times from being negative: if row 1 stands at -0.5
    // days, 0.5 is added and it moves to 0. Row 1 is used and not first_row, which isn't chosen
    // yet, so the offset is the same whatever rows are asked for.
    double first = file.timezero;
    if (file.time_col)
        if (const double cell = readCell(fits, file.time_col, 1); !std::isnan(cell))
            first += toDays(cell, file.column_unit);
    return first < 0 ? -first : 0;
}

/// Light curves of bins that aren't equal have them in place of their widths.
bool findHalfWidths(fitsfile* fits, timing_file& file) {
    // Overwrites timedel_col, so it is called only when no column of widths is known. Without
    // XAX_E the column stays 0.
    file.timedel_col = fitscalls::findColumn(fits, "XAX_E");
    file.half_widths = file.timedel_col != 0;
    return file.half_widths;
}

/// The unit of a column's times or, for column 0, of the header's. No unit is 0. One that can't be
/// read counts as TIMEUNIT or as seconds, with a warning; one of something else than time is an
/// error.
int decodeUnit(fitsfile* fits, int column, int* status) {
    const std::string number = std::to_string(column),
                      keyword = column ? "TUNIT" + number : "TIMEUNIT",
                      text = keywordText(fits, keyword), file = cfitsiostate::fileName(fits);
    if (!fitscalls::tellsUnit(text)) return 0;
    if (const int known = qydectun(text.c_str()); known != unitUnknown) return known;
    // The text is no name that qydectun knows but may still be a unit of time. It is accepted if
    // its length in seconds equals exactly that of one of the six codes: 3600 becomes unitHour,
    // while 60 matches none and ends in the error below.
    if (fitscalls::unitFactor(text, "s")) {
        const std::string name = keywordText(fits, "TTYPE" + number);
        const double seconds = column ? fitscalls::columnFactor(fits, name.c_str(), "s")
                                      : fitscalls::requireFactor(file + ": TIMEUNIT", text, "s");
        for (int code = unitSecond; code <= unitYear; ++code)
            if (seconds == toSeconds(1, code)) return code;
    }
    raise(status, noUnit, "fits/qyftgtunit", "The time unit %s of %s in %s is unknown",
          text.c_str(), keyword.c_str(), file.c_str());
    return unitUnknown;
}

void warn(const char* what, const char* consequence) {
    zovtaq_chat(4, "WARNING: %s -- %s\n", what, consequence);
}

}  // namespace

int tumvel::keepToGoodTimes(fitsfile* fits, timing_file& file, int* status) {
    if (*status) return *status;
    // gti_ext counts the primary array as 0, CFITSIO counts it as 1. The file stays at this
    // extension afterwards.
    fits_movabs_hdu(fits, file.gti_ext + 1, nullptr, status);
    // Uses the intervals themselves, whereas qyftgtgti prefers the keywords of their table.
    const std::optional<Span> span = spanOf(readGoodTimes(fits, file, status), file);
    if (span) setGoodSpan(file, *span);
    // Leaves an empty range of rows, such as 1 to 0, if no good time remains. This has to follow
    // setGoodSpan, which compares last_row with nrows.
    if (!span || file.gti_start >= file.gti_stop) file.last_row = file.first_row - 1;
    return *status;
}

// Reads a value that may be split over two keywords, as 50814 and 0.25 for 50814.25, or else the
// single one. A status from before the call is discarded. CFITSIO skips the second read once the
// first has failed, so both parts must be there for the sum to count.
int qyftgdky(fitsfile* fits, const char* int_key, const char* frac_key, const char* key,
             double* value, int* status) {
    double whole = 0, fraction = 0;
    *status = 0;
    fits_read_key_dbl(fits, int_key, &whole, nullptr, status);
    fits_read_key_dbl(fits, frac_key, &fraction, nullptr, status);
    if (*status == 0) {
        *value = whole + fraction;
        return 0;
    }
    *status = 0;
    // The status was cleared first, as CFITSIO would otherwise not read this key.
    return fits_read_key_dbl(fits, key, value, nullptr, status);
}

int qyftgtunit(fitsfile* fits, int time_system, int column, int* header_unit, int* column_unit,
               int* status) {
    if (*status) return *status;
    *header_unit = decodeUnit(fits, 0, status);
    *column_unit = column ? decodeUnit(fits, column, status) : 0;
    if (*status) return *status;
    // A 0 means that no unit is given; unreadable ones have already returned with an error.
    if (!*header_unit && !*column_unit) {
        // Dates in a named system are counted in days, so they can do without a unit; times from a
        // reference date or from nothing can't.
        if (time_system == noSystem || time_system == fromReference)
            return raise(status, noUnit, "fits/qyftgtunit",
                         "No TIMEUNIT keyword and no TUNITnnn for column %d", column);
        *header_unit = *column_unit = unitDay;
    } else if (!*header_unit) {
        warn("Units not found for header timing keywords", "Assuming column value");
        *header_unit = *column_unit;
    } else if (!*column_unit) {
        warn("Units not found for column", "Assuming TIMEUNIT keyword value");
        *column_unit = *header_unit;
    }
    return *status;
}

int qyftgtky(fitsfile* fits, timing_file* file, int* status) {
    if (*status) return *status;
    // The order of the steps matters: the time system decides whether units may be missing, the
    // units scale TIMEZERO and the widths, and the offset needs both TIMEZERO and the column's
    // unit.
    const auto reference = fitscalls::readTimeKey(fits, "MJDREF");
    file->time_system = findTimeSystem(fits, reference);
    qyftgtunit(fits, file->time_system, file->time_col, &file->header_unit, &file->column_unit,
               status);
    if (*status) return *status;
    file->timezero =
        toDays(fitscalls::readTimeKey(fits, "TIMEZERO").value_or(0), file->header_unit);
    auto width = fitscalls::readKey<double>(fits, "TIMEDEL");
    if (!width) width = fitscalls::readKey<double>(fits, "DELTIME");
    // The keyword gives one width for all rows. Without it, events get -1, and a column of widths
    // makes timedel 0, since widthOf then reads the cells instead.
    if (width)
        file->timedel = toSeconds(*width, file->header_unit);
    else if (file->data_kind == timing_events)
        file->timedel = -1;
    else if (file->timedel_col || findHalfWidths(fits, *file))
        file->timedel = 0;
    else
        return raise(status, invalidValue, "fits/qyftgtky", "Could not decode integration time");
    file->width_unit = file->column_unit;
    if (file->timedel_col) {
        const std::string text = keywordText(fits, "TUNIT" + std::to_string(file->timedel_col));
        // Bins can't do without their widths, so an unknown unit goes on to decodeUnit and may
        // fail there. For other data the column is simply dropped. A column without a unit keeps
        // that of the time column.
        const bool isNeeded = file->data_kind == timing_binned;
        if (!isNeeded && !text.empty() && qydectun(text.c_str()) == unitUnknown)
            file->timedel_col = 0;  // as in frames
        else if (const int unit = decodeUnit(fits, file->timedel_col, status))
            file->width_unit = unit;
        if (*status) return *status;
    }
    file->day_offset = findOffset(fits, *file, reference);
    // A TIMEPIXR of 0, times at the start of bins, gives a shift of +0.5 widths; 0.5 gives none.
    // Without the keyword pixel_shift stays as the caller set it.
    if (const auto place = fitscalls::readKey<double>(fits, "TIMEPIXR"))
        file->pixel_shift = 0.5 - *place;
    // The rows come before the span, which is measured at their ends.
    if (chooseRows(*file, status)) return *status;
    findSpan(fits, *file, status);
    return *status;
}

// Expects the FITS file to stand at the table of good times and qyftgtky to have run. TIMESYS and
// MJDREF aren't read again: the data's time system and day offset hold for the good times too.
int qyftgtgti(fitsfile* fits, timing_file* file, int* status) {
    if (*status) return *status;
    constexpr const char* here = "fits/qyftgtgti";
    file->gti_nrows = fitscalls::countRows(fits, status);
    if (*status)
        return raise(status, *status, here, "The good times in %s are cut short", file->name);
    file->gti_start_col = fitscalls::findColumn(fits, "*START*");
    file->gti_stop_col = fitscalls::findColumn(fits, "*STOP*");
    if (!file->gti_start_col || !file->gti_stop_col)
        return raise(status, COL_NOT_FOUND, here, "Error finding GTI START/STOP columns");
    // The header's unit goes into a local variable so that header_unit keeps that of the data
    // table.
    int unit = 0;
    if (qyftgtunit(fits, file->time_system, file->gti_start_col, &unit, &file->gti_unit, status))
        return *status;
    file->gti_timezero = toDays(fitscalls::readTimeKey(fits, "TIMEZERO").value_or(0), unit);
    const std::vector<Interval> list = readGoodTimes(fits, *file, status);
    if (*status) return *status;
    fitscalls::warnOfBrokenRows(fits, list);
    // TSTART and TSTOP of this table come first, then the intervals, and the data's own span is
    // the last resort.
    Span span{file->start, file->stop};  // where nothing is good
    if (const auto keywords = spanOfKeywords(fits, unit))
        span = {keywords->start + file->day_offset, keywords->stop + file->day_offset};
    else if (const auto found = spanOf(list, *file))
        span = *found;
    if (!std::isfinite(span.start) || !std::isfinite(span.stop))
        return raise(status, noSpan, here, "Failed to determine GTI start and stop time");
    setGoodSpan(*file, span);
    // Data outside the good times are worth a warning only if the user hasn't chosen the rows at
    // that end.
    if (file->start < file->gti_start && !file->options[options::firstRow].is_set) {
        zovtaq_chat(4, " Warning: start time: %17.10g\n", file->start);
        zovtaq_chat(4, " Conflicts with GTI start time: %17.10g\n", file->gti_start);
    }
    if (file->gti_stop < file->stop && !file->options[options::lastRow].is_set) {
        zovtaq_chat(4, " Warning: stop time: %17.10g\n", file->stop);
        zovtaq_chat(4, " Conflicts with GTI stop time: %17.10g\n", file->gti_stop);
    }
    return *status;
}
