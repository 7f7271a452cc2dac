/*
 * Fits polynomials to weighted points by least squares and evaluates them. dpolft_ checks its
 * input, then PolynomialFit adds one orthogonal polynomial at a time, which leaves earlier
 * coefficients as they are, until the rule picked by the sign of e stops it. Recurrence,
 * coefficients and chosen degree go into the caller's array a through Store. dp1vlu_ reads them
 * from there, so it needs an array that dpolft_ has filled, and dpolft_ itself uses it to evaluate
 * a lower degree again.
 */
#include "polynomialfit.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "numericalerror.h"

using trenzal::numericalError;

namespace {

/// The parts of the caller's array: recurrence (alpha, beta) and coefficients of polynomials that
/// are orthogonal over the points, P[j] = (x - alpha[j]) P[j - 1] - beta[j] P[j - 2].
struct Store {
    // a_[0] holds most itself. For most = 2, alpha takes the elements 1 and 2, beta 3 and 4, the
    // coefficients 5 to 7, the degree 8, and work starts at 9. A copy of a Store writes to the
    // same array.
    explicit Store(double* a, int most) : a_(a), most_(most) {}

    double& alpha(int j) { return a_[j]; }
    double& beta(int j) { return a_[most_ + j]; }
    double& coefficient(int j) { return a_[2 * most_ + 1 + j]; }
    double& degree() { return a_[3 * most_ + 2]; }
    double* work() { return a_ + 3 * most_ + 3; }

private:
    double* a_;
    int most_;
};

/// Critical values of the test, by how sure it must be: a formula in the degrees of freedom.
constexpr double criticalFormulas[][4] = {{-13.08685, -2.4648165, -3.3846535, -1.2973162},
                                          {-3.3381146, -1.7812271, -3.2578406, -1.6589279},
                                          {-1.6282703, -1.3152745, -3.2640179, -1.9829776}};

// Returns a row of criticalFormulas. An e of -0.05 takes row 1 and -0.2 row 2; from -0.55 down,
// the degrees of freedom decide instead.
int formulaFor(double e, int freedom) {
    if (e > -0.55) return e < -0.07 ? 2 : e < -0.03 ? 1 : 0;
    return freedom >= 10 ? 0 : freedom >= 5 ? 1 : 2;
}

class PolynomialFit {
public:
    PolynomialFit(int count, const double* x, const double* y, const double* w, double* fitted,
                  const Store& store)
        : count_(count),
          x_(x),
          y_(y),
          w_(w),
          fitted_(fitted),
          store_(store),
          previous_(count),
          current_(store_.work() + count, store_.work() + 2 * std::ptrdiff_t{count}) {}

    /// Degree 0, of a basis or of ones.
    void start(bool hasBasis) {
        // With a basis, current_ keeps what the constructor copied from the second group of count
        // elements in work.
        if (!hasBasis) std::ranges::fill(current_, 1.0);
        std::fill_n(fitted_, count_, 0.0);
        addCurrent();
    }

    void raiseDegree() {
        // Saved first, because addCurrent replaces sumOfSquares_ by that of the new polynomial,
        // while the next beta needs both.
        const double before = sumOfSquares_;
        ++degree_;
        double mean = 0;
        for (int i = 0; i < count_; ++i) mean += w_[i] * x_[i] * current_[i] * current_[i];
        // For x = 0, 1, 2 with weights 1, degree 1 has alpha = 3 / 3 = 1 and the values -1, 0, 1;
        // degree 2 has alpha = 2 / 2 = 1, beta = 2 / 3 and the values 1/3, -2/3, 1/3.
        const double alpha = store_.alpha(degree_) = mean / before;
        const double beta = store_.beta(degree_) = degree_ > 1 ? before / sumBefore_ : 0;
        for (int i = 0; i < count_; ++i)
            previous_[i] = (x_[i] - alpha) * current_[i] - beta * previous_[i];
        std::swap(previous_, current_);
        sumBefore_ = before;
        addCurrent();
    }

    int degree() const { return degree_; }
    /// The weighted sum of squares that is left.
    double error() const { return error_; }

private:
    void addCurrent() {
        double product = 0;
        sumOfSquares_ = error_ = 0;
        for (int i = 0; i < count_; ++i) {
            sumOfSquares_ += w_[i] * current_[i] * current_[i];
            // Projects what is still unexplained, not y itself. As the polynomials are orthogonal,
            // both give the same coefficient in exact arithmetic, but this one also picks up
            // rounding errors of the earlier steps.
            product += w_[i] * (y_[i] - fitted_[i]) * current_[i];
        }
        const double coefficient = store_.coefficient(degree_) = product / sumOfSquares_;
        for (int i = 0; i < count_; ++i) {
            fitted_[i] += coefficient * current_[i];
            error_ += w_[i] * (y_[i] - fitted_[i]) * (y_[i] - fitted_[i]);
        }
    }

