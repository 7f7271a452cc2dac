/*
 * Reads tables of good times, converts them to seconds and fits them to the time span their file
 * declares; it also finds the extension that holds such a table. readGoodTimes opens the file,
 * moves to the table, reads its time scale and rows, and then checks, clips and completes them.
 * That order matters: the scale belongs to the current extension, clipping relies on sorted
 * intervals, and missing bounds are taken from what clipping leaves. findGoodTimeTables just names
 * the tables for later reading. The two functions at the end offer this to Fortran callers.
 */
#include "goodtimes.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "cfaces/cfaces.h"
#include "fitscalls/times.h"
#include "inputs.h"
#include "keywords.h"
#include "libjyv/messages.h"
#include "reports.h"

namespace qvz {
namespace {

constexpr int decimals = 8;

// The usual name wins. The other one is tried after that, as a single number instead of through
// readSplitKey, and an empty one means there is no other.
std::optional<double> readBound(fitsfile* file, const std::string& name,
                                const std::string& otherName) {
    if (const auto time = readSplitKey(file, name)) return time;
    return otherName.empty() ? std::nullopt : readKey<double>(file, otherName);
}

/// How a file counts time.
struct TimeScale {
    double zero, unit;
    // The zero point counts in the same unit as the times, so it is added before the conversion: 1
    // day with a zero point of 10 days gives 11 * 86400 = 950400 s.
    double inSeconds(double time) const { return (time + zero) * unit; }
    /// A column may have another unit.
    TimeScale ofColumn(fitsfile* file, int column) const {
        const auto own = readKey<std::string>(file, "TUNIT" + std::to_string(column));
        // A missing or empty TUNIT means the unit of the header.
        const double seconds = own && !own->empty() ? secondsIn(*own) : unit;
        // Converts the zero point to the column's unit so that it stays the same moment: 2 days
        // become 172800 for a column in seconds, and a cell of 5 gives 172805 s.
        return {zero * unit / seconds, seconds};
    }
};

// A missing unit is announced and taken as seconds; a missing zero point silently becomes 0.
TimeScale readScale(fitsfile* file) {
    const auto unit = readKey<std::string>(file, "TIMEUNIT");
    if (!unit) echo({" ", "Could not find keyword TIMEUNIT", "Assuming all inputs in SECONDS"});
    return {readSplitKey(file, "TIMEZERO").value_or(0), secondsIn(unit.value_or("s"))};
}

int findEither(fitsfile* file, const std::string& name, const std::string& otherName) {
    const int column = findColumn(file, name);
    return column > 0 ? column : findColumn(file, otherName);
}

void tellEmpty() {
    echo({" ", "This GTI file contains NO data!", "Aborting processing of this GTI file."});
}

// Returns no intervals after any failure, which has been reported by then. The later steps of
// readGoodTimes all accept an empty list.
Intervals readIntervals(zwutils::InputFile& file, const GoodTimeNames& names,
                        const TimeScale& scale) {
    const long rows = zwutils::countRows(file);
    if (file.status) {
        echo({" "});
        reportProblem("Could not find TFIELDS from GTI", file.status);
        return {};
    }
    const int start = findEither(file.handle, "START", names.startColumn);
    const int stop = findEither(file.handle, "STOP", names.stopColumn);
    // A missing column is reported here only if there are rows to read.
    if (rows > 0 && (start == 0 || stop == 0)) {
        echo({" ", start == 0 ? "Could not find START column number"
                              : "Could not find STOP column number"});
        if (start != 0) echo({"Check input data"});
        reportProblem("aborting... cannot continue", COL_NOT_FOUND);
        return {};
    }
    // NAN is handed over for cells without a value, and rows with a NaN in either column are left
    // out below.
    const auto starts = readCells<double>(file.handle, start, 1, rows, NAN, &file.status);
    const auto stops = readCells<double>(file.handle, stop, 1, rows, NAN, &file.status);
    // Both reads share the file's status, so one check covers them.
    if (file.status) {
        echo({" "});
        reportProblem("Error in reading in GTI values", file.status);
        return {};
    }
    // The two columns get scales of their own because each may have its own TUNIT.
    const TimeScale startScale = scale.ofColumn(file.handle, start),
                    stopScale = scale.ofColumn(file.handle, stop);
    Intervals intervals;
    // Rows whose start equals their stop are dropped here, as requireOrder would end the program
    // over them. The sum is NaN as soon as one of the two is.
    for (long row = 0; row < rows; ++row)
        if (starts[row] != stops[row] && !std::isnan(starts[row] + stops[row]))
            intervals.push_back(
                {startScale.inSeconds(starts[row]), stopScale.inSeconds(stops[row])});
    if (intervals.empty()) tellEmpty();
    return intervals;
}

// Ends the program unless each interval starts before it stops and not before the previous one has
// stopped. 0 to 5 and 5 to 9 pass, as they only touch.
void requireOrder(const Intervals& list) {
    for (std::size_t i = 0; i < list.size(); ++i) {
        // Negating the comparison makes a NaN fail, too.
        if (!(list[i].start < list[i].stop))
            stop({" ", "Your GTIs are out of order!", "This GTI file was NOT properly",
                  "created. Aborting."});
        // Comparing neighbours is enough: as each interval also runs forward, starts and stops
        // rise through the whole list.
        if (i > 0 && list[i - 1].stop > list[i].start)
            stop({" ", "Your GTIs have overlapping time", "intervals. This GTI file was NOT",
                  "properly created! Cannot continue.", "Aborting."});
    }
}

void echoTimes(const Interval& interval) {
    echo({fixedText(interval.start, decimals) + "    " + fixedText(interval.stop, decimals)});
}

// Only prints. The intervals are changed by clipped, which tells of each change after this.
void explainClipping(const Interval& file, bool isEarly, bool isLate) {
    echo({" "});
    if (isEarly) echo({"GTI time-range is outside of TSTART+TIMEZERO!"});
    if (isLate) echo({"GTI time-range is outside of TSTOP+TIMEZERO!"});
    echo({"Check your GTI file! ", "The GTIs should be braketed by ",
          "TSTART + TIMEZERO and TSTOP + TIMEZERO,", "but the GTIs in your file do not obey",
          "this convention!", " ", "The code will attempt to compensate",
          "for this problem, by REMOVING GTIs", "which fall outside of the specified range:",
          "  TSTART + TIMEZERO        TSTOP + TIMEZERO:"});
    echoTimes(file);
    echo({" ", "CHECK YOUR RESULTS RIGOROUSLY!!!", " ",
          "If no data passes your filtering criteria,",
          "it was because your GTI files are not correct."});
}

/// A file's bound that isn't above 0 doesn't count.
Intervals clipped(const Intervals& list, const Interval& file) {
    // For a file from 100 to 200, 50 to 80 is removed, 80 to 120 becomes 100 to 120, and 150 to
    // 250 becomes 150 to 200 and ends the loop.
    const bool hasStart = file.start > 0, hasStop = file.stop > 0;
    Intervals kept;
    for (const Interval& interval : list) {
        // Shows the interval as it was in the table, before the outcome.
        const auto tell = [&](Lines lines) {
            echo({" ", "Processing GTI TIME-RANGE:"});
            echoTimes(interval);
            echo(lines);
        };
        // Each flag includes that its bound exists, so a missing bound can't cut anything.
        const bool startsBefore = hasStart && interval.start < file.start;
        const bool endsBehind = hasStop && interval.stop > file.stop;
        if (hasStart && interval.stop < file.start) {
            tell({"Entire GTI range is earlier than TSTART.", "REMOVING this GTI time range!"});
        } else if (hasStop && interval.start > file.stop) {
            tell({"Entire GTI range is later than TSTOP.", "REMOVING this GTI time-range!"});
        } else if (startsBefore && endsBehind) {
            tell({"GTI range brackets TSTART and TSTOP.",
                  "Setting GTI range to be TSTART and TSTOP.", "Jumping out of loop."});
            // The interval covers the whole file, so the file's span takes its place.
            kept.push_back(file);
            // The intervals are in order, so the following ones start at or after this stop, which
            // is already behind the file's.
            break;
        } else if (startsBefore && interval.stop > file.start) {
            tell({"GTI start is earlier than TSTART.", "Setting GTI start to equal TSTART."});
            kept.push_back({file.start, interval.stop});
        } else if (endsBehind && interval.start < file.stop) {
            tell({"GTI stop is later than TSTOP.", "Setting GTI stop to equal TSTOP.",
                  "Jumping out of loop."});
            kept.push_back({interval.start, file.stop});
            // Ends the loop for the same reason: nothing later can reach into the file's span.
            break;
        } else {
            kept.push_back(interval);
        }
    }
    return kept;
}

// Leaves the list alone without a word when no interval crosses a bound. Otherwise the general
// warning comes once, before the messages on single intervals.
void clip(GoodTimes& times) {
    const Interval file{times.start, times.stop};
    const bool isEarly = std::ranges::any_of(times.intervals, [&](const Interval& interval) {
        return file.start > 0 && interval.start < file.start;
    });
    const bool isLate = std::ranges::any_of(times.intervals, [&](const Interval& interval) {
        return file.stop > 0 && interval.stop > file.stop;
    });
    if (!isEarly && !isLate) return;
    explainClipping(file, isEarly, isLate);
    times.intervals = clipped(times.intervals, file);
}

// 0 stands for a missing bound. The first start and last stop serve as bounds because the list is
// in order. Running after clip keeps removed intervals from supplying them; if none is left, the
// bounds stay as they are.
void setMissingBounds(GoodTimes& times) {
    if (times.intervals.empty()) return;
    if (times.start == 0) {
        times.start = times.intervals.front().start;
        echo({" ", "No TSTART keyword found in this GTI file.",
              "Setting TSTART to first START time.", fixedText(times.start, decimals)});
    }
    if (times.stop == 0) {
        times.stop = times.intervals.back().stop;
        echo({" ", "No TSTOP keyword found in this GTI file.", "Setting TSTOP to last STOP time.",
              fixedText(times.stop, decimals)});
    }
}

/// To the extension that the user has chosen, else to the good times.
void moveToGoodTimes(zwutils::InputFile& file, int extension) {
    // Only BAD_HDU_NUM, when no extension is recognized, leads to the first extension. Other
    // errors remain in file.status for the caller.
    if (extension <= 0 && fitscalls::selectGoodTimes(file.handle, &file.status) == BAD_HDU_NUM) {
        // Columns with names of their own don't tell.
        extension = 1;
        // CFITSIO would skip the move below if the status stayed set.
        file.status = 0;
    }
    // Extensions count from 0 for the primary array but CFITSIO's HDUs from 1, so extension 1 is
    // HDU 2.
    if (extension > 0) fits_movabs_hdu(file.handle, extension + 1, nullptr, &file.status);
}

}  // namespace

// The 0 for a missing bound passes through inSeconds as well, so a TIMEZERO of 100 s makes it 100,
// whereas readGoodTimes leaves such a bound at 0.
Interval readSpan(fitsfile* file, const GoodTimeNames& names) {
    const TimeScale scale = readScale(file);
    return {scale.inSeconds(readBound(file, "TSTART", names.startKey).value_or(0)),
            scale.inSeconds(readBound(file, "TSTOP", names.stopKey).value_or(0))};
}

GoodTimes readGoodTimes(const std::string& name, const GoodTimeNames& names) {
    // A name without an extension yields 0, which makes moveToGoodTimes search for the table.
    const auto [path, extension] = splitName(name, "Could not parse file name for GTI file");
    zwutils::InputFile file(path);
    moveToGoodTimes(file, extension.value_or(0));
    GoodTimes times;
    // One check serves both opening and moving. A null handle shows that it was the opening that
    // failed.
    if (file.status) {
        reportError(
            file.handle ? "Error moving to extnum in GTI files" : "Failure to open input GTI file.",
            file.status);
        return times;
    }
    // Has to follow the move, since the keywords are those of the current extension.
    const TimeScale scale = readScale(file.handle);
    // A missing bound limits nothing, whatever the zero point.
    if (const auto start = readBound(file.handle, "TSTART", names.startKey))
        times.start = scale.inSeconds(*start);
    if (const auto stop = readBound(file.handle, "TSTOP", names.stopKey))
        times.stop = scale.inSeconds(*stop);
    times.intervals = readIntervals(file, names, scale);
    // Must come before clip, whose loop stops early on the assumption that the intervals are in
    // order.
    requireOrder(times.intervals);
    clip(times);
    setMissingBounds(times);
    return times;
}

namespace {

/// The extension that the user has chosen, else that of the good times. Reports why there is none.
std::optional<int> findGoodTimes(const std::string& path, int chosen) {
    zwutils::InputFile file(path);
    if (file.status) {
        reportError("Failure to open input file for GTI.", file.status);
        return std::nullopt;
    }
    // The move works on the status that quietly passes in, not on file.status.
    if (chosen > 0 &&
        quietly([&](int* s) { fits_movabs_hdu(file.handle, chosen + 1, nullptr, s); })) {
        echo({"Error moving to extnum in GTI files"});
        return std::nullopt;
    }
    // A chosen extension must prove to hold good times as well; it isn't taken on the user's word.
    const bool isFound = chosen > 0 ? fitscalls::isGoodTimes(file.handle)
                                    : fitscalls::moveToGoodTimes(file.handle, &file.status) == 0;
    int hdu = 0;
    // CFITSIO returns the HDU's number, counted from 1. Less 1, it is the extension number that
    // file names use.
    if (isFound) return fits_get_hdu_num(file.handle, &hdu) - 1;
    echo({" ", "Failed to find GTI extension as HDUCLAS1 value.",
          "This is probably NOT QVZ data. Continuing without",
          "applying GTI information for any input file.", " ",
          "You can over-ride this by entering the GITORFILE",
          "parameter explicitly on the command-line.",
          "Entering GTIORFILEs explicitly is recommended.", " "});
    return std::nullopt;
}

}  // namespace

// An extension above 0 applies to all files and overrides those in their names. An empty list of
// files gives an empty list of tables, not nothing.
std::optional<std::vector<std::string>> findGoodTimeTables(const std::vector<std::string>& files,
                                                           int extension) {
    std::vector<std::string> tables;
    for (const std::string& name : files) {
        const auto [path, own] = splitName(name, "Could not parse file name for GTI file");
        const auto found = findGoodTimes(path, extension > 0 ? extension : own.value_or(0));
        // Leaves the loop instead of returning, so that the files are still listed. The sizes then
        // differ, which gives nothing as the result.
        if (!found) break;
        // Writes the extension into the name, so that whoever opens the table later needn't search
        // again.
        tables.push_back(path + "+" + std::to_string(*found));
    }
    echo({" ", "The files input with GTI (ORFILE) information are:"});
    for (const std::string& name : files) echo({name});
    return tables.size() == files.size() ? std::optional(tables) : std::nullopt;
}

}  // namespace qvz

