/// Least-squares polynomials. All arguments are passed by address.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Fits |n| points. On input e chooses the degree: negative, by a test of significance (-0.01,
/// -0.05 and -0.1 are its levels, -1 leaves them to the routine); 0, maxDegree; positive, the
/// lowest that leaves no larger RMS error. On output it is that error. r receives the polynomial's
/// values. The weights become 1 when the first is negative. a has 3 (|n| + maxDegree + 1) elements
/// and is for dp1vlu_. A negative n multiplies the polynomial by the |n| values that a holds from
/// element 3 maxDegree + 3 + |n| on, counted from 0.
/// status: 1, done; 2, invalid input; 3, the error remains larger; 4, maxDegree is still
/// significant.
void dpolft_(const int* n, const double* x, const double* y, double* w, const int* maxDegree,
             int* degree, double* e, double* r, int* status, double* a);

/// The value and derivatives of the polynomial of a degree up to the one chosen.
void dp1vlu_(const int* degree, const int* derivativeCount, const double* x, double* value,
             double* derivatives, double* a);
}
#pragma GCC visibility pop
