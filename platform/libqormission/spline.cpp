/*
 * Evaluates the piecewise cubics that load() has filled in, or hands out their coefficients. Both
 * ways find the key's function first, then the interval that holds x; when they return 1, they
 * have written nothing to their outputs.
 */
#include "spline.h"

#include <algorithm>
#include <cmath>

namespace {
using qormission::spline::SplineSet, qormission::spline::SplineSetMap;

/// Null where the function isn't defined.
const SplineSet* functionAt(const SplineSetMap& functions, int key, double x) {
    const auto found = functions.find(key);
    if (found == functions.end()) return nullptr;
    const std::vector<double>& knots = found->second.knots;
    // Both outer ends belong to the function; a NaN x fails the test.
    return x >= knots.front() && x <= knots.back() ? &found->second : nullptr;
}

/// The index of the interval that holds x; where two meet there, that of the lower one.
std::size_t intervalOf(const SplineSet& function, double x) {
    const auto& knots = function.knots;
    // Searching from the second knot on puts the lowest x into interval 0: with knots 0, 1, 2,
    // both x = 0 and x = 1 give 0, and x = 2 gives 1.
    return std::lower_bound(knots.begin() + 1, knots.end(), x) - knots.begin() - 1;
}

// One NaN among the four makes the whole sum NaN.
bool isComplete(const std::array<double, 4>& coefficients) {
    return !std::isnan(coefficients[0] + coefficients[1] + coefficients[2] + coefficients[3]);
}
}  // namespace

int qormission::spline::get_coeff(const SplineSetMap& functions, int key, double x,
                                  bool& atBoundary, double a[4], double b[4]) {
    const SplineSet* function = functionAt(functions, key, x);
    if (!function) return 1;
    const std::size_t interval = intervalOf(*function, x), next = interval + 1;
    if (!isComplete(function->coefficients[interval])) return 1;
    std::ranges::copy(function->coefficients[interval], a);
    // The last knot has no interval above it, and an upper interval that lacks a coefficient
    // counts as none. b is left alone then.
    atBoundary = next < function->coefficients.size() && x == function->knots[next] &&
                 isComplete(function->coefficients[next]);
    if (atBoundary) std::ranges::copy(function->coefficients[next], b);
    return 0;
}

int qormission::spline::evaluate(const SplineSetMap& functions, int key, double x, double& y) {
    const SplineSet* function = functionAt(functions, key, x);
    if (!function) return 1;
    const auto& [constant, linear, quadratic, cubic] =
        function->coefficients[intervalOf(*function, x)];
    // The polynomial is in x itself, not in the distance from the knot: coefficients 1, 2, 0, 3 at
    // x = 2 give 1 + 2 * (2 + 2 * (0 + 2 * 3)) = 29.
    const double value = constant + x * (linear + x * (quadratic + x * cubic));
    if (std::isnan(value)) return 1;
    y = value;
    return 0;
}
