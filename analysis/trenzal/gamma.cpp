/*
 * Passes the C interface for incomplete gamma functions on to vmqmisc, which does the calculation
 * and is given the names of the functions here.
 */
#include "gamma.h"

#include "vmqmisc/gammafaces.h"

namespace {

constexpr vmqmisc::GammaFunctions functions{"vmq_gser", "vmq_gcf", "vmq_gammq"};

}  // namespace

float vmq_gammln(float a) { return vmqmisc::logGamma(a); }

int vmq_gser(float* gamser, float a, float x, float* gln) {
    return functions.series(gamser, a, x, gln);
}

int vmq_gcf(float* gammcf, float a, float x, float* gln) {
    return functions.fraction(gammcf, a, x, gln);
}

int vmq_gammq(float a, float x, float* q) { return functions.upper(a, x, q); }
