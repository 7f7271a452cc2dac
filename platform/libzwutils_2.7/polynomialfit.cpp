#include <algorithm>
#include <cmath>
#include <set>
#include <utility>
#include <vector>

#include "zwutils.h"

namespace {
// Powers of energies in eV to the tenth differ by more than a double's digits.
using Real = long double;
using Polynomial = std::vector<Real>;  // coefficients, lowest power first

Real evaluate(const Polynomial& polynomial, Real t) {
    Real value = 0;
    for (auto term = polynomial.rbegin(); term != polynomial.rend(); ++term)
        value = value * t + *term;
    return value;
}

/// (offset + factor t) p(t)
Polynomial timesLinear(const Polynomial& polynomial, Real offset, Real factor) {
    Polynomial product(polynomial.size() + 1);
    for (std::size_t i = 0; i < polynomial.size(); ++i) {
        product[i] += offset * polynomial[i];
        product[i + 1] += factor * polynomial[i];
    }
    return product;
}

void add(Polynomial& sum, Real factor, const Polynomial& polynomial) {
    for (std::size_t i = 0; i < polynomial.size(); ++i) sum[i] += factor * polynomial[i];
}

/// Forsythe's method: polynomials that are orthogonal on the points come from a three-term
/// recurrence, and the fit is the sum of y's projections on them. t must lie within -1 and 1, with
/// more different values than the degree.
Polynomial fitOrthogonal(const std::vector<Real>& t, std::vector<Real> y, int degree) {
    Polynomial fit(degree + 1), previous, current{1};
    Real previousNorm = 0;
    for (int k = 0;; ++k) {
        Real norm = 0, projection = 0, centre = 0;
        for (std::size_t i = 0; i < t.size(); ++i) {
            const Real value = evaluate(current, t[i]);
            norm += value * value;
            projection += value * y[i];
            centre += value * value * t[i];
        }
        add(fit, projection / norm, current);
        if (k == degree) return fit;
        // Projecting what the lower degrees leave keeps rounding errors from adding up.
        for (std::size_t i = 0; i < t.size(); ++i)
            y[i] -= projection / norm * evaluate(current, t[i]);
        Polynomial next = timesLinear(current, -centre / norm, 1);
        if (k > 0) add(next, -norm / previousNorm, previous);
        previous = std::exchange(current, next);
        previousNorm = norm;
    }
}

/// p((x - middle) / halfWidth) as a polynomial in x.
Polynomial inOriginalScale(const Polynomial& polynomial, Real middle, Real halfWidth) {
    Polynomial result{0};
    for (auto term = polynomial.rbegin(); term != polynomial.rend(); ++term) {
        result = timesLinear(result, -middle / halfWidth, 1 / halfWidth);
        result[0] += *term;
    }
    return result;
}
}  // namespace

int ZWpoly_fit(const double* x, const double* y, double* coefficients, int count, int degree) {
    std::fill_n(coefficients, degree + 1, std::nan(""));
    if (count < 1 || degree < 0) return 1;
    const auto isFinite = [](double value) { return std::isfinite(value); };
    if (!std::all_of(x, x + count, isFinite) || !std::all_of(y, y + count, isFinite)) return 1;

    const auto [lowest, highest] = std::minmax_element(x, x + count);
    const Real middle = (static_cast<Real>(*lowest) + *highest) / 2;
    const Real halfWidth = *highest > *lowest ? (static_cast<Real>(*highest) - *lowest) / 2 : 1;
    std::vector<Real> t(x, x + count);
    for (Real& value : t) value = (value - middle) / halfWidth;

    const int differentValues = static_cast<int>(std::set<double>(x, x + count).size());
    const Polynomial fit = inOriginalScale(
        fitOrthogonal(t, {y, y + count}, std::min(degree, differentValues - 1)), middle, halfWidth);
    for (int i = 0; i <= degree; ++i)
        coefficients[i] = i < differentValues ? static_cast<double>(fit[i]) : 0;
    return 0;
}
