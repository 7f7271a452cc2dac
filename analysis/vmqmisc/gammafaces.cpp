/*
 * Computes incomplete gamma functions and the logarithm of gamma, taking and returning single
 * precision around calculations in double. The series and fraction methods report trouble and
 * still deliver a value and 0, while upper refuses bad arguments with 1.
 */
#include "gammafaces.h"

#include <cmath>

#include "arithmetic/incompletegamma.h"
#include "reports/reports.h"

using reports::tell;

namespace {

/// By whichever expansion converges. Where P is small its series must do: 1 - Q has lost it.
incompletegamma::Result lower(double a, double x) {
    // For a = 2, an x of 1 takes the series, and an x of 5 takes the fraction, whose result is
    // subtracted from 1.
    if (x < a + 1) return incompletegamma::lowerBySeries(a, x, incompletegamma::full);
    const auto [value, converged] = incompletegamma::upperByFraction(a, x, incompletegamma::full);
    return {1 - value, converged};
}

}  // namespace

float vmqmisc::logGamma(float a) { return static_cast<float>(std::lgamma(double(a))); }

int vmqmisc::GammaFunctions::series(float* p, float a, float x, float* gln) const {
    *gln = logGamma(a);
    if (x < 0) tell(2, "Warning: %s: x less than 0 in routine gser.\n", seriesName);
    const auto result = lower(a, x);
    if (!result.converged) tell(4, "Warning: %s: 'a' too large, ITMAX too small.\n", seriesName);
    *p = static_cast<float>(result.value);
    return 0;
}

int vmqmisc::GammaFunctions::fraction(float* q, float a, float x, float* gln) const {
    *gln = logGamma(a);
    const auto result = incompletegamma::upper(a, x, incompletegamma::full);
    if (!result.converged)
        tell(4, "Warning: %s: 'a' too large and ITMAX too small.\n", fractionName);
    *q = static_cast<float>(result.value);
    return 0;
}

int vmqmisc::GammaFunctions::upper(float a, float x, float* q) const {
    // The negated comparisons also catch NaN, for which x < 0 would be false. q then stays
    // unwritten.
    if (!(x >= 0) || !(a > 0)) {
        tell(2, "Error: %s: Invalid arguments in input.\n", upperName);
        return 1;
    }
    *q = static_cast<float>(incompletegamma::upper(a, x, incompletegamma::full).value);
    return 0;
}
