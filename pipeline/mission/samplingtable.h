#pragma once

#include <cstdint>
#include <memory>
#include <vector>

/// Places in a row of bins, found from their share of the sum of all weights.
struct sampling_table {
    std::vector<double> edges;       ///< empty when bin i reaches from i to i + 1
    std::vector<double> cumulative;  ///< up to and with each bin
    /// For equal steps of the sum, the first bin that reaches it; empty without an index.
    std::vector<std::uint16_t> quick;
    int lastBin = 0;  ///< of the last draw

    int bins() const { return static_cast<int>(cumulative.size()); }
    double total() const { return cumulative.back(); }
    double edge(int i) const { return edges.empty() ? i : edges[i]; }
    double draw(double u);

private:
    int findBin(double part, double u) const;
};

namespace pranzel {

/// Null when nothing can be drawn.
template <typename Real>
std::unique_ptr<sampling_table> makeTable(int n, const Real* edges, const Real* weights,
                                          int quickSize);

}  // namespace pranzel
