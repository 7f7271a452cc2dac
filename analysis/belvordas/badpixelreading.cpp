/*
 * Fills the pixel maps from three kinds of FITS tables. Each reader empties its map, opens the
 * file, moves to the detector's extension, looks up the columns and goes through the rows; a
 * Failure thrown on the way becomes the return value through statusOf. Disabled pixels get lists
 * of joined intervals, calibration rows leave only the latest state, and event file rows are
 * listed one by one. The move must come before the TableReader is made, which works on the HDU
 * that the file is at.
 */
#include <cstring>

#include "badpixels.h"
#include "fitscalls/fitscalls.h"
#include "highfits/cards.h"
#include "highfits/checkedfile.h"
#include "highfits/tablereader.h"
#include "lists.h"
#include "reports/reports.h"
#include "text/text.h"

using highfits::ReportedFile;
using highfits::TableReader;
using reports::Failure;
using reports::statusOf;
using reports::tell;
using Kind = TableReader::Kind;

namespace {

constexpr int details = 4;
// In seconds; it lets times that differ only by rounding count as equal.
constexpr double timeTolerance = 1e-7;
// The extnum that asks for a search by EXTNAME and DETNAM.
constexpr int searched = -1;

// The comparison minds upper and lower case. A missing DETNAM counts as "-", so a caller that asks
// for "-" finds an extension without that keyword, while a missing EXTNAME becomes "NONAME" and
// doesn't match "BADPIX" or "DISPIX".
bool isText(const FitsHeader& header, const char* keyword, const char* wanted,
            const char* ifMissing) {
    const char* text = highfits::textOf(header, keyword);
    return std::strcmp(text ? text : ifMissing, wanted) == 0;
}

/// Moves to a detector's extension and returns its number, or -1 when there is none.
int findExtension(ReportedFile& file, const char* name, const char* extension,
                  const char* detector) {
    int hdu = 2, status = 0;
    for (; fitscalls::moveTo(file, hdu, &status); ++hdu) {
        FitsHeader header = RetrieveFitsHeader(file);
        const bool isFound = isText(header, "EXTNAME", extension, "NONAME") &&
                             isText(header, "DETNAM", detector, "-");
        ReleaseBintable(&header, nullptr);
        // The file stays at this HDU, which the callers then read.
        if (isFound) return hdu;
    }
    // The loop also ends behind the last HDU; only the status tells a real failure from that.
    if (status)
        throw Failure().line("Unable to move in %d HDU\n", hdu).line("in '%s' file.\n", name);
    return -1;
}

// When a number is given, EXTNAME and DETNAM are not looked at.
void moveTo(ReportedFile& file, const char* name, const char* extension, const char* detector,
            long number) {
    if (number == searched) {
        if (findExtension(file, name, extension, detector) < 0)
            throw Failure()
                .line("Unable to find '%s' extension with DETNAM='%s'\n", extension, detector)
                .line("in '%s' file.\n", name);
    } else if (!file.moveTo(int(number))) {
        throw Failure()
            .line("Unable to find extension number '%d'\n", int(number))
            .line("in '%s' file.\n", name);
    }
    // Number 1 fails here, since a primary HDU is never a binary table.
    int type = IMAGE_HDU, status = 0;
    if (fits_get_hdu_type(file, &type, &status) || type != BINARY_TBL)
        throw Failure().line("the extension is no binary table\n").line("in '%s' file.\n", name);
}

int findColumn(const TableReader& table, const char* column, const char* name,
               Kind kind = Kind::number) {
    const int found = table.find(column, TableReader::Case::isIgnored, kind);
    if (found < 0)
        throw Failure().line("'%s' column does not exist\n", column).line("in '%s' file. \n", name);
    return found;
}

// Serves whatever can be tested like a pointer: a value that tests false counts as a missing
// keyword.
template <typename Value>
Value required(Value value, const char* keyword, const char* name) {
    if (!value) throw Failure().line("%s keyword not found\n", keyword).line("in %s file.\n", name);
    return value;
}

/// A row's pixel in any of the maps.
template <typename Cell>
Cell& cellAt(Cell (*map)[DETECTOR_SIZE], int x, int y) {
    if (x < 0 || x >= DETECTOR_SIZE || y < 0 || y >= DETECTOR_SIZE)
        throw Failure().line("RAWX=%d RAWY=%d out of range values.\n", x, y);
    return map[x][y];
}

// Sets pointers and counts to zero without freeing. append relies on the zero count to start a new
// list.
template <typename Cell>
void clear(Cell (*map)[DETECTOR_SIZE]) {
    for (int x = 0; x < DETECTOR_SIZE; ++x)
        for (int y = 0; y < DETECTOR_SIZE; ++y) map[x][y] = {};
}

/// Works on each row of a table.
template <typename Work>
void forEachRow(TableReader& table, Work work) {
    // readNext returns the number of rows it has loaded, 0 at the end, so row starts from 0 again
    // after each call. A return in work skips just that row.
    while (const long rows = table.readNext())
        for (long row = 0; row < rows; ++row) work(row);
}

void warnOfOtherTimes(const FitsHeader& header, const char* name, double start, double stop) {
    const double validFrom = *required(highfits::numberOf(header, "TSTART"), "TSTART", name);
    const double validUntil = *required(highfits::numberOf(header, "TSTOP"), "TSTOP", name);
    const auto warn = [&](const char* which) {
        tell(2, "Warning: Observation %s time is not included in the validity time range\n", which);
        tell(2, "Warning: of the %s file.\n", name);
    };
    // With TSTART 100 in the file, an observation that starts at 50 gets the warning; reading goes
    // on in either case.
    if (validFrom - timeTolerance > start) warn("start");
    if (validUntil + timeTolerance < stop) warn("stop");
}

/// A row that starts within the last interval, or right behind it, gives that one a new stop.
bool addInterval(DisPixCell& cell, const DisPixInterval& row) {
    // Only the last interval is compared, so rows are joined only when they follow each other for
    // the same pixel. After 10 to 20, a row from 20 to 30 makes it 10 to 30, while one from 25 to
    // 30 becomes a second interval.
    if (cell.count > 0) {
        DisPixInterval& last = cell.intervals[cell.count - 1];
        if (row.start >= last.start && row.start <= last.stop + timeTolerance) {
            last.stop = row.stop;
            return true;
        }
    }
    return belvordas::append(cell.intervals, cell.count, row);
}

}  // namespace

