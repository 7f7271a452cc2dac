/*
 * Gathers points, be they events or rates, into the bins of a growing table. After qybininit,
 * qybinpnt takes a stretch of time, applies the breaks it has reached, opens a bin if none is
 * open, adds the point's share and ends the bin at its edge or once it has its counts. A stretch
 * that crosses an edge is taken in pieces. State and table go together, nbins in the one being
 * count in the other, so both must start empty. Times are in days, widths and exposures in
 * seconds.
 */
#include "binning.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>

#include "arithmetic/day.h"
#include "raise.h"

using namespace tumvel;

namespace {

bool hasFixedLength(const timing_bin_state& state) {
    return state.mode == timing_linear || state.mode == timing_log;
}

/// Where the open bin ends by its length. Equal bins are counted from the start of their row, since
/// rounding would add up from bin to bin.
double edgeOf(const timing_bin_state& state) {
    if (state.mode == timing_linear)
        return state.row_start + (state.row_bins + 1) * state.dtnb / day::seconds;
    // Each bin since the last break is logbase times as long as the one before: 1 s and base 2
    // give 1, 2 and 4 s.
    const double growth = std::pow(state.logbase, state.nbins - state.first_bin);
    return state.bin_start + state.dtnb * growth / day::seconds;
}

// Starts a bin at time. If the row's next bin is due there, the row goes on and keeps its start;
// after a gap a new row begins, and edgeOf counts from there.
void open(timing_bin_state& state, double time) {
    const double next = state.row_start + state.row_bins * state.dtnb / day::seconds;
    if (state.row_bins == 0 || std::abs(time - next) > state.accuracy) {
        state.row_start = time;
        state.row_bins = 0;
    }
    state.is_open = 1;
    state.bin_start = state.bin_end = time;
}

void reset(timing_bin_state& state) {
    state.npoints = state.is_open = 0;
    state.sum = state.sum_var = state.span = state.exposure = state.bin_start = state.bin_end = 0;
}

/// Settings hold from the times of their breaks on.
void passBreaks(timing_bin_state& state, double time, timing_series& table, int* status) {
    while (state.breaks && state.breaks->time <= time + state.accuracy) {
        const timing_break& point = *state.breaks;
        // The old bin must be written first, since its edge and width depend on the mode and
        // length replaced below.
        cutBin(state, point.time, table, status);
        state.mode = point.binmode;
        state.dtnb = point.dtnb;
        state.logbase = point.logbase;
        state.cntbin = static_cast<int>(std::min(point.cntbin, 2e9));
        state.gapintv = point.gapintv;
        state.first_bin = state.nbins;
        state.row_bins = 0;
        state.breaks = point.next;
    }
}

/// What a piece of a point adds to a bin.
struct Share {
    double counts = 0, variance = 0, exposure = 0;
};

// Gives the part of a point between start and stop. An event counts whole in one piece, with the
// exposure of the interval; a rate is spread evenly over its dt and brings its own exposure.
Share shareOf(const timing_point& point, const timing_gti& gti, double start, double stop,
              bool isLast, double accuracy) {
    Share share;
    if (gti.valid) {
        const double overlap =
            std::min(stop, gti.start + gti.duration) - std::max(start, gti.start);
        share.exposure = gti.weight * std::max(overlap, 0.0) * day::seconds;
    }
    if (!point.valid) return share;
    if (point.is_event) {
        // On the boundary of two pieces it belongs to the later one, whichever way its time and the
        // boundary were rounded.
        if (point.time >= start - accuracy && (point.time < stop - accuracy || isLast))
            share.counts = share.variance = point.rate;
        return share;
    }
    const double half = point.dt / 2 / day::seconds;
    const double overlap = std::min(stop, point.time + half) - std::max(start, point.time - half);
    // A bin in a gap has no rate, though rounding may let the row before reach into it. And what
    // rounding alone leaves out of a row belongs to it, or bins of counts would take a row more.
    const double rounding = std::min(accuracy, half / 50);
    if (overlap <= rounding || point.dt <= 0) return share;
    const bool isWhole = 2 * half - overlap < rounding;
    // A point of 10 s with 8 s of exposure, rate 5 and error 0.5 gives a piece of 4 s an exposure
    // of 3.2 s, 16 counts and a variance of 2.56.
    share.exposure = (isWhole ? 1 : overlap * day::seconds / point.dt) * point.exposure;
    share.counts = point.rate * share.exposure;
    share.variance = point.error * point.error * share.exposure * share.exposure;
    return share;
}

// The span also takes in the gap before the piece: after an end at 100 s, a piece from 130 to 140
// s adds 40. Bins of counts have it as their width.
void add(timing_bin_state& state, const Share& share, double start, double stop) {
    ++state.npoints;
    state.sum += share.counts;
    state.sum_var += share.variance;
    state.exposure += share.exposure;
    state.span += (std::max(start - state.bin_end, 0.0) + stop - start) * day::seconds;
    state.bin_end = stop;
}

/// Whether a bin of counts has them all with these. Rates are stored with seven digits, but none of
/// many events may be missing.
bool isFull(const timing_bin_state& state, double counts) {
    // Up to 500000 counts the tolerance is a millionth of cntbin, so that 1000 is reached at
    // 999.999; above, it stays half an event.
    return state.sum + counts >= state.cntbin - std::min(1e-6 * state.cntbin, 0.5);
}

/// A long gap ends a bin of counts.
void endBeforeGap(timing_bin_state& state, double start, double counts, timing_series& table,
                  int* status) {
    if (!state.is_open || state.gapintv == TIMING_UNDEFINED) return;
    if ((start - state.bin_end - state.accuracy) * day::seconds <= state.gapintv) return;
    // The counts are those of the point after the gap, not yet added. If they would have filled
    // the bin, it stands alone; otherwise it joins the bin before.
    if (isFull(state, counts))
        qyaddnewbin(&state, &table, status);
    else
        qymergebin(&state, &table, status);
}

// realloc moves bytes, so T must be a plain number type. On failure the old block stays valid and
// values unchanged.
template <typename T>
bool enlarge(T*& values, int64_t count, int64_t capacity) {
    T* const larger = static_cast<T*>(std::realloc(values, capacity * sizeof(T)));
    if (!larger) return false;
    values = larger;
    std::fill(values + count, values + capacity, T{});
    return true;
}

}  // namespace