    int count_;
    const double *x_, *y_, *w_;
    double* fitted_;
    // Must stay ahead of current_, whose initializer reads store_.
    Store store_;
    std::vector<double> previous_, current_;
    int degree_ = 0;
    double sumOfSquares_ = 0, sumBefore_ = 0, error_ = 0;
};

struct Choice {
    int status, degree;
    double error;
};

Choice raiseUntil(PolynomialFit& fit, int most, double tolerated) {
    while (fit.error() > tolerated && fit.degree() < most) fit.raiseDegree();
    return {fit.error() <= tolerated ? 1 : 3, fit.degree(), fit.error()};
}

/// Three degrees in a row that don't improve the fit enough end the search.
Choice raiseWhileSignificant(PolynomialFit& fit, int count, int most, double e) {
    const auto& [c1, c2, c3, c4] = criticalFormulas[formulaFor(e, count - most - 1)];
    // Status 4 stays if the highest degree is reached before the search ends by itself.
    Choice best{4, 0, fit.error()};
    for (int failures = 0; fit.degree() < most;) {
        const double before = fit.error();
        fit.raiseDegree();
        // Caught before the test below, which divides by the error.
        if (fit.error() == 0) {
            // Nothing is left to explain: by this degree, or by the one before.
            if (before > 0) return {1, fit.degree(), 0};
            return {1, best.degree, best.error};
        }
        const double freedom = count - fit.degree() - 1;
        // At least 1 degree of freedom remains here, since dpolft_ rejects a negative e with count
        // == most + 1. The step counts as significant if the drop in error, relative to the error
        // left per degree of freedom, reaches the square of this root.
        const double root = ((c3 * freedom + c2) * freedom + c1) / ((c4 * freedom + 1) * freedom);
        if ((before - fit.error()) * freedom / fit.error() >= root * root) {
            best = {4, fit.degree(), fit.error()};
            failures = 0;
        } else if (++failures == 3) {
            // If degree 2 was the last good one and 3, 4 and 5 fail, the result is 2, although fit
            // already stands at 5.
            return {1, best.degree, best.error};
        }
    }
    return best;
}

Choice choose(PolynomialFit& fit, int count, int most, double e) {
    if (e < 0) return raiseWhileSignificant(fit, count, most, e);
    // e is a root mean square, error() a sum: an e of 0.1 over 50 points tolerates 0.5.
    if (e > 0) return raiseUntil(fit, most, e * e * count);
    while (fit.degree() < most) fit.raiseDegree();
    return {1, most, fit.error()};
}

}  // namespace

void dpolft_(const int* n, const double* x, const double* y, double* w, const int* maxDegree,
             int* degree, double* e, double* r, int* status, double* a) {
    const int count = std::abs(*n), most = *maxDegree;
    // dp1vlu_ finds the other parts of a by this element.
    if (count > 0 && most >= 0) a[0] = most;
    const bool isUnweighted = count > 0 && w[0] < 0;
    if (count == 0 || most < 0 || count < most + 1 || (*e < 0 && count == most + 1) ||
        (!isUnweighted && !std::all_of(w, w + count, [](double weight) { return weight > 0; }))) {
        *status = 2;
        numericalError("DPOLFT", "INVALID INPUT PARAMETER.", 2);
        return;
    }
    if (isUnweighted) std::fill_n(w, count, 1.0);
    Store store(a, most);
    PolynomialFit fit(count, x, y, w, r, store);
    // Starts behind a[0] and stops before work, so neither the stored limit nor the caller's basis
    // is touched.
    std::fill(a + 1, store.work(), 0.0);
    fit.start(*n < 0);
    const Choice choice = choose(fit, count, most, *e);
    // Has to be set before dp1vlu_ is called below, which refuses a degree above it.
    store.degree() = choice.degree;
    // The search may have gone past the chosen degree, which leaves the values of a higher one in
    // r.
    if (*e < 0 && choice.degree != most)
        for (int i = 0, none = 0; i < count; ++i)
            dp1vlu_(&choice.degree, &none, &x[i], &r[i], nullptr, a);
    *e = std::sqrt(choice.error / count);
    *degree = choice.degree;
    *status = choice.status;
}

void dp1vlu_(const int* degree, const int* derivativeCount, const double* x, double* value,
             double* derivatives, double* a) {
    const int wanted = *degree;
    if (wanted < 0)
        return numericalError(
            "DP1VLU",
            "INVALID INPUT PARAMETER.  ORDER OF POLYNOMIAL EVALUATION REQUESTED IS "
            "NEGATIVE.",
            2, 2);
    Store store(a, int(a[0] + 0.5));
    const int highest = int(store.degree() + 0.5);
    if (wanted > highest) {
        char message[160];
        std::snprintf(message, sizeof message,
                      "THE ORDER OF POLYNOMIAL EVALUATION, L = %8d REQUESTED EXCEEDS THE HIGHEST "
                      "ORDER FIT, NORD = %8d, COMPUTED BY DPOLFT -- EXECUTION TERMINATED.",
                      wanted, highest);
        return numericalError("DP1VLU", message, 8, 2);
    }
    const int count = std::max(*derivativeCount, 0);
    // The values and derivatives of the last two steps of the recurrence, from the highest degree.
    std::vector<double> last(count + 1), beforeLast(count + 1);
    // Sums from the top without forming the polynomials. With alpha[1] = 1 and the coefficients 3
    // and 2, x = 4 gives 2, then (4 - 1) * 2 + 3 = 9; the derivative is 1 * 2 = 2.
    for (int j = wanted; j >= 0; --j) {
        // The guards keep the recurrence within the wanted degree; alpha(wanted + 1) can already
        // be an element of beta.
        const double distance = j < wanted ? *x - store.alpha(j + 1) : 0;
        const double beta = j + 2 <= wanted ? store.beta(j + 2) : 0;
        // Each order is the recurrence differentiated that many times, which adds order *
        // last[order - 1]. last stays unchanged until the swap, so the orders can run upwards.
        for (int order = 0; order <= count; ++order)
            beforeLast[order] = distance * last[order] - beta * beforeLast[order] +
                                (order > 0 ? order * last[order - 1] : store.coefficient(j));
        std::swap(last, beforeLast);
    }
    *value = last[0];
    // With a count of 0 the range is empty, so derivatives may then be null, as in the call from
    // dpolft_.
    std::copy(last.begin() + 1, last.end(), derivatives);
}
