/*
 * Reads the good time intervals of a FITS table into plain arrays and finds the interval that
 * holds a given time. ZWgti_where searches by halves, so it needs the starts in ascending order.
 * The arrays belong to the ZWgti until ZWgti_free deletes them.
 */
#include <algorithm>
#include <stdexcept>
#include <vector>

#include "fitscalls/times.h"
#include "inputfile.h"
#include "zwutils.h"

using intervals::Interval;

int ZWgti_read(const char* name, ZWgti* goodTimes, const char* extension, void*, void*, void*,
               void*, int* status) {
    if (*status) return *status;
    zwutils::InputFile file(name);
    fitscalls::moveToTable(file.handle, extension, &file.status);
    std::vector<Interval> merged;
    try {
        merged = intervals::merged(fitscalls::readIntervals(file.handle, &file.status));
    } catch (const std::runtime_error& error) {
        fits_write_errmsg(error.what());
        file.status = BAD_DATATYPE;
    }
    // Up to here goodTimes is untouched, so a failed read leaves nothing new to free.
    if (file.status) return *status = file.status;

    goodTimes->count = static_cast<long>(merged.size());
    // Arrays that goodTimes already holds aren't deleted here; ZWgti_free has to come before a
    // second read into it.
    goodTimes->start = new double[merged.size()];
    goodTimes->stop = new double[merged.size()];
    std::ranges::transform(merged, goodTimes->start, &Interval::start);
    std::ranges::transform(merged, goodTimes->stop, &Interval::stop);
    return 0;
}

int ZWgti_where(const ZWgti* intervals, long count, const double* times, long* where, int* status) {
    if (*status) return *status;
    // A stop doesn't belong to its interval: with 0 to 10 and 20 to 30, the time 5 gives 0 and 20
    // gives 1, but 10 and 15 give -1.
    const double *first = intervals->start, *end = first + intervals->count;
    for (long i = 0; i < count; ++i) {
        // The last interval that starts no later; a NaN gets past them all and fails the next test.
        const long candidate = std::upper_bound(first, end, times[i]) - first - 1;
        where[i] = candidate >= 0 && times[i] < intervals->stop[candidate] ? candidate : -1;
    }
    return 0;
}

void ZWgti_free(ZWgti* intervals) {
    delete[] intervals->start;
    delete[] intervals->stop;
    *intervals = {};
}
