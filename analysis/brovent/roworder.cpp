/*
 * Sorts the places instead of the values, then drops each place whose value equals the one kept
 * before it.
 */
#include "roworder.h"

#include <algorithm>
#include <cmath>
#include <numeric>

std::vector<long long> brovent::risingOrder(const std::vector<double>& values, bool isUnique) {
    std::vector<long long> order(values.size());
    std::iota(order.begin(), order.end(), 0LL);
    // Numbers come before NaN and NaNs are equal among themselves, as a consistent order needs.
    std::ranges::stable_sort(order, [&](long long a, long long b) {
        return values[a] < values[b] || (std::isnan(values[b]) && !std::isnan(values[a]));
    });
    if (isUnique) {
        const auto isSame = [&](long long a, long long b) { return values[a] == values[b]; };
        const auto repeated = std::ranges::unique(order, isSame);
        order.erase(repeated.begin(), repeated.end());
    }
    return order;
}
