/*
 * Carries a tool from its setup through the binning of each interval to the release of its memory.
 * qysetupfrm gives all intervals the same list of tables, qygetintv fills these tables for the
 * interval at frame->current, and qyrelease frees the frame and the parameters. The structures
 * come from calloc and go back with free, so their zeroed fields tell what hasn't been filled yet.
 */
#include <algorithm>
#include <cstdlib>

#include "qmb.h"
#include "raise.h"
#include "tumvel.h"
#include "zwio.h"
#include "zwutils.h"

using namespace tumvel;

namespace {

// Asks for at least one element, because calloc may return null for none and the callers take null
// for a lack of memory.
template <typename T>
T* zeroed(std::size_t count) {
    return static_cast<T*>(std::calloc(std::max<std::size_t>(count, 1), sizeof(T)));
}

void releaseBreaks(timing_break* first) {
    while (first) {
        // Read before the free, as first can't be used afterwards.
        timing_break* const next = first->next;
        std::free(first);
        first = next;
    }
}

// Texts that were never set may be null, which free ignores; file itself must not be null.
void releaseFile(timing_file* file) {
    for (char* text : {file->name, file->object, file->extname, file->ra, file->dec, file->telescop,
                       file->instrume, file->detname, file->filter, file->gti_extname})
        std::free(text);
    std::free(file);
}

// Null is allowed, since qyrelease goes through all nser_alloc places, whether filled or not.
void releaseSeries(timing_input_series* series) {
    if (!series) return;
    for (int i = 0; i < series->nfiles; ++i) releaseFile(series->files[i]);
    std::free(series->files);
    std::free(series);
}

/// The light curves, which all intervals share.
timing_series** createTables(const timing_params& params) {
    auto** const tables = zeroed<timing_series*>(params.nser);
    for (int i = 0; tables && i < params.nser; ++i) {
        tables[i] = zeroed<timing_series>(1);
        if (!tables[i]) return nullptr;
        const timing_input_series& input = *params.series[i];
        tables[i]->span = input.span;
        tables[i]->start = input.start;
        tables[i]->stop = input.stop;
        tables[i]->min_newbin = input.bin_time;
    }
    return tables;
}

}  // namespace

int qyverboselogger(char* message) {
    zovtaq_chat(4, "%s\n", message);
    return 0;
}

int qyinit(const timing_task* task, int* status) {
    if (*status) return *status;
    set_toolname(task->name);
    set_toolversion(task->version);
    QMBSetLoggerFunction(&qyverboselogger);
    return *status;
}

int qysetupfrm(const timing_task*, const timing_params* params, timing_frame* frame, int* status) {
    if (*status) return *status;
    frame->current = 0;
    frame->count = frame->count_alloc = 0;
    frame->intervals = zeroed<timing_interval*>(params->nintv);
    timing_series** const tables = createTables(*params);
    if (!frame->intervals || !tables)
        return raise(status, MEMORY_ALLOCATION, "interval/qysetupfrm",
                     "Failed to allocate space for intervals");
    for (int i = 0; i < params->nintv; ++i) {
        timing_interval* const interval = zeroed<timing_interval>(1);
        if (!interval)
            return raise(status, MEMORY_ALLOCATION, "interval/qysetupfrm",
                         "Failed to allocate space for interval %d", i + 1);
        *interval = {i + 1, params->nser, params->nser, tables, 0};
        frame->intervals[i] = interval;
        // Counted as soon as it is stored, so after a later failure qyrelease frees just the
        // intervals that exist.
        frame->count = frame->count_alloc = i + 1;
    }
    return *status;
}

// frame->current must be the index of an existing interval. Because the tables are shared, a
// series is binned once, and later intervals only take its number of bins.
int qygetintv(const timing_task*, const timing_params* params, timing_frame* frame, int* status) {
    timing_interval& interval = *frame->intervals[frame->current];
    for (int i = 0; i < interval.nser && *status == 0; ++i) {
        zovtaq_chat(4, "(Processing Interval: %d Series: %d)\n", interval.number, i + 1);
        timing_series* const table = interval.series[i];
        if (table->capacity == 0) {  // not yet binned for an earlier interval
            timing_bin_state state;
            qybininit(&state, params, status);
            qybinseries(&state, params->series[i], table, status);
            // Bayesian blocks need two passes: the first fills the table that qybayesblock works
            // on, the second bins the series again with the state it leaves.
            if (params->binmode == timing_bayes) {
                qybayesblock(params, table, &state, status);
                // The head of the list is kept before the second pass, so that the list can be
                // freed whole even if state.breaks is moved on meanwhile.
                timing_break* const blocks = state.breaks;
                qybinseries(&state, params->series[i], table, status);
                releaseBreaks(blocks);
            }
        }
        interval.max_bins = std::max(interval.max_bins, static_cast<int>(table->count));
    }
    return *status;
}

// The tables are freed through the first interval alone, since the others point to the same ones
// and would free them twice. This must come before the intervals are freed. Both structures are
// cleared at the end, so a second call finds nothing left to free.
void qyrelease(timing_params* params, timing_frame* frame) {
    if (frame->count > 0) {
        const timing_interval& first = *frame->intervals[0];
        for (int i = 0; i < first.nser; ++i) {
            // A new status for each series, so one failure doesn't keep qyfreeser from the rest.
            int status = 0;
            qyfreeser(first.series[i], &status);
            std::free(first.series[i]);
        }
        std::free(first.series);
    }
    for (int i = 0; i < frame->count; ++i) std::free(frame->intervals[i]);
    std::free(frame->intervals);
    *frame = {};
    for (int i = 0; i < params->nser_alloc; ++i) releaseSeries(params->series[i]);
    std::free(params->series);
    releaseBreaks(params->breaks);
    std::free(params->outfileroot);
    std::free(params->outfile);
    *params = {};
}