double tumvel::accuracyOf(const timing_params& params) {
    double accuracy = 1e-11;  // of truncated Julian days
    for (int i = 0; i < params.nser; ++i)
        for (int j = 0; j < params.series[i]->nfiles; ++j) {
            const timing_file& file = *params.series[i]->files[j];
            // A wild time beside the good ones tells nothing.
            const double stop = file.gti_ext ? std::min(file.stop, file.gti_stop) : file.stop;
            // The spacing of doubles at this size limits the time: 2.45e6 days times 2.2e-16 is
            // 5.4e-10 days, which is above the floor.
            const double stored = std::abs(stop - file.day_offset - file.timezero);
            accuracy = std::max(accuracy, stored * std::numeric_limits<double>::epsilon());
        }
    return accuracy;
}

int tumvel::refuseBins(double wanted, int* status) {
    return raise(status, invalidValue, "interval/qybinseries",
                 "%.0f bins are asked for, of which at most %.0f can be written", wanted, mostBins);
}

// Estimates the count before any bin is written: 100 days in bins of 0.1 s need 86.4 million and
// are refused. The estimate ends at the next break, as the length may change there. In other modes
// dtnb may be 0, but the quotient then goes unused.
int tumvel::requireRoom(const timing_bin_state& state, double start, double stop, int* status) {
    const bool isEqual =
        state.mode == timing_linear || (state.mode == timing_log && state.logbase == 1);
    const double end = state.breaks ? std::min(stop, state.breaks->time) : stop;
    const double wanted = state.nbins + (end - start) * day::seconds / state.dtnb;
    return isEqual && wanted > mostBins ? refuseBins(wanted, status) : *status;
}