int ReadDisPixFile(DisPixMap map, const char* filename, long extnum, const char* detnam,
                   const char* instrument, double tstart, double tstop) {
    clear(map);
    return statusOf("ReadDisPixFile", [&] {
        ReportedFile file(filename);
        highfits::checkOpened(file, filename);
        moveTo(file, filename, "DISPIX", detnam, extnum);
        TableReader table(file);
        warnOfOtherTimes(table.header(), filename, tstart, tstop);
        const char* owner =
            required(highfits::textOf(table.header(), "INSTRUME"), "INSTRUME", filename);
        // Another instrument's file gives only a warning here, whereas ReadBadPixFile refuses it.
        if (!text::isEqualNoCase(owner, instrument))
            tell(2, "Warning: INSTRUME keywords of %s file not consistent with instrument '%s'\n",
                 filename, instrument);
        // An empty table is no failure: the map stays empty, and the columns aren't even looked
        // up.
        if (table.rowCount() == 0) return;
        const int start = findColumn(table, "TIME", filename),
                  stop = findColumn(table, "TIME_STOP", filename);
        const int x = findColumn(table, "RAWX", filename), y = findColumn(table, "RAWY", filename);
        forEachRow(table, [&](long row) {
            DisPixCell& cell = cellAt(map, table.whole(x, row), table.whole(y, row));
            if (!addInterval(cell, {table.number(start, row), table.number(stop, row)}))
                throw Failure(details).line("ReadDisPixFile: memory allocation failure.\n");
        });
    });
}

int ReadBadPixFile(BadPixFileMap map, const char* filename, long extnum, const char* detnam,
                   const char* instrument, unsigned short flagmask, double tstart) {
    clear(map);
    return statusOf("ReadBadPixFile", [&] {
        ReportedFile file(filename);
        highfits::checkOpened(file, filename);
        moveTo(file, filename, "BADPIX", detnam, extnum);
        TableReader table(file);
        const char* owner =
            required(highfits::textOf(table.header(), "INSTRUME"), "INSTRUME", filename);
        if (!text::isEqualNoCase(owner, instrument))
            throw Failure()
                .line("file %s\n", filename)
                .line("not appropriate for instrument '%s'\n", instrument);
        if (table.rowCount() == 0) return;
        const int start = findColumn(table, "TIME", filename),
                  x = findColumn(table, "RAWX", filename);
        const int y = findColumn(table, "RAWY", filename),
                  flags = findColumn(table, "BADFLAG", filename, Kind::flags);
        forEachRow(table, [&](long row) {
            const double time = table.number(start, row);
            // Rows from after the observation's start don't count. Written this way, the test also
            // drops a time that is NaN.
            if (!(time <= tstart + timeTolerance)) return;
            const int column = table.whole(x, row), line = table.whole(y, row);
            BadPixFileCell& cell = cellAt(map, column, line);
            const unsigned short flag = table.flags(flags, row);
            // A row without flags fails as well, since 0 shares no bit with any mask. So badflag 0
            // in a cell can only mean that no row was stored yet.
            if (!(flag & flagmask))
                throw Failure()
                    .line("invalid BADFLAG value (RAWX=%d RAWY=%d)\n", column, line)
                    .line("in file: %s.\n", filename);
            // The latest row wins, and of equal times the one further down. With tstart 100 and
            // rows at 90, 40 and 120, the cell keeps the row at 90.
            if (cell.badflag == 0 || time >= cell.time) cell = {time, std::int16_t(flag)};
        });
    });
}

int ReadEvtBadPixExt(BadPixExtMap map, const char* evtfile, const char* detnam,
                     unsigned short flagmask, int* found, int* hdunum) {
    clear(map);
    *found = 0;
    *hdunum = -1;
    return statusOf("ReadEvtBadPixExt", [&] {
        ReportedFile file(evtfile);
        highfits::checkOpened(file, evtfile);
        *hdunum = findExtension(file, evtfile, "BADPIX", detnam);
        // A file without the extension is no failure: the map stays empty, with *found 0 and
        // *hdunum -1.
        if (*hdunum < 0) return;
        *found = 1;
        TableReader table(file);
        const int start = findColumn(table, "TIME", evtfile),
                  stop = findColumn(table, "TIME_STOP", evtfile);
        const int x = findColumn(table, "RAWX", evtfile), y = findColumn(table, "RAWY", evtfile);
        const int flags = findColumn(table, "BADFLAG", evtfile, Kind::flags);
        forEachRow(table, [&](long row) {
            const unsigned short flag = table.flags(flags, row);
            // With mask 3, rows with flag 2 or 5 are left out and one with flag 4 is kept.
            if (flag & flagmask) return;
            BadPixExtCell& cell = cellAt(map, table.whole(x, row), table.whole(y, row));
            const BadPixExtEntry entry{table.number(start, row), table.number(stop, row),
                                       std::int16_t(flag)};
            if (!belvordas::append(cell.entries, cell.count, entry))
                throw Failure(details).line("ReadEvtBadPixExt: memory allocation failure.\n");
        });
    });
}
