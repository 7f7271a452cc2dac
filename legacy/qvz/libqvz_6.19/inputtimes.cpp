/*
 * Reads the time keywords of all input files, refuses files whose times can't be put together, and
 * returns them ordered by start. chktime_ has readAll open the files in the order of the list and
 * compare each with the first; only then are the barycentre flags compared, the files sorted and
 * overlaps looked for. The first file also supplies the reference date and the time resolution,
 * which goes into the shared timeres_. Conflicts found here throw with the status 9999 after their
 * text has been echoed, or end in stop.
 */
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>
#include <string>

#include "arithmetic/day.h"
#include "blocks.h"
#include "cfaces/cfaces.h"
#include "inputchecks.h"
#include "inputs.h"
#include "keywords.h"
#include "libjyv/messages.h"
#include "ranges.h"
#include "reports.h"

namespace qvz {
namespace {

/// The status for files that can't be used together.
constexpr int conflict = 9999;
/// With more files their objects aren't compared.
constexpr std::size_t mostObjects = 100;

// What is kept of one file after it has been read; sorting moves these as a whole, so name, object
// and times stay together.
struct InputTimes {
    std::string name, object, timeSystem;
    // Serves only to compare the files with each other. The date for the caller is read by
    // readReference.
    std::optional<double> mjdRef;
    double start = 0, stop = 0;                            ///< seconds, with the zero point
    bool isCorrected = false, hasCorrectedColumn = false;  ///< to the barycentre
};

// The caller's own names for the bounds, tried when TSTART or TSTOP is missing. An empty one is
// passed over.
struct OtherKeys {
    std::string start, stop;
};

// The standard keyword, whole or split in two, goes before the caller's. When neither is found the
// bound is reported and taken as 0, and the run goes on.
double readBound(fitsfile* file, const std::string& name, const std::string& otherName) {
    if (const auto time = readSplitKey(file, name)) return *time;
    int status = KEY_NO_EXIST;
    if (!otherName.empty())
        if (const auto time = readKey<double>(file, otherName, &status)) return *time;
    reportProblem("Could not find keyword " + name + "n", status);
    return 0;
}

double readZero(fitsfile* file) {
    const auto zero = readSplitKey(file, "TIMEZERO");
    if (!zero)
        echo({"No keyword TIMEZERO, TIMEZERI, or TIMEZERF found",
              "Setting TIMEZERO offset to 0.0d0"});
    return zero.value_or(0);
}

// Gives the factor from the file's unit to seconds. A file without TIMEUNIT is taken to be in
// seconds already.
double readUnit(fitsfile* file) {
    const auto unit = readKey<std::string>(file, "TIMEUNIT");
    if (!unit) echo({"Could not find keyword TIMEUNIT", "Assuming all inputs in SECONDS"});
    return secondsIn(unit.value_or("s"));
}

std::string requireTimeSystem(fitsfile* file, const std::string& name, bool isFirst) {
    const auto system = readKey<std::string>(file, "TIMESYS");
    if (!system)
        stop({"Could not find keyword TIMESYS", "This file was not created properly.",
              isFirst ? "Please check this file. TIMESYS is missing:"
                      : "Please check this file TIMESYS is missing:",
              name, "Cannot continue with invalid file... Aborting"});
    // Only reached with a value, which relies on stop not coming back.
    return *system;
}

InputTimes readInputTimes(fitsfile* file, const std::string& name, const OtherKeys& keys,
                          const std::string& timeSystem) {
    InputTimes times;
    times.name = name;
    times.timeSystem = timeSystem;
    times.mjdRef = readTimeKey(file, "MJDREF");
    const double unit = readUnit(file);
    times.start = readBound(file, "TSTART", keys.start);
    times.stop = readBound(file, "TSTOP", keys.stop);
    const double zero = readZero(file);
    // The zero point is added before the conversion, so TIMEZERO has to be in the file's unit like
    // the bounds. With 60 seconds to the unit, a start of 10 and a zero point of 2 give 720.
    times.start = (times.start + zero) * unit;
    times.stop = (times.stop + zero) * unit;
    times.object = readKey<std::string>(file, "OBJECT").value_or("");
    times.isCorrected = readKey<bool>(file, "FXBARY").value_or(false);
    times.hasCorrectedColumn = readKey<bool>(file, "FXTIME").value_or(false);
    return times;
}

void readResolution(fitsfile* file) {
    const auto resolution = readKey<double>(file, "TIMEDEL");
    // Set to 0 when the keyword is missing, even on the path that throws below.
    timeres_ = resolution.value_or(0);
    if (resolution) return;
    echo({"Could not find reference for TIMEDEL"});
    // Without a multiple the bin size doesn't depend on the resolution, so 0 will do. Otherwise
    // the bin size can't be worked out and the run must end.
    if (multiple_ == 0) return echo({"Proceeding with TIMERESOLUTION set to 0.0d0"});
    echo({"You specified that each light-bin", "is to be an even multiple",
          "of the minimum time resolution", "but this file does not contain this",
          "information. Cannot continue!", " ", "Aborting...Enter BINSIZE by hand!"});
    // The text is empty because the reason has just been echoed; chktime_ reports only texts that
    // aren't.
    throw cfaces::Failure(conflict, "");
}

void readReference(fitsfile* file, double* mjdRef, int* mjdRefInteger) {
    // A whole date goes into mjdRef alone, and mjdRefInteger keeps the 0 that chktime_ gave it.
    // With MJDREFI 50000 and MJDREFF 0.5 the two parts are returned apart, so that adding them
    // costs no digits here.
    if (const auto whole = readWholeReference(file)) {
        *mjdRef = *whole;
        return;
    }
    // Reached when both parts are there, or when there is no date at all; a missing part counts as
    // 0.
    const auto integer = readKey<int>(file, "MJDREFI");
    if (!integer)
        echo({"Could not find reference for MJDREFI", "Proceeding with MJDREFI set to 0"});
    const auto fraction = readKey<double>(file, "MJDREFF");
    if (!fraction)
        echo({"Could not find reference for MJDREFF", "Proceeding with MJDREFF set to 0.0d0"});
    *mjdRefInteger = integer.value_or(0);
    *mjdRef = fraction.value_or(0);
}

/// The times already have their own zero points.
void requireSameSystem(const InputTimes& first, const InputTimes& other) {
    // One second in days, about 0.0000116, as the dates are in days.
    constexpr double second = 1 / day::seconds;  // by which dates may be rounded
    const auto refuse = [&](const char* difference) {
        stop({"************** ERROR **************", difference, "Your files are not compatible!",
              "Please check file:", other.name, "Not compatible with:", first.name,
              "Cannot continue.... Aborting"});
    };
    if (first.timeSystem != other.timeSystem) refuse("TIMESYS keywords DO NOT MATCH!!!");
    // A file without a date passes, since there is nothing to compare.
    if (first.mjdRef && other.mjdRef && std::abs(*first.mjdRef - *other.mjdRef) > second)
        refuse("MJDREF keywords DO NOT MATCH!!!");
}

// For a single file, where no other can contradict it. The long warning is for files whose TIME
// column itself was overwritten; with a BARYTIME column one line is enough.
void tellOneCorrected(const InputTimes& file) {
    if (!file.isCorrected) return;
    echo({" ", "BARYCENTER corrected file being processed."});
    if (!file.hasCorrectedColumn) return echo({"BARYTIME column contains CORRECTED times."});
    const std::string stars(41, '*');
    echo({"Time column contains CORRECTED times.", " ", stars,
          "             WARNING                   ", "Processing an SA file with the TIME",
          "column overwritten with barycenter times", "can cause a loss of accuracy, if a CDLT",
          "is present in these files!", " ", "There is NO WAY to correct for this!",
          "If this is a problem, you will have to", "process uncorrected files first.", " ",
          "No farther warnings will be given!", stars});
}

// Needs at least one file. The first one that differs ends the run, and the columns are compared
// only where the corrections agree.
void requireSameCorrection(const std::vector<InputTimes>& files) {
    const InputTimes& first = files.front();
    for (const InputTimes& file : files) {
        if (file.isCorrected != first.isCorrected)
            echo({" ", "Check on FXBARY fails!", "BARYCENTER keywords differ!!!",
                  "You are attempting to mix corrected", "and uncorrected files. This cannot be",
                  "allowed... Aborting.. "});
        else if (file.hasCorrectedColumn != first.hasCorrectedColumn)
            echo({" ", "Check on FXTIME fails!", "BARYCENTER Time keywords differ!!!",
                  "You are attempting to mix corrected", "and uncorrected TIME columns. This ",
                  "cannot be allowed... Aborting.. "});
        else
            continue;
        // Both kinds of difference come here, while a file that agrees has gone on with the loop.
        throw cfaces::Failure(conflict, "");
    }
    if (first.isCorrected)
        echo({" ", "All input files have been BARYCENTER", "corrected.",
              first.hasCorrectedColumn ? "Time column contains CORRECTED times"
                                       : "BARYTIME column contains CORRECTED times."});
}

/// Of files that start together, the last one comes first.
void orderByStart(std::vector<InputTimes>& files) {
    // The stable sort keeps the order of equal starts, so reversing first turns it round: a, b, c
    // with starts 5, 3, 5 become b, c, a.
    std::ranges::reverse(files);
    std::ranges::stable_sort(files, {}, &InputTimes::start);
}

// Needs the files ordered by start: no later file begins before an earlier one, so comparing the
// earlier stop with the later start is enough. The intervals 0 to 10 and 10 to 20 only touch and
// don't warn, while 0 to 10 and 9 to 20 do. Each overlapping pair gives its own line.
void warnOfOverlaps(const std::vector<InputTimes>& ordered) {
    // Above 100 files an overlap warns whatever the objects are.
    const bool isObjectCompared = ordered.size() <= mostObjects;
    for (std::size_t i = 0; i < ordered.size(); ++i)
        for (std::size_t j = i + 1; j < ordered.size(); ++j)
            if (ordered[i].stop > ordered[j].start &&
                (!isObjectCompared || ordered[i].object == ordered[j].object))
                echo({"WARNING - time intervals overlap"});
}

std::vector<InputTimes> readAll(const std::vector<std::string>& names, const OtherKeys& keys,
                                double* mjdRef, int* mjdRefInteger) {
    std::vector<InputTimes> files;
    for (const std::string& name : names) {
        // Taken before the file is added to the list, as the list is no longer empty afterwards.
        const bool isFirst = files.empty();
        InputExtension file(splitName(name, "unable to parse filename"));
        requireOpen(file, files.size() + 1);
        const std::string system = requireTimeSystem(file.handle, name, isFirst);
        if (isFirst) readResolution(file.handle);
        files.push_back(readInputTimes(file.handle, name, keys, system));
        if (isFirst) readReference(file.handle, mjdRef, mjdRefInteger);
        // Compared at once, so a file that doesn't fit ends the run before the next is opened. The
        // first is compared with itself and passes.
        requireSameSystem(files.front(), files.back());
    }
    return files;
}

}  // namespace
}  // namespace qvz

