#include <algorithm>
#include <cmath>
#include <vector>

#include "arithmetic/intervals.h"
#include "inputfile.h"
#include "zwutils.h"

using intervals::Interval;

namespace {
std::vector<double> readColumn(zwutils::InputFile& file, const char* name) {
    int column = 0, anyNull = 0;
    fits_get_colnum(file.handle, CASEINSEN, const_cast<char*>(name), &column, &file.status);
    const long rows = zwutils::countRows(file);
    std::vector<double> values(file.status ? 0 : rows);
    double null = std::nan("");
    fits_read_col(file.handle, TDOUBLE, column, 1, 1, rows, &null, values.data(), &anyNull,
                  &file.status);
    return values;
}
}  // namespace

int ZWgti_read(const char* name, ZWgti* goodTimes, const char* extension, void*, void*, void*,
               void*, int* status) {
    if (*status) return *status;
    zwutils::InputFile file(name);
    fits_movnam_hdu(file.handle, ANY_HDU, const_cast<char*>(extension), 0, &file.status);
    const std::vector<double> starts = readColumn(file, "START"), stops = readColumn(file, "STOP");
    if (file.status) return *status = file.status;

    std::vector<Interval> read;
    for (std::size_t i = 0; i < starts.size(); ++i) read.push_back({starts[i], stops[i]});
    const std::vector<Interval> merged = intervals::merged(std::move(read));
    goodTimes->count = static_cast<long>(merged.size());
    goodTimes->start = new double[merged.size()];
    goodTimes->stop = new double[merged.size()];
    std::ranges::transform(merged, goodTimes->start, &Interval::start);
    std::ranges::transform(merged, goodTimes->stop, &Interval::stop);
    return 0;
}

int ZWgti_where(const ZWgti* intervals, long count, const double* times, long* where, int* status) {
    if (*status) return *status;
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
