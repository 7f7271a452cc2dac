/// Random noise, curves through points, and day numbers.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// The caller keeps the seed, as for ft_ran2_.

float gauss_(const float* mean, const float* sigma, int* seed);
/// A negative mean comes back without its decimals, and one that is no number as 0.
int poiss_(const float* mean, int* seed);
/// Adds noise to the value. sum also holds the addend, newError the noise.
void gausnois_(const float* sigma, float* value, const float* addend, float* sum,
               const float* error, float* newError, int* seed);
/// Draws the counts expected from two values together, which are rates for the unit "count/s".
void poisnois_(const double* exposure, const float* value1, const float* value2, const char* unit,
               float* noisy, const float* unused, float* error, int* seed, int unitLength);

/// The cubic polynomials between at least 3 points with rising x: behind point i they are
/// y + b d + c d² + d d³ for a distance d. The slopes at the ends come from the points there.
void splinb_(const double* x, const double* y, double* b, double* c, double* d, const int* count);
/// The value of these polynomials; beyond the ends that of the last one there.
double splint_(const double* place, const double* x, const double* y, const double* b,
               const double* c, const double* d, const int* count);

/// The modified Julian date less one. Before 15 October 1582 dates are Julian.
int mjdconvert_(const int* day, const int* month, const int* year);
}
#pragma GCC visibility pop
