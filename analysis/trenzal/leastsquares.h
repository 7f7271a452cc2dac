/// Nonlinear least squares by the method of Levenberg and Marquardt, and the linear algebra under
/// it. All arguments are passed by address; matrices run column by column, with a leading
/// dimension.
#pragma once

#pragma GCC visibility push(default)
extern "C" {

/// The caller's functions f of the variables x. By *flag, it must: 0, look at x and f; 1, put the
/// functions into f; 2, put their derivatives into the m x n matrix a, whose leading dimension is
/// *k; 3, put those of function *k into the vector a. A negative *flag ends the fit.
typedef void (*LeastSquaresFunctions)(int* flag, const int* m, const int* n, const double* x,
                                      double* f, double* a, const int* k);

/// Finds the n variables that make the squares of m functions least. The option tells how the
/// derivatives come: 1, by differences; 2, as a matrix; 3, row by row. work has n (m + 5) + m
/// elements, or n (n + 5) + m for option 3. For status see dnls1_.
void dnls1e_(LeastSquaresFunctions functions, const int* option, const int* m, const int* n,
             double* x, double* f, const double* tolerance, const int* printInterval, int* status,
             int* permutation, double* work, const int* workLength);

/// The same with all settings. Ends with the status 1 to 4 when a tolerance is met (sum of squares;
/// step; both; gradient), 5 after too many evaluations, 6 to 8 when a tolerance is too small to be
/// met, 0 for invalid input, or the caller's negative flag.
void dnls1_(LeastSquaresFunctions functions, const int* option, const int* m, const int* n,
            double* x, double* f, double* jacobian, const int* ld, const double* functionTolerance,
            const double* stepTolerance, const double* gradientTolerance,
            const int* mostEvaluations, const double* differenceStep, double* scales,
            const int* mode, const double* stepBoundFactor, const int* printInterval, int* status,
            int* evaluations, int* jacobianEvaluations, int* permutation, double* residuals,
            double* work1, double* work2, double* work3, double* work4);

// --- The parts of the algorithm ---

/// The length of a vector.
double denorm_(const int* n, const double* x);
/// Factors a matrix; with pivot set, columns change their places.
void dqrfac_(const int* m, const int* n, double* a, const int* ld, const int* pivot,
             int* permutation, const int* permutationLength, double* diagonal, double* columnNorms,
             double* work);
/// Solves the factored system together with D z = 0.
void dqrslv_(const int* n, double* r, const int* ld, const int* permutation, const double* d,
             const double* c, double* z, double* s, double* work);
/// The parameter that makes the step's length that of the trust region.
void dmpar_(const int* n, double* r, const int* ld, const int* permutation, const double* d,
            const double* c, const double* delta, double* lambda, double* z, double* s,
            double* work1, double* work2);
/// Adds a row to a triangular factor.
void dwupdt_(const int* n, double* r, const int* ld, const double* w, double* b, double* alpha,
             double* cosines, double* sines);
/// Derivatives by forward differences.
void dfdjc3_(LeastSquaresFunctions functions, const int* m, const int* n, double* x,
             const double* f, double* jacobian, const int* ld, int* flag,
             const double* differenceStep, double* work);
/// Mode 1 gives a neighbouring point; mode 2 compares the functions there with the derivatives: a
/// value near 0 means a wrong one.
void dckder_(const int* m, const int* n, const double* x, const double* f, const double* jacobian,
             const int* ld, double* neighbour, const double* fThere, const int* mode,
             double* checks);
}
#pragma GCC visibility pop
