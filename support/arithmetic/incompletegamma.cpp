#include "incompletegamma.h"

#include <cmath>

namespace {

constexpr int mostTerms = 100;
constexpr double accuracy = 3e-7;

/// x^a e^-x / Gamma(a), which both expansions multiply.
double factor(double a, double x) { return std::exp(a * std::log(x) - x - std::lgamma(a)); }

/// Keeps a quotient of the fraction from passing through 0.
double awayFromZero(double value) {
    constexpr double tiny = 1e-30;
    return std::abs(value) < tiny ? tiny : value;
}

}  // namespace

incompletegamma::Result incompletegamma::upper(double a, double x) {
    if (x >= a + 1) return upperByFraction(a, x);
    const Result lower = lowerBySeries(a, x);
    return {1 - lower.value, lower.converged};
}

// The sum of x^n / (a (a + 1) ... (a + n)).
incompletegamma::Result incompletegamma::lowerBySeries(double a, double x) {
    if (x <= 0) return {0, true};
    double term = 1 / a, sum = term;
    bool converged = false;
    for (int n = 1; n <= mostTerms && !converged; ++n) {
        term *= x / (a + n);
        sum += term;
        converged = std::abs(term) < std::abs(sum) * accuracy;
    }
    return {sum * factor(a, x), converged};
}

// 1 / (x + 1 - a - 1 (1 - a) / (x + 3 - a - 2 (2 - a) / (x + 5 - a - ...))), from the front by the
// method of Lentz: the value is the product of the ratios of successive numerators and
// denominators.
incompletegamma::Result incompletegamma::upperByFraction(double a, double x) {
    double partial = x + 1 - a;
    double numerators = 1e30, denominators = 1 / awayFromZero(partial), value = denominators;
    bool converged = false;
    for (int n = 1; n <= mostTerms && !converged; ++n) {
        const double coefficient = -n * (n - a);
        partial += 2;
        denominators = 1 / awayFromZero(coefficient * denominators + partial);
        numerators = awayFromZero(partial + coefficient / numerators);
        const double change = numerators * denominators;
        value *= change;
        converged = std::abs(change - 1) < accuracy;
    }
    return {value * factor(a, x), converged};
}
