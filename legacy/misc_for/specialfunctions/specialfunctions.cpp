/*
 * Lends the gamma functions and the random numbers of the arithmetic library to callers that pass
 * pointers to floats. The work is done in double, then narrowed. ft_gammq_ picks the expansion
 * that suits its arguments, and each expansion reports through deliver whether it converged.
 */
#include "specialfunctions.h"

#include <cmath>

#include "arithmetic/incompletegamma.h"
#include "arithmetic/ran2.h"
#include "libjyv/messages.h"

namespace {

// The later ones count on from 1000: 1001, 1002 and 1003.
enum Status { good = 0, badArguments = 1000, negativeX, seriesTooLong, fractionTooLong };

// The value is handed over even when the expansion didn't converge, so callers must look at
// status.
void deliver(const incompletegamma::Result& found, Status failure, float* value, int* status) {
    *value = static_cast<float>(found.value);
    *status = found.converged ? good : failure;
}

}  // namespace

float ft_gammln_(const float* x) { return static_cast<float>(std::lgamma(double{*x})); }

float ft_gammq_(const float* a, const float* x, int* status) {
    const bool isBad = *x < 0 || *a <= 0;
    if (isBad) jyv::echo("bad arguments in ft_gammq");
    float part = 0, unused = 0;
    // The series gives P, hence 1 - part below; the fraction gives Q itself. For a = 1, x = 2 is
    // the first to go by the fraction.
    const bool bySeries = *x < *a + 1;
    (bySeries ? ft_gser_ : ft_gcf_)(&part, a, x, &unused, status);
    // Set last, because the expansion has written a status of its own.
    if (isBad) *status = badArguments;
    return bySeries ? 1 - part : part;
}

void ft_gser_(float* p, const float* a, const float* x, float* logGamma, int* status) {
    *logGamma = ft_gammln_(a);
    deliver(incompletegamma::lowerBySeries(*a, *x), seriesTooLong, p, status);
    if (*x >= 0) return;
    jyv::echo("x < 0 in ft_gser");
    *status = negativeX;
}

void ft_gcf_(float* q, const float* a, const float* x, float* logGamma, int* status) {
    *logGamma = ft_gammln_(a);
    deliver(incompletegamma::upperByFraction(*a, *x), fractionTooLong, q, status);
}

float ft_ran2_(int* seed) {
    // One generator serves all callers; only the seed is their own.
    static ran2::Generator generator;
    return generator.uniform(*seed);
}
