/// Cubic interpolation that is monotone where its data are. All arguments are passed by address.
/// Data points are x, which rise, with values f and derivatives d, of which each step-th element
/// counts. A negative status is an error.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// Finds the derivatives. status is how often the data change their direction.
void dpchim_(const int* n, const double* x, const double* f, double* d, const int* step,
             int* status);
/// The interpolated values at count points. status is how many lie outside the data. isChecked
/// leaves out the test of the data, and is set.
void dpchfe_(const int* n, const double* x, const double* f, const double* d, const int* step,
             int* isChecked, const int* count, const double* points, double* values, int* status);
/// The same between two data points; outside tells how many lie to the left and to the right.
void dchfev_(const double* x1, const double* x2, const double* f1, const double* f2,
             const double* d1, const double* d2, const int* count, const double* points,
             double* values, int* outside, int* status);
/// The product of two signs.
double dpchst_(const double* a, const double* b);
}
#pragma GCC visibility pop
