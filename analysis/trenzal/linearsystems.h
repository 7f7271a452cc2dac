/// Dense systems of linear equations. All arguments are passed by address; matrices run column by
/// column, with ld elements from one to the next.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Replaces a matrix by its factors. status is 0, or the last column whose pivot is 0.
void dgefa_(double* a, const int* ld, const int* n, int* pivots, int* status);
/// The same, with an estimate of the reciprocal condition and, in z, of a null vector.
void dgeco_(double* a, const int* ld, const int* n, int* pivots, double* rcond, double* z);
/// From the factors: a job with tens gives the determinant, d[0] 10^d[1], one with units the
/// inverse, in place.
void dgedi_(double* a, const int* ld, const int* n, const int* pivots, double* d, double* work,
            const int* job);
}
#pragma GCC visibility pop
