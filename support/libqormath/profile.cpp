/*
 * Differentiates and shifts sampled profiles, fits a model to data and measures how good a fit is.
 * The fit bisects over the shift: for each trial it moves the model and its derivative alike,
 * solves for scale and offset by linear least squares and looks at the sign of the functional. The
 * measures of fit are independent of this and need only the observed and the fitted values.
 */
#include <algorithm>
#include <cmath>
#include <numeric>

#include "libqorlog_1.0/report.h"
#include "qormath.h"

using qorlog::fail;
using qorlog::logInfo;

namespace qormath {
namespace {

using Place = std::source_location;

void requirePoints(IndexType n, IndexType least, const Place& place = Place::current()) {
    if (n < least) fail("a profile needs at least " + std::to_string(least) + " points", place);
}

/// How well the model fits when it is shifted; the best shift makes the functional 0.
struct Fit {
    // scale and offset belong to this very shift, so the Fit that the search returns is complete.
    double shift = 0, functional = 0, scale = 0, offset = 0;
};

// Strict comparisons leave out 0, which findRoot treats as a root before it asks, and NaN, which
// has neither sign here.
bool haveOppositeSigns(const Fit& a, const Fit& b) {
    return (a.functional < 0 && b.functional > 0) || (a.functional > 0 && b.functional < 0);
}

/// Bisects the range until it is no wider than the tolerance.
template <typename Evaluate>
Fit findRoot(Evaluate evaluate, double lo, double hi, double tolerance, const Place& place) {
    constexpr int mostEvaluations = 20;
    Fit low = evaluate(lo);
    if (low.functional == 0) return low;
    const Fit high = evaluate(hi);
    if (high.functional == 0) return high;
    if (!haveOppositeSigns(low, high))
        fail("bisection method failure; either zero or an even number of roots exist", place);
    Fit middle;
    // At the start of pass k the range is 2^k times narrower than at first. The last width test
    // comes in pass 19, so a range wider than 524288 tolerances fails unless the functional hits 0
    // exactly.
    for (int evaluation = 0; evaluation < mostEvaluations; ++evaluation) {
        // The first pass skips the test, since middle isn't evaluated yet. Later middle is one end
        // of the range, so the sign change lies within the tolerance of it.
        if (evaluation > 0 && std::abs(hi - lo) <= tolerance) return middle;
        middle = evaluate(0.5 * (hi + lo));
        if (middle.functional == 0) return middle;
        // The functional keeps opposite signs at lo and hi. Only low is stored for comparison,
        // because the sign at hi stays the same when hi moves.
        if (haveOppositeSigns(low, middle)) {
            hi = middle.shift;
        } else {
            lo = middle.shift;
            low = middle;
        }
    }
    fail("bisection method does not converge", place);
}

/// Chi-squared and the number of points that count to it.
std::pair<double, int> sumChi2(const double* obs, const double* model, int n) {
    double sum = 0;
    int count = 0;
    for (int i = 0; i < n; ++i) {
        // The observed value is the divisor. Observed 4, 0, 9 against model 2, 1, 12 give 4/4 +
        // 9/9 = 2 from 2 points.
        if (obs[i] == 0) continue;
        sum += (obs[i] - model[i]) * (obs[i] - model[i]) / obs[i];
        ++count;
    }
    return {sum, count};
}

}  // namespace

void calcFirstDerivative(double* x, double* y, IndexType n, double* dydx) {
    requirePoints(n, 3);
    const double factor = 0.5 / (x[1] - x[0]);
    // The ends have a neighbour on one side only, so they use three points, which is exact for a
    // parabola: y = 0, 1, 4 at x = 0, 1, 2 gives 0, 2, 4.
    dydx[0] = (-3 * y[0] + 4 * y[1] - y[2]) * factor;
    for (IndexType i = 1; i < n - 1; ++i) dydx[i] = (y[i + 1] - y[i - 1]) * factor;
    dydx[n - 1] = (3 * y[n - 1] - 4 * y[n - 2] + y[n - 3]) * factor;
}

void shiftData(double* x, double* y, IndexType n, double shift, double* out) {
    requirePoints(n, 2);
    // source rises with j, so upper never has to go back and one pass over the table is enough. It
    // stops in time because source lies below the last x here.
    IndexType upper = 1;
    for (IndexType j = 0; j < n; ++j) {
        const double source = x[j] - shift;
        if (source <= x[0]) {
            out[j] = y[0];
        } else if (source >= x[n - 1]) {
            out[j] = y[n - 1];
        } else {
            while (x[upper] < source) ++upper;
            out[j] =
                interpolate_point_twopoint(source, x[upper - 1], y[upper - 1], x[upper], y[upper]);
        }
    }
}

void calcProfileFunctional(double*, double* data, double* model, double* deriv, IndexType n,
                           double& functional, double& scale, double& offset) {
    const double count = static_cast<double>(n);
    const double dataMean = std::accumulate(data, data + n, 0.) / count;
    const double modelMean = std::accumulate(model, model + n, 0.) / count;
    double covariance = 0, variance = 0;
    for (IndexType i = 0; i < n; ++i) {
        covariance += (data[i] - dataMean) * (model[i] - modelMean);
        variance += (model[i] - modelMean) * (model[i] - modelMean);
    }
    // The least-squares line: data 3, 5, 7 and model 1, 2, 3 give 4 / 2 = 2, and then offset 5 - 2
    // * 2 = 1.
    scale = covariance / variance;
    offset = dataMean - scale * modelMean;
    functional = 0;
    for (IndexType i = 0; i < n; ++i)
        functional += deriv[i] * (data[i] - scale * model[i] - offset);
}

void fitProfile(double* x, double* data, double* model, double* deriv, IndexType n, double lo,
                double hi, double& shift, double& scale, double& offset, double* fitted) {
    requirePoints(n, 2);
    const double tolerance = 0.25 * (x[1] - x[0]);
    // Each evaluation overwrites these buffers, which saves allocating them for every trial shift.
    std::vector<double> shiftedModel(n), shiftedDeriv(n);
    const auto evaluate = [&](double at) {
        Fit fit{.shift = at};
        shiftData(x, model, n, at, shiftedModel.data());
        shiftData(x, deriv, n, at, shiftedDeriv.data());
        calcProfileFunctional(x, data, shiftedModel.data(), shiftedDeriv.data(), n, fit.functional,
                              fit.scale, fit.offset);
        return fit;
    };
    // The place is taken here so that failures of the search are reported as those of fitProfile.
    const Fit best = findRoot(evaluate, lo, hi, tolerance, Place::current());
    if (best.shift - lo <= tolerance || hi - best.shift <= tolerance)
        logInfo(3) << " *** Result of profile fitting is at limit of search "
                   << "range; expand search range to find true minimum" << std::endl;
    // The results are written only now, so a failed search leaves the caller's variables as they
    // were.
    shift = best.shift;
    scale = best.scale;
    offset = best.offset;
    shiftData(x, model, n, shift, fitted);
    std::transform(fitted, fitted + n, fitted,
                   [&](double value) { return scale * value + offset; });
}

double calcR2(double* obs, double* fit, int n) {
    const double mean = std::accumulate(obs, obs + n, 0.) / n;
    double residual = 0, spread = 0;
    for (int i = 0; i < n; ++i) {
        residual += (obs[i] - fit[i]) * (obs[i] - fit[i]);
        spread += (obs[i] - mean) * (obs[i] - mean);
    }
    // Observed 1, 2, 3 and fitted 1, 2, 4 give 1 - 1/2 = 0.5. A fit worse than the plain mean
    // gives a negative value.
    return 1 - residual / spread;
}

double calcChi2(double* obs, double* model, int n) { return sumChi2(obs, model, n).first; }

double calcReducedChi2(double* obs, double* model, int n, int npar) {
    const auto [sum, count] = sumChi2(obs, model, n);
    // With 10 points, 2 of them observed as 0, and npar 3, the divisor is 8 - 3 - 1 = 4.
    return sum / (count - npar - 1);
}

}  // namespace qormath