// The state borrows the list of breaks from params, and passBreaks moves along it without freeing.
int qybininit(timing_bin_state* state, const timing_params* params, int* status) {
    *state = {};
    state->mode = params->binmode;
    state->dtnb = params->dtnb;
    state->logbase = params->logbase;
    state->cntbin = static_cast<int>(std::min(params->cntbin, 2e9));
    state->gapintv = params->gapintv;
    state->breaks = params->breaks;
    state->accuracy = accuracyOf(*params);
    if (params->binmode == timing_bayes) {  // cells first
        state->mode = timing_counts;
        // qybayesblock later joins these cells into blocks, so for now neither gaps nor breaks end
        // them.
        state->cntbin = params->evtcell;
        state->gapintv = TIMING_UNDEFINED;
        state->breaks = nullptr;
    }
    return *status;
}

// Takes one piece of the stretch from t0 to t1 and sets both to where it ended. If hold is set,
// the caller must pass the same point again for the rest: 0 to 10 s in bins of 4 s goes as 0 to 4,
// 4 to 8 and 8 to 10, with hold 0 for the last.
int qybinpnt(timing_bin_state* state, const timing_point* point, const timing_gti* gti, double* t0,
             double* t1, int* hold, timing_series* table, int* status) {
    *hold = 0;
    if (*status) return *status;
    const double start = *t0;
    passBreaks(*state, start, *table, status);
    double stop = *t1;
    if (state->breaks && state->breaks->time < stop - state->accuracy) stop = state->breaks->time;
    if (requireRoom(*state, start, stop, status)) return *status;
    bool ends = false;
    if (hasFixedLength(*state)) {
        if (state->is_open && edgeOf(*state) <= start + state->accuracy)
            finishBin(*state, *table, status);  // in a gap
        if (!state->is_open) open(*state, start);
        // Worked out again, since the bin may be a new one. A stop within the accuracy of the edge
        // ends the bin but isn't moved, so no sliver is held back.
        const double edge = edgeOf(*state);
        ends = edge <= stop + state->accuracy;
        if (edge < stop - state->accuracy) stop = edge;
    }
    *hold = stop < *t1;
    const Share share = shareOf(*point, *gti, start, stop, !*hold, state->accuracy);
    if (state->mode == timing_counts) {
        endBeforeGap(*state, start, share.counts, *table, status);
        if (!state->is_open) open(*state, start);
        // This follows endBeforeGap, which may have emptied the bin. Points aren't split by
        // counts: with cntbin 10, points of 4 counts give a bin of 12.
        ends = isFull(*state, share.counts);
    }
    add(*state, share, start, stop);
    if (ends) finishBin(*state, *table, status);
    *t0 = *t1 = stop;
    return *status;
}

int tumvel::cutBin(timing_bin_state& state, double time, timing_series& table, int* status) {
    if (state.is_open && hasFixedLength(state)) state.bin_end = std::min(edgeOf(state), time);
    return qyaddnewbin(&state, &table, status);
}

int tumvel::finishBin(timing_bin_state& state, timing_series& table, int* status) {
    if (state.is_open && hasFixedLength(state)) state.bin_end = edgeOf(state);
    return qyaddnewbin(&state, &table, status);
}

// Writes the open bin as the next row and clears it. A bin without points writes nothing, so
// callers needn't check.
int qyaddnewbin(timing_bin_state* state, timing_series* table, int* status) {
    if (*status || state->npoints == 0) return *status;
    const int bin = state->nbins;
    if (bin >= mostBins) return refuseBins(bin + 1., status);
    // A quarter more room each time, since moving a long table takes long.
    if (qyallocser(bin < table->capacity ? bin : bin + bin / 4, table, status))
        return raise(status, MEMORY_ALLOCATION, "interval/qyallocser",
                     "Failed to allocate space for series data");
    table->counts[bin] = static_cast<float>(state->sum);
    table->error[bin] = static_cast<float>(std::sqrt(state->sum_var));
    table->exposure[bin] = static_cast<float>(state->exposure);
    table->width[bin] = state->mode == timing_linear ? state->dtnb
                        : state->mode == timing_log
                            ? (state->bin_end - state->bin_start) * day::seconds
                            : state->span;
    table->time[bin] = (state->bin_start + state->bin_end) / 2;
    table->count = ++state->nbins;
    ++state->row_bins;
    reset(*state);
    return *status;
}

