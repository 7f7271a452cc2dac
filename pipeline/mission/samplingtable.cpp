/*
 * Builds running sums of weights and draws places by inverting them. makeTable adds up the weights
 * and, for a large enough quickSize, has quickIndex note the bins where equal steps of the sum
 * fall. draw turns u into a part of the total, findBin narrows its search with that index, and
 * draw interpolates linearly inside the bin.
 */
#include "samplingtable.h"

#include <algorithm>

namespace {

constexpr int maxBins = 65535;

std::vector<std::uint16_t> quickIndex(const sampling_table& table, int size) {
    // Entries that no earlier bin claims keep the last bin. Weights 1 and 3 with size 5 give 0, 0,
    // 1, 1, 1.
    std::vector<std::uint16_t> quick(size, static_cast<std::uint16_t>(table.bins() - 1));
    int filled = 0;
    for (int bin = 0; bin + 1 < table.bins(); ++bin) {
        const int reached = static_cast<int>(table.cumulative[bin] * (size - 1) / table.total());
        for (; filled <= reached; ++filled) quick[filled] = static_cast<std::uint16_t>(bin);
    }
    return quick;
}

}  // namespace

template <typename Real>
std::unique_ptr<sampling_table> pranzel::makeTable(int n, const Real* edges, const Real* weights,
                                                   int quickSize) {
    if (n < 1 || n > maxBins) return nullptr;
    auto table = std::make_unique<sampling_table>();
    if (edges != nullptr) table->edges.assign(edges, edges + n + 1);
    double sum = 0;
    for (int i = 0; i < n; ++i) {
        // A weight of 0, below 0 or NaN adds nothing, so its bin repeats the previous sum and
        // upper_bound passes over it.
        if (weights[i] > 0) sum += weights[i] * (table->edge(i + 1) - table->edge(i));
        table->cumulative.push_back(sum);
    }
    if (!(sum > 0)) return nullptr;
    if (quickSize > 2) table->quick = quickIndex(*table, quickSize);
    return table;
}

// The template's body is in this file, so another Real needs its own line here.
template std::unique_ptr<sampling_table> pranzel::makeTable(int, const float*, const float*, int);
template std::unique_ptr<sampling_table> pranzel::makeTable(int, const double*, const double*, int);

int sampling_table::findBin(double part, double u) const {
    auto low = cumulative.begin(), high = cumulative.end();
    if (!quick.empty()) {
        const auto step = static_cast<std::size_t>(u * static_cast<double>(quick.size() - 1));
        // A bin more on both sides: where a step ends exactly at a bin, rounding may have moved it.
        low += std::max(quick[step] - 1, 0);
        high = std::min(cumulative.begin() + quick[step + 1] + 2, high);
    }
    return static_cast<int>(std::upper_bound(low, high, part) - cumulative.begin());
}

double sampling_table::draw(double u) {
    // findBin reads the entry after u's step, so u must be below 1 there.
    if (u >= 1) {
        lastBin = bins() - 1;
        return edge(bins());
    }
    const double part = std::max(u, 0.0) * total();
    lastBin = findBin(part, std::max(u, 0.0));
    const double before = lastBin == 0 ? 0 : cumulative[lastBin - 1];
    // For weights 1 and 3, a u of 0.5 gives part 2, bin 1 and share 1/3.
    const double share = (part - before) / (cumulative[lastBin] - before);
    return edge(lastBin) + (edge(lastBin + 1) - edge(lastBin)) * share;
}
