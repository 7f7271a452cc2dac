/*
 * Offers vmqmisc's numeric routines under C names; the three incomplete gamma functions share one
 * constant object that holds their names.
 */
#include "numbers.h"

#include "reports/reports.h"
#include "vmqmisc/gammafaces.h"
#include "vmqmisc/median.h"
#include "vmqmisc/ran2seed.h"

namespace {

constexpr vmqmisc::GammaFunctions functions{"zq_gser", "zq_gcf", "zq_gammq"};

}  // namespace

void get_ran2seed(std::int64_t* seed) {
    *seed = vmqmisc::ran2SeedFromClock();
    reports::tell(4, "Info: get_ran2seed: Init ran2 seed to %ld\n", long(*seed));
}

// The range is v[0] to v[n - 1], and the caller's array keeps its order.
double ComputeDoubleMedian(const double* v, int n) { return vmqmisc::medianOf({v, v + n}); }

float zq_gammln(float a) { return vmqmisc::logGamma(a); }

int zq_gser(float* gamser, float a, float x, float* gln) {
    return functions.series(gamser, a, x, gln);
}

int zq_gcf(float* gammcf, float a, float x, float* gln) {
    return functions.fraction(gammcf, a, x, gln);
}

int zq_gammq(float a, float x, float* q) { return functions.upper(a, x, q); }
