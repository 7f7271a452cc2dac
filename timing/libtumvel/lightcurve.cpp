/*
 * Writes a light curve to a FITS file, as a RATE table with the keywords that describe it.
 * qywroutf takes the first series of the first interval; write fixes the zero point and has the
 * table made before the keywords, which belong in its header. Both need the same zero point, since
 * the TIME column is relative to it and TIMEZERO records it. CFITSIO's writing calls do nothing
 * once the status is set, so it is handed to finish only at the end.
 */
#include <fitsio.h>

#include <algorithm>
#include <exception>
#include <span>
#include <vector>

#include "arithmetic/day.h"
#include "fitscalls/fitscalls.h"
#include "libzwutils_2.7/outputfile.h"
#include "raise.h"
#include "tumvel.h"
#include "zwio.h"

using namespace tumvel;

namespace {

// Converted to float once, so that marked bins are exactly equal to the null value given to
// CFITSIO.
constexpr float undefined = static_cast<float>(TIMING_UNDEFINED);

struct Columns {
    std::vector<double> times, halves;
    std::vector<float> rates, errors, shares;
};

/// The bins from first up to end.
Columns convert(const timing_series& series, int64_t first, int64_t end, double zero,
                const timing_params& params) {
    Columns columns;
    for (int64_t i = first; i < end; ++i) {
        const float exposure = series.exposure[i];
        // Without exposure there is no rate to divide out. Such a bin keeps its time and half
        // width, and its other three values are undefined.
        const bool isKnown = exposure != 0;
        columns.times.push_back((series.time[i] - zero) * day::seconds);
        columns.halves.push_back(series.width[i] / 2);
        // With 50 counts, an error of 5, an exposure of 10, a width of 20, a rescale of 2 and an
        // offset of 1, the rate is 11, the error 1 and the share 0.5. The offset moves a rate but
        // not its error.
        columns.rates.push_back(
            isKnown
                ? static_cast<float>(series.counts[i] / exposure * params.rescale + params.offset)
                : undefined);
        columns.errors.push_back(
            isKnown ? static_cast<float>(series.error[i] / exposure * params.rescale) : undefined);
        columns.shares.push_back(isKnown ? static_cast<float>(exposure / series.width[i])
                                         : undefined);
    }
    return columns;
}

void writeTable(fitsfile* file, const timing_series& series, double zero,
                const timing_params& params, int* status) {
    fitscalls::appendTable(file, "RATE", series.count,
                           {{"TIME", "D", "s"},
                            {"XAX_E", "D", ""},
                            {"RATE1", "E", "count/s"},
                            {"ERROR1", "E", "count/s"},
                            {"FRACEXP", "E", ""}},
                           status);
    // In blocks that fit CFITSIO's buffers, since each whole column would go through all the file.
    long block = 1;
    fits_get_rowsize(file, &block, status);
    // FITS rows count from 1: 2500 bins in blocks of 1000 start at rows 1, 1001 and 2001, and the
    // last block has 500.
    for (int64_t done = 0; done < series.count && *status == 0; done += block) {
        const int64_t count = std::min<int64_t>(block, series.count - done);
        Columns columns = convert(series, done, done + count, zero, params);
        fits_write_col_dbl(file, 1, done + 1, 1, count, columns.times.data(), status);
        fits_write_col_dbl(file, 2, done + 1, 1, count, columns.halves.data(), status);
        int number = 3;
        // The order has to be that of columns 3 to 5 in the table above.
        for (std::vector<float>* column : {&columns.rates, &columns.errors, &columns.shares})
            fits_write_colnull_flt(file, number++, done + 1, 1, count, column->data(), undefined,
                                   status);
    }
}

void writeKeywords(fitsfile* file, const timing_task& task, const timing_series& series,
                   double zero, int* status) {
    constexpr int decimals = 16;
    const char* const texts[][3] = {{"CREATOR", task.name, "Tumvel task name"},
                                    {"HDUCLASS", "OGIP", nullptr},
                                    {"HDUCLAS1", "LIGHT CURVE", nullptr},
                                    {"HDUCLAS2", "TOTAL", nullptr},
                                    {"HDUCLAS3", "RATE", nullptr},
                                    {"CONTENT", "TUMVEL OUTPUT", nullptr},
                                    {"ORIGIN", "KOLVERN/VZOD", nullptr},
                                    {"TIMVERSN", "OGIP/93-003", nullptr}};
    for (const auto& [key, value, comment] : texts)
        fits_write_key_str(file, key, value, comment, status);
    fits_write_key_dbl(file, "TSTART", series.start, decimals, "Start time for this extension",
                       status);
    fits_write_key_dbl(file, "TSTOP", series.stop, decimals, "Stop time for this extension",
                       status);
    fits_write_key_str(file, "TIMEUNIT", "d", "Units for header timing keywords", status);
    fits_write_key_dbl(file, "TIMEZERO", zero, decimals, "Zero-point offset for TIME column",
                       status);
    const std::span widths(series.width, series.count);
    // TIMEDEL is written only if all widths are exactly equal. The test for an empty series is
    // needed because all_of is true there too, and widths[0] would then be read.
    if (!widths.empty() && std::ranges::all_of(widths, [&](double w) { return w == widths[0]; }))
        fits_write_key_dbl(file, "TIMEDEL", widths[0] / day::seconds, decimals, "Width of each bin",
                           status);
}

void write(const timing_task& task, const timing_params& params, const timing_series& series) {
    zwutils::OutputFile file(params.outfile);
    int status = 0;
    // Widths are in seconds but the start is in days. The zero point is thus half a bin after the
    // start, or the start itself for an empty series.
    const double firstHalf = series.count > 0 ? series.width[0] / 2 / day::seconds : 0;
    const double zero = series.start + firstHalf;
    writeTable(file, series, zero, params, &status);
    writeKeywords(file, task, series, zero, &status);
    file.finish(status);
}

}  // namespace

int qywroutf(const timing_task* task, const timing_params* params, timing_frame* frame,
             int* status) {
    // A missing or empty file name is no error; it means that no file is written.
    if (*status || !params->outfile || !*params->outfile) return *status;
    zovtaq_chat(2, "Writing output file: %s\n", params->outfile);
    try {
        write(*task, *params, *frame->intervals[0]->series[0]);
    } catch (const zwutils::WriteFailure& failure) {
        raise(status, failure.status, "output/qywroutf", "%s", failure.what());
    } catch (const std::exception& error) {
        raise(status, FILE_NOT_CREATED, "output/qywroutf", "Couldn't open output file %s: %s",
              params->outfile, error.what());
    }
    return *status;
}