// Adds the open bin to the last row if that ends where this one starts, within 1e-7 days or about
// 9 ms. Otherwise, or with fewer than two rows, it becomes a row of its own.
int qymergebin(timing_bin_state* state, timing_series* table, int* status) {
    if (*status || state->npoints == 0) return *status;
    constexpr double nearness = 1e-7;
    const int last = state->nbins - 1;
    if (last < 1) return qyaddnewbin(state, table, status);
    const double half = table->width[last] / 2 / day::seconds;
    // Taken before width and time change, since the new centre lies between the old start and the
    // new end.
    const double start = table->time[last] - half;
    if (std::abs(table->time[last] + half - state->bin_start) > nearness)
        return qyaddnewbin(state, table, status);
    const float error = table->error[last];
    table->counts[last] += static_cast<float>(state->sum);
    table->error[last] = static_cast<float>(std::sqrt(error * error + state->sum_var));
    table->width[last] += state->span;
    table->exposure[last] += static_cast<float>(state->exposure);
    table->time[last] = (start + state->bin_end) / 2;
    reset(*state);
    return *status;
}

// Makes room for row index in steps of 100: 99 needs 100 rows, 100 needs 200. As qyaddnewbin asks
// for a quarter more, a full table of 1000 grows to 1300.
int qyallocser(int64_t index, timing_series* table, int* status) {
    constexpr int64_t step = 100;
    if (*status || index < table->capacity) return *status;
    const int64_t capacity = index / step * step + step, count = table->count;
    // If one column fails, those already enlarged stay valid and capacity keeps the smaller
    // number.
    if (!enlarge(table->counts, count, capacity) || !enlarge(table->error, count, capacity) ||
        !enlarge(table->exposure, count, capacity) || !enlarge(table->width, count, capacity) ||
        !enlarge(table->time, count, capacity))
        return *status = MEMORY_ALLOCATION;
    table->capacity = capacity;
    return *status;
}

// The null pointers and zero capacity let the table be filled again, as realloc of null allocates.
int qyfreeser(timing_series* table, int* status) {
    for (float** column : {&table->counts, &table->error, &table->exposure}) {
        std::free(*column);
        *column = nullptr;
    }
    for (double** column : {&table->width, &table->time}) {
        std::free(*column);
        *column = nullptr;
    }
    table->capacity = table->count = 0;
    return *status;
}

// Adds up the exposure of finished bins at the weight of gti as far as the start of next_gti, then
// makes that one current. index and t carry on between calls, so a bin across the boundary gets a
// part from each: 4 s at weight 1 and 6 s at 0.5 make 7 s.
int qyupdtexpo(const timing_gti* next_gti, timing_gti* gti, int64_t* index, double* t,
               timing_series* table, int* status) {
    for (; *status == 0 && *index < table->count; ++*index) {
        const double width = table->width[*index] / day::seconds;
        const double start = table->time[*index] - width / 2, stop = start + width;
        // The first visit to a bin clears it; a later one finds t inside and adds.
        if (*t <= start) table->exposure[*index] = 0;
        const double from = std::max(*t, start);
        const bool isReached = next_gti->valid && stop >= next_gti->start;
        const double to = isReached ? std::max(from, next_gti->start) : stop;
        table->exposure[*index] += static_cast<float>((to - from) * day::seconds * gti->weight);
        if (!isReached) continue;
        *t = std::max(*t, next_gti->start);
        gti->start = next_gti->start;
        gti->weight = next_gti->weight;
        break;
    }
    return *status;
}
