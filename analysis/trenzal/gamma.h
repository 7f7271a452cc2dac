/// The regularised incomplete gamma functions P(a, x) and Q(a, x) = 1 - P(a, x), for a > 0 and
/// x >= 0, as probabilities of counts.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// The logarithm of the gamma function.
float vmq_gammln(float a);
// They return 0; gln receives that logarithm.
int vmq_gser(float* gamser, float a, float x, float* gln);  ///< P, quick for x < a + 1
int vmq_gcf(float* gammcf, float a, float x, float* gln);   ///< Q, quick for larger x
/// Q. Returns 1 for other arguments than above.
int vmq_gammq(float a, float x, float* q);
}
#pragma GCC visibility pop
