#include "gammafaces.h"

#include <cmath>

#include "arithmetic/incompletegamma.h"
#include "reports/reports.h"

using reports::tell;

float vmqmisc::logGamma(float a) { return static_cast<float>(std::lgamma(double(a))); }

int vmqmisc::GammaFunctions::series(float* p, float a, float x, float* gln) const {
    *gln = logGamma(a);
    if (x < 0) tell(2, "Warning: %s: x less than 0 in routine gser.\n", seriesName);
    const auto result = incompletegamma::lowerBySeries(a, x, incompletegamma::full);
    if (!result.converged) tell(4, "Warning: %s: 'a' too large, ITMAX too small.\n", seriesName);
    *p = static_cast<float>(result.value);
    return 0;
}

int vmqmisc::GammaFunctions::fraction(float* q, float a, float x, float* gln) const {
    *gln = logGamma(a);
    const auto result = incompletegamma::upperByFraction(a, x, incompletegamma::full);
    if (!result.converged)
        tell(4, "Warning: %s: 'a' too large and ITMAX too small.\n", fractionName);
    *q = static_cast<float>(result.value);
    return 0;
}

int vmqmisc::GammaFunctions::upper(float a, float x, float* q) const {
    if (!(x >= 0) || !(a > 0)) {
        tell(2, "Error: %s: Invalid arguments in input.\n", upperName);
        return 1;
    }
    *q = static_cast<float>(incompletegamma::upper(a, x, incompletegamma::full).value);
    return 0;
}
