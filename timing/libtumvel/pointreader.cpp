/*
 * Reads the rows of several files as one stream, either data points or good time intervals. A
 * caller sets up a buffer with qyftbufinit, calls qyftbufgetpnt until the result is not valid, and
 * ends with qyftbufclean. The buffer owns one Reader, for the file that is open; once its rows are
 * used up it is deleted and the next file is opened. Times come out in days and bin widths in
 * seconds. Exceptions from opening or reading end here and become a status.
 */
#include <algorithm>
#include <cmath>
#include <string>

#include "arithmetic/day.h"
#include "libqorfits_1.0/openfile.h"
#include "raise.h"
#include "timeunits.h"
#include "tumvel.h"

using namespace tumvel;

namespace {

// The defaults matter: a column that the file lacks is never bound, so its cell stays 0 and does
// not count as missing.
struct Cell {
    double value = 0;
    char isNull = 0;

    // Both signs of a missing value are checked, since FITS floating-point columns mark null with
    // NaN.
    double orZero() const { return isNull || std::isnan(value) ? 0 : value; }
    bool isMissing() const { return isNull || std::isnan(value); }
};

double converted(double value, int from, int to) {
    double result = 0;
    int status = 0;
    qycnvtun(value, from, to, &result, &status);
    return result;
}

/// The columns of an open file that the buffer reads.
class Reader {
public:
    Reader(const timing_file& file, int mode)
        : file_(file.name), row_(move(file_, mode == timing_gtis ? file.gti_ext : file.data_ext)) {
        if (mode == timing_gtis) {
            bind(file.gti_start_col, start);
            bind(file.gti_stop_col, stop);
            return;
        }
        bind(file.time_col, time);
        bind(file.rate_col, rate);
        bind(file.error_col, error);
        bind(file.timedel_col, width);
        bind(file.dead_col, live);
        bind(file.fracexp_col, share);
    }

    // Rows read one after the other need no jump; only another row than the expected one calls
    // gotoRow. next_ starts at 1 to match the firstRow call in move.
    void read(int64_t row) {
        if (row != next_) qorfits::gotoRow(file_, row);
        qorfits::readRow(file_);
        qorfits::nextRow(file_);
        next_ = row + 1;
    }
    fitsfile* handle() const { return qorfits::cfitsio(file_); }

    // The router fills these cells in place, so a Reader must stay where it was built. openNext
    // therefore creates it on the heap and passes only its pointer on.
    Cell time, rate, error, width, live, share, start, stop;

private:
    // HDUs count from 1 with the primary first, so extension 1 is reached as 2.
    static qorfits::FilePtr move(qorfits::FilePtr file, int extension) {
        qorfits::move(file, extension + 1);
        qorfits::firstRow(file);
        return file;
    }
    // Column 0 means that the file has no such column. The router binds by name, so the number is
    // looked up first: column 3 takes its name from TTYPE3.
    void bind(int column, Cell& cell) {
        if (column == 0) return;
        const std::string name = qorfits::getKeyValStr(file_, "TTYPE" + std::to_string(column));
        row_.connectScalar(qorfits::readOnly, name, cell.value, &cell.isNull);
    }

    // Keep file_ before row_: members are built in the order of their declaration, and row_ is
    // built from the open file_.
    qorfits::OpenFile file_;
    qorfits::Router row_;
    int64_t next_ = 1;
};

// Only for a buffer with an open file; reader is null before openNext succeeds and after
// qyftbufclean.
Reader& readerOf(const timing_read_buffer& buffer) { return *static_cast<Reader*>(buffer.reader); }

int64_t lastRow(const timing_read_buffer& buffer) {
    return buffer.mode == timing_gtis ? buffer.file->gti_nrows : buffer.file->last_row;
}

// Returns false either at the end of the list, with at_end set, or after a failure, with the
// status set. next_file moves on before the opening, so a file that failed isn't tried twice.
bool openNext(timing_read_buffer& buffer, int* status) {
    while (buffer.next_file < buffer.nfiles) {
        timing_file* const file = buffer.files[buffer.next_file++];
        if (buffer.mode == timing_gtis && file->gti_ext == 0) continue;
        try {
            buffer.reader = new Reader(*file, buffer.mode);
        } catch (const std::exception& error) {
            raise(status, FILE_NOT_OPENED, "fits/qyftbufgetpnt", "Error opening file: %s",
                  error.what());
            return false;
        }
        buffer.file = file;
        buffer.fits = readerOf(buffer).handle();
        // Intervals are read from the first to the last, while data keep to the chosen rows. If
        // these are empty, as with first_row 1 and last_row 0, the file is closed again and the
        // loop tries the next.
        buffer.row = buffer.mode == timing_gtis ? 1 : file->first_row;
        if (buffer.row <= lastRow(buffer)) return true;
        qyftbufclean(&buffer, status);
    }
    buffer.at_end = 1;
    return false;
}

/// Corrects a row's numbers for what the file says is still to be corrected.
void fill(const timing_file& file, const Reader& cells, int64_t row, timing_point& point) {
    // A width column wins, doubled if it holds half widths: 2 s become 4 s. timedel serves only
    // files without such a column, so a null or zero width gives 0, not timedel.
    point.dt =
        cells.width.orZero() > 0
            ? converted(cells.width.value, file.width_unit, unitSecond) * (file.half_widths ? 2 : 1)
            : (!file.timedel_col && file.timedel > 0 ? file.timedel : 0);
    // Without a time column the row number tells the time: row 11 with a timedel of 8640 s lies 10
    // * 8640 / 86400 = 1 day after the first.
    const double relative = file.time_col
                                ? converted(cells.time.value, file.column_unit, unitDay)
                                : static_cast<double>(row - 1) * file.timedel / day::seconds;
    // The shift is a fraction of the bin and dt is in seconds, hence the division: 0.5 of 8640 s
    // adds 0.05 days.
    point.time =
        file.timezero + file.day_offset + file.pixel_shift * point.dt / day::seconds + relative;
    // Where a column counts, a rate is a count by the bin's width.
    const double unit = file.holds_counts ? point.dt : 1;
    // A count in a bin without width has no rate. The divisions below may then give infinity or
    // NaN, which the last line replaces by 0.
    point.null_rate = file.rate_col && (cells.rate.isMissing() || unit == 0);
    // 50 counts in 10 s with a deadc of 0.5 give 50 / 10 / 0.5 = 10. A row without a rate column
    // is one event and starts from 1.
    point.rate = (file.rate_col ? cells.rate.value / unit : 1) / file.deadc;
    point.error = cells.error.orZero() / unit * file.deaderr / file.deadc;
    const double live = file.dead_col ? cells.live.orZero() : file.deadc;
    // A fractional exposure column replaces both vignetting and dead time: 10 s with a share of
    // 0.8 give 8 s, whatever vignet and live are.
    point.exposure = point.dt * (file.fracexp_col ? cells.share.orZero() : file.vignet * live);
    if (point.null_rate) point.rate = point.error = point.exposure = 0;
}

}  // namespace

