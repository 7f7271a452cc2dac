/// Random numbers' seeds, medians and probabilities.
#pragma once

#include <cstdint>

#pragma GCC visibility push(default)
extern "C" {

/// From the clock; 0 or less, with which a generator of the kind ran2 starts a new sequence.
void get_ran2seed(std::int64_t* seed);

double ComputeDoubleMedian(const double* v, int n);

/// The logarithm of the gamma function.
float zq_gammln(float a);
// The regularised incomplete gamma functions, for a > 0 and x >= 0. They return 0; gln receives
// that logarithm.
int zq_gser(float* gamser, float a, float x, float* gln);  ///< P, quick for x < a + 1
int zq_gcf(float* gammcf, float a, float x, float* gln);   ///< Q = 1 - P, quick for larger x
/// Q. Returns 1 for other arguments than above.
int zq_gammq(float a, float x, float* q);
}
#pragma GCC visibility pop
