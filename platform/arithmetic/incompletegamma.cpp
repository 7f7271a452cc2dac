#include "incompletegamma.h"

#include <cmath>
#include <numbers>

namespace {

/// x^a e^-x / Gamma(a), which both expansions multiply.
double factor(double a, double x) {
    // Far above, the three parts of the exponent are large and nearly cancel; Stirling's series for
    // the gamma function leaves a small one.
    constexpr double seriesStart = 30;
    if (a < seriesStart) return std::exp(a * std::log(x) - x - std::lgamma(a));
    const double excess = (x - a) / a, square = a * a;
    const double rest = (1. / 12 - (1. / 360 - 1. / 1260 / square) / square) / a;
    return std::sqrt(a / (2 * std::numbers::pi)) *
           std::exp(a * (std::log1p(excess) - excess) - rest);
}

/// Keeps a quotient of the fraction from passing through 0.
double awayFromZero(double value) {
    constexpr double tiny = 1e-30;
    return std::abs(value) < tiny ? tiny : value;
}

}  // namespace

incompletegamma::Result incompletegamma::upper(double a, double x, Effort effort) {
    if (x >= a + 1) return upperByFraction(a, x, effort);
    const Result lower = lowerBySeries(a, x, effort);
    return {1 - lower.value, lower.converged};
}

// The sum of x^n / (a (a + 1) ... (a + n)).
incompletegamma::Result incompletegamma::lowerBySeries(double a, double x, Effort effort) {
    if (x <= 0) return {0, true};
    double term = 1 / a, sum = term;
    bool converged = false;
    for (int n = 1; n <= effort.mostTerms && !converged; ++n) {
        term *= x / (a + n);
        sum += term;
        converged = std::abs(term) < std::abs(sum) * effort.accuracy;
    }
    return {sum * factor(a, x), converged};
}

// 1 / (x + 1 - a - 1 (1 - a) / (x + 3 - a - 2 (2 - a) / (x + 5 - a - ...))), from the front by the
// method of Lentz: the value is the product of the ratios of successive numerators and
// denominators.
incompletegamma::Result incompletegamma::upperByFraction(double a, double x, Effort effort) {
    double partial = x + 1 - a;
    double numerators = 1e30, denominators = 1 / awayFromZero(partial), value = denominators;
    bool converged = false;
    for (int n = 1; n <= effort.mostTerms && !converged; ++n) {
        const double coefficient = -n * (n - a);
        partial += 2;
        denominators = 1 / awayFromZero(coefficient * denominators + partial);
        numerators = awayFromZero(partial + coefficient / numerators);
        const double change = numerators * denominators;
        value *= change;
        converged = std::abs(change - 1) < effort.accuracy;
    }
    return {value * factor(a, x), converged};
}
