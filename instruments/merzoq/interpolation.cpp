#include <algorithm>

#include "merzoq.h"

namespace merzoq {
namespace {

/// How far x is from the lower neighbour to the upper one, 0 to 1.
double shareOfUpper(const std::vector<double>& grid, const Bracket& place, double x) {
    if (place.low == place.high) return 0;
    return (x - grid[place.low]) / (grid[place.high] - grid[place.low]);
}

}  // namespace

Bracket bisectionLocate(const std::vector<double>& grid, double x) {
    const std::size_t above = std::ranges::lower_bound(grid, x) - grid.begin();
    if (above == grid.size()) return {above - 1, above - 1};
    if (above == 0 || grid[above] == x) return {above, above};
    return {above - 1, above};
}

double bisectionInterp(const std::vector<double>& xs, const std::vector<double>& ys, double x) {
    const Bracket place = bisectionLocate(xs, x);
    const double low = ys[place.low];
    return low + shareOfUpper(xs, place, x) * (ys[place.high] - low);
}

std::vector<double> Curves::at(double x) const {
    const Bracket place = bisectionLocate(grid, x);
    const double share = shareOfUpper(grid, place, x);
    std::vector<double> result = values[place.low];
    for (std::size_t i = 0; i < result.size(); ++i)
        result[i] += share * (values[place.high][i] - result[i]);
    return result;
}

}  // namespace merzoq
