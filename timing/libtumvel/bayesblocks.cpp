#include <cmath>
#include <vector>

#include "arithmetic/day.h"
#include "binning.h"
#include "raise.h"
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

struct Block {
    int first, last;  // cells
};

/// The best partition of the cells, from its last block to its first.
std::vector<Block> partition(const Sums& sums, double prior) {
    const int count = static_cast<int>(sums.counts.size()) - 1;
    const std::vector<double> logarithms = tabulate(sums);
    const auto fitness = [&](double length, double counts) {
        if (logarithms.empty()) return qybbcost_bininfpri(length, counts);
        return logarithms[static_cast<std::size_t>(counts)] - (counts + 1) * std::log(length);
    };
    std::vector<double> best(count + 1, 0);
    std::vector<int> last(count);  // for each cell, where the block begins that ends with it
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
    std::vector<Block> blocks;
    for (int i = count - 1; i >= 0; i = last[i] - 1) blocks.push_back({last[i], i});
    return blocks;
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
    constexpr const char* here = "interval/qybayesblock";
    const std::vector<Block> blocks = partition(sumUp(*table), params->logncp);
    qybininit(state, params, status);
    const double bins = static_cast<double>(blocks.size()) * params->binblock;
    if (bins > mostBins) return refuseBins(bins, status);
    // Each comes before those that are there, so that the breaks stand in the order of time.
    for (const auto& [first, last] : blocks) {
        const double start = table->time[first] - table->width[first] / 2 / day::seconds;
        const double stop = table->time[last] + table->width[last] / 2 / day::seconds;
        const double width = (stop - start) * day::seconds / params->binblock;
        if (width < state->accuracy * day::seconds)
            return raise(status, invalidValue, here, "A block of %g s is too short for %d bins",
                         width * params->binblock, params->binblock);
        if (first == 0) {
            state->mode = timing_linear;
            state->dtnb = width;
            break;
        }
        timing_break* const point = qynewtimebreak(start, params);
        if (!point)
            return raise(status, MEMORY_ALLOCATION, here,
                         "Failed to allocate space for Bayesian blocks");
        point->binmode = timing_linear;
        point->dtnb = width;
        point->next = state->breaks;
        state->breaks = point;
    }
    return qyfreeser(table, status);
}
