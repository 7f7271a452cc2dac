#include <cmath>
#include <vector>

#include "raise.h"
#include "timeunits.h"
#include "tumvel.h"

using namespace tumvel;

namespace {

/// What the cells up to each hold together.
struct Sums {
    std::vector<double> lengths{0}, counts{0};
};

Sums sumUp(const timing_series& cells) {
    constexpr double scale = 2.5073;  // s
    Sums sums;
    for (int64_t i = 0; i < cells.count; ++i) {
        // A cell's width may hold gaps; only without exposures there is nothing better.
        const double length = cells.exposure[i] > 0 ? cells.exposure[i] : cells.width[i];
        sums.lengths.push_back(sums.lengths.back() + length / scale);
        sums.counts.push_back(sums.counts.back() + cells.counts[i]);
    }
    return sums;
}

/// The logarithm of the gamma function at whole numbers from 1 on, which the search asks for n
/// squared times; empty where the counts aren't whole.
std::vector<double> tabulate(const Sums& sums) {
    constexpr double largest = 1e7;
    for (const double count : sums.counts)
        if (count != std::floor(count) || count > largest) return {};
    std::vector<double> table(static_cast<std::size_t>(sums.counts.back()) + 1);
    for (std::size_t i = 0; i < table.size(); ++i)
        table[i] = std::lgamma(static_cast<double>(i) + 1);
    return table;
}

/// For each cell, where the last block begins in the best partition of the cells up to it.
std::vector<int> partition(const Sums& sums, double prior) {
    const int count = static_cast<int>(sums.counts.size()) - 1;
    const std::vector<double> logarithms = tabulate(sums);
    const auto fitness = [&](double length, double counts) {
        if (logarithms.empty()) return qybbcost_bininfpri(length, counts);
        return logarithms[static_cast<std::size_t>(counts)] - (counts + 1) * std::log(length);
    };
    std::vector<double> best(count + 1, 0);
    std::vector<int> last(count);
    for (int i = 0; i < count; ++i) {
        best[i + 1] = -HUGE_VAL;
        for (int j = i; j >= 0; --j) {
            const double value = fitness(sums.lengths[i + 1] - sums.lengths[j],
                                         sums.counts[i + 1] - sums.counts[j]) -
                                 prior + best[j];
            if (value <= best[i + 1]) continue;
            best[i + 1] = value;
            last[i] = j;
        }
    }
    return last;
}

}  // namespace

double qybbcost_bininfpri(double length, double counts) {
    return std::lgamma(counts + 1) - (counts + 1) * std::log(length);
}

double qybbcost_maxlike(double length, double counts) {
    constexpr double aboveZero = 2.2e-16;
    return counts * std::log(counts + aboveZero) - std::log(length) - 1;
}

int qybayesblock(const timing_params* params, timing_series* table, timing_bin_state* state,
                 int* status) {
    if (*status) return *status;
    const std::vector<int> last = partition(sumUp(*table), params->logncp);
    qybininit(state, params, status);
    const auto binWidth = [&](int first, int final) {
        const double start = table->time[first] - table->width[first] / 2 / secondsPerDay;
        const double stop = table->time[final] + table->width[final] / 2 / secondsPerDay;
        return (stop - start) * secondsPerDay / params->binblock;
    };
    // From the last block to the first, so that the breaks come to stand in the order of time.
    for (int final = static_cast<int>(last.size()) - 1; final >= 0; final = last[final] - 1) {
        const int first = last[final];
        const double start = table->time[first] - table->width[first] / 2 / secondsPerDay;
        if (first == 0) {
            state->mode = timing_linear;
            state->dtnb = binWidth(first, final);
            break;
        }
        timing_break* const point = qynewtimebreak(start, params);
        if (!point)
            return raise(status, MEMORY_ALLOCATION, "interval/qybayesblock",
                         "Failed to allocate space for Bayesian blocks");
        point->binmode = timing_linear;
        point->dtnb = binWidth(first, final);
        point->next = state->breaks;
        state->breaks = point;
    }
    return qyfreeser(table, status);
}
