/// Interpolation by cubic splines in tables of one and two dimensions.
///
/// A table has n points with rising abscissae x and ordinates y. A table of two dimensions has m
/// rows of n values one after another: y[i * n + j] stands for x1[i] and x2[j]. First the second
/// derivatives, y2, are found, in two dimensions along each row; then any number of values. The
/// caller owns all arrays and the work space. Beyond a table its end polynomials hold.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

// Double precision. All return 0, or -1 and, where a value is asked for, leave it alone, when the
// abscissae don't rise.

/// An end slope above 9.9e29 leaves the end free: the second derivative is 0 there. Work space: n.
int atSplineD(const double* x, const double* y, int n, double firstSlope, double lastSlope,
              double* y2, double* work);
int atSplintD(const double* x, const double* y, const double* y2, int n, double place,
              double* value);

/// For a function that repeats itself: its last ordinate must equal the first (-1), and every place
/// is moved by whole periods into the table. Work space: 3 n.
int atSplineP(const double* x, const double* y, int n, double* y2, double* work);
int atSplintP(const double* x, const double* y, const double* y2, int n, double place,
              double* value);

/// Prepares a table of two dimensions, with free ends. Work space: n. x1 isn't looked at.
int atSpline2D(const double* x1, const double* x2, const double* y, int m, int n, double* y2,
               double* work);
/// Work space: 3 m.
int atSplint2D(const double* x1, const double* x2, const double* y, const double* y2, int m, int n,
               double place1, double place2, double* value, double* work);
/// For a function that repeats itself in the first dimension. Work space: 5 m.
int atSplint2P(const double* x1, const double* x2, const double* y, const double* y2, int m, int n,
               double place1, double place2, double* value, double* work);

// Single precision, without work space. Tables have at least two points in each dimension.

/// Returns 0. End slopes as above.
int atSpline(const float* x, const float* y, int n, float firstSlope, float lastSlope, float* y2);
/// Returns 0, or -20 when the two points around the place have one abscissa.
int atSplint(const float* x, const float* y, const float* y2, int n, float place, float* value);
/// Returns 0. x1 isn't looked at.
int atSplie2(const float* x1, const float* x2, const float* y, int m, int n, float* y2);
/// Returns what atSplint does for the last step; rows that can't be evaluated count as 0.
int atSplin2(const float* x1, const float* x2, const float* y, const float* y2, int m, int n,
             float place1, float place2, float* value);
}
#pragma GCC visibility pop
