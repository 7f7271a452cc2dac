/// Special functions and random numbers for older callers. Our own code calls those of
/// arithmetic/incompletegamma.h and arithmetic/ran2.h.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// The logarithm of the gamma function, for x > 0.
float ft_gammln_(const float* x);
/// The incomplete gamma function Q. status is 1000 for x < 0 or a <= 0, otherwise that of the
/// expansion that gave the result.
float ft_gammq_(const float* a, const float* x, int* status);
/// P by its series. status is 1001 for x < 0, and 1002 when 100 terms didn't suffice.
void ft_gser_(float* p, const float* a, const float* x, float* logGamma, int* status);
/// Q by its continued fraction. status is 1003 when 100 terms didn't suffice.
void ft_gcf_(float* q, const float* a, const float* x, float* logGamma, int* status);

/// A number between 0 and 1. The caller keeps the seed; 0 or less starts a new sequence, as does
/// the first call.
float ft_ran2_(int* seed);
}
#pragma GCC visibility pop