// Opens nothing yet. The buffer only borrows the list of files, which must outlive it. A buffer
// still holding a reader has to go through qyftbufclean first, since the reset forgets the
// pointer.
int qyftbufinit(timing_read_buffer* buffer, int mode, int nfiles, timing_file** files,
                int* status) {
    *buffer = {};
    buffer->mode = mode;
    buffer->nfiles = nfiles;
    buffer->files = files;
    return *status;
}

// Works whatever the status is, and a second call finds only null. The place in the list is kept,
// so the next qyftbufgetpnt goes on with the following file.
int qyftbufclean(timing_read_buffer* buffer, int* status) {
    delete static_cast<Reader*>(buffer->reader);
    buffer->reader = nullptr;
    buffer->file = nullptr;
    buffer->fits = nullptr;
    return *status;
}

// The point is cleared first, so each early return leaves it not valid. A missing time makes a row
// not valid; a missing rate only sets null_rate.
int qyftdatapnt(timing_read_buffer* buffer, timing_point* point, int* status) {
    *point = {};
    if (*status || buffer->at_end) return *status;
    try {
        Reader& cells = readerOf(*buffer);
        cells.read(buffer->row);
        point->is_event = buffer->file->data_kind == timing_events;
        if (buffer->file->time_col && cells.time.isMissing()) return *status;
        fill(*buffer->file, cells, buffer->row, *point);
        point->valid = 1;
    } catch (const std::exception& error) {
        raise(status, READ_ERROR, "fits/qyftdatapnt", "%s", error.what());
    }
    return *status;
}

int qyftexpopnt(timing_read_buffer* buffer, timing_gti* gti, int* status) {
    *gti = {};
    if (*status || buffer->at_end) return *status;
    try {
        const timing_file& file = *buffer->file;
        Reader& cells = readerOf(*buffer);
        cells.read(buffer->row);
        if (cells.start.isMissing() || cells.stop.isMissing()) return *status;
        const double zero = file.day_offset + file.gti_timezero;
        double start = converted(cells.start.value, file.gti_unit, unitDay) + zero;
        double stop = converted(cells.stop.value, file.gti_unit, unitDay) + zero;
        // The limits apply only if rows were left out at that end. An interval from day 10 to 12
        // with a gti_start of 11 becomes 11 to 12. One that lies wholly outside ends up with start
        // > stop and stays not valid.
        if (file.first_row > 1) start = std::max(start, file.gti_start);
        if (file.last_row < file.nrows) stop = std::min(stop, file.gti_stop);
        if (start <= stop) *gti = {1, start, stop - start, 1};
    } catch (const std::exception& error) {
        raise(status, READ_ERROR, "fits/qyftexpopnt", "%s", error.what());
    }
    return *status;
}

// point must be a timing_gti in the mode timing_gtis and a timing_point in the other two; the mode
// alone decides the cast.
int qyftbufgetpnt(timing_read_buffer* buffer, void* point, int* status) {
    if (*status) return *status;
    const bool isInterval = buffer->mode == timing_gtis;
    if (!isInterval && buffer->mode != timing_events && buffer->mode != timing_binned)
        return raise(status, invalidValue, "fits/qyftbufgetpnt",
                     "Failed to read point of undefined type");
    // Rows without a time are passed over.
    for (int isValid = 0; !isValid && *status == 0;) {
        // A used-up file is closed on the next call, not right after its last row, so buffer->file
        // still belongs to the point just returned.
        if (buffer->file && buffer->row > lastRow(*buffer)) qyftbufclean(buffer, status);
        if (!buffer->file && !openNext(*buffer, status)) {
            // A cleared point, with valid at 0, is how the caller sees the end.
            if (isInterval)
                *static_cast<timing_gti*>(point) = {};
            else
                *static_cast<timing_point*>(point) = {};
            break;
        }
        if (isInterval) {
            qyftexpopnt(buffer, static_cast<timing_gti*>(point), status);
            isValid = static_cast<timing_gti*>(point)->valid;
        } else {
            qyftdatapnt(buffer, static_cast<timing_point*>(point), status);
            isValid = static_cast<timing_point*>(point)->valid;
        }
        // Counts for passed-over rows too, or the loop would read the same row forever. After the
        // return the point's own row is buffer->row - 1.
        ++buffer->row;
    }
    return *status;
}