using cfaces::fromPadded;

void chktime_(char* names, char* objects, const char* startKey, const char* stopKey, const int*,
              double* mjdRef, int* mjdRefInteger, double* starts, double* stops, const int* count,
              int* status, int nameLength, int objectLength, int startKeyLength,
              int stopKeyLength) {
    *mjdRef = *mjdRefInteger = *status = 0;
    const auto find = [&] {
        std::vector<qvz::InputTimes> files =
            qvz::readAll(qvz::fromPaddedArray(names, *count, nameLength),
                         {fromPadded(startKey, startKeyLength), fromPadded(stopKey, stopKeyLength)},
                         mjdRef, mjdRefInteger);
        // Has to come before the sorting, because the objects are returned in the order of the
        // list. At most 100 are written.
        for (std::size_t i = 0; i < std::min(files.size(), qvz::mostObjects); ++i)
            cfaces::toPadded(files[i].object,
                             objects + static_cast<std::ptrdiff_t>(i) * objectLength, objectLength);
        if (files.size() == 1) qvz::tellOneCorrected(files.front());
        // Comes before names, starts and stops are written, so files that don't fit together leave
        // the names as they were.
        if (files.size() > 1) qvz::requireSameCorrection(files);
        qvz::orderByStart(files);
        for (const qvz::InputTimes& file : files) {
            // Overwrites the caller's names in their new order; the strings in files are copies
            // and don't change with them.
            cfaces::toPadded(file.name, names, nameLength);
            names += nameLength;
            *starts++ = file.start;
            *stops++ = file.stop;
        }
        qvz::warnOfOverlaps(files);
    };
    cfaces::guarded(status, find, [&](const std::exception& error) {
        // An empty text means that the reason has been echoed already, and only the status is left
        // to pass on.
        if (*error.what()) qvz::reportError(error.what(), *status);
    });
}