using cfaces::fromPadded;

// Fortran entry to readGoodTimes. The lengths at the end belong to the padded texts in their
// order. If the file can't be opened or the table reached, both bounds are 0 and there are no
// intervals.
void rgtifile_(const char* file, const char* startKey, const char* stopKey, const char* startColumn,
               const char* stopColumn, double* start, double* stop, double* starts, double* stops,
               int* count, int fileLength, int startKeyLength, int stopKeyLength,
               int startColumnLength, int stopColumnLength) {
    const qvz::GoodTimes times = qvz::readGoodTimes(
        fromPadded(file, fileLength),
        {fromPadded(startKey, startKeyLength), fromPadded(stopKey, stopKeyLength),
         fromPadded(startColumn, startColumnLength), fromPadded(stopColumn, stopColumnLength)});
    *start = times.start;
    *stop = times.stop;
    qvz::deliver(times.intervals, starts, stops, count);
}

// Fortran entry to findGoodTimeTables. count gives the number of names in files and isn't changed;
// tables needs as many places of tableLength letters.
void gtisetup_(const char* files, char* tables, int* count, const int* extension, int* isMissing,
               int fileLength, int tableLength) {
    const auto names = qvz::fromPaddedArray(files, *count, fileLength);
    const auto found = qvz::findGoodTimeTables(names, *extension);
    if (!found) *isMissing = 1;
    // Nothing is written unless every file has a table. Name i starts at i * tableLength, so with
    // 160 letters the third one starts at 320; the wider type keeps the product from overflowing
    // an int.
    for (std::size_t i = 0; found && i < found->size(); ++i)
        if (!cfaces::toPadded((*found)[i], tables + static_cast<std::ptrdiff_t>(i) * tableLength,
                              tableLength)) {
            // A name that doesn't fit is reported and marks the result as missing, but the
            // remaining names are still delivered.
            jyv::error("The name is too long: " + (*found)[i]);
            *isMissing = 1;
        }
}
