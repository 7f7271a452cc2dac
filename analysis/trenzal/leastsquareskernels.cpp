/*
 * Gives routines of cminpack the by-address calling form of leastsquares.h: the wrappers
 * dereference the scalar arguments and hand the arrays through, so results land in the caller's
 * storage. Forward differences are worked out here instead, by calling the caller's functions with
 * flag 1. That loop shifts one variable at a time and needs f to hold the values at the unshifted
 * x.
 */
#include <cminpack.h>

#include <algorithm>
#include <cmath>

#include "cfaces/cfaces.h"
#include "leastsquares.h"
#include "numericalmessages.h"

double denorm_(const int* n, const double* x) { return enorm(*n, x); }

void dqrfac_(const int* m, const int* n, double* a, const int* ld, const int* pivot,
             int* permutation, const int* permutationLength, double* diagonal, double* columnNorms,
             double* work) {
    qrfac(*m, *n, a, *ld, *pivot, permutation, *permutationLength, diagonal, columnNorms, work);
}

void dqrslv_(const int* n, double* r, const int* ld, const int* permutation, const double* d,
             const double* c, double* z, double* s, double* work) {
    qrsolv(*n, r, *ld, permutation, d, c, z, s, work);
}

void dmpar_(const int* n, double* r, const int* ld, const int* permutation, const double* d,
            const double* c, const double* delta, double* lambda, double* z, double* s,
            double* work1, double* work2) {
    lmpar(*n, r, *ld, permutation, d, c, *delta, lambda, z, s, work1, work2);
}

void dwupdt_(const int* n, double* r, const int* ld, const double* w, double* b, double* alpha,
             double* cosines, double* sines) {
    rwupdt(*n, r, *ld, w, b, alpha, cosines, sines);
}

void dfdjc3_(LeastSquaresFunctions functions, const int* m, const int* n, double* x,
             const double* f, double* jacobian, const int* ld, int* flag,
             const double* differenceStep, double* work) {
    // A differenceStep below the machine's spacing is raised to it. With 1e-6 the root is 1e-3, so
    // a variable at 100 moves by 0.1; one at 0 moves by 1e-3 itself, since a step in proportion to
    // it would be 0 and the quotient below divides by the step.
    const double relativeStep = std::sqrt(std::max(*differenceStep, D1mach(4)));
    const cfaces::ColumnMajor<double> derivatives(jacobian, *ld);
    *flag = 1;
    for (int j = 1; j <= *n; ++j) {
        const double place = x[j - 1];
        const double step = place == 0 ? relativeStep : relativeStep * std::abs(place);
        x[j - 1] = place + step;
        // The shifted values go to work, which needs m elements, so that f remains the base for
        // the next columns.
        functions(flag, m, n, x, work, jacobian, ld);
        if (*flag < 0) return;
        x[j - 1] = place;
        for (int i = 1; i <= *m; ++i) derivatives(i, j) = (work[i - 1] - f[i - 1]) / step;
    }
}

void dckder_(const int* m, const int* n, const double* x, const double* f, const double* jacobian,
             const int* ld, double* neighbour, const double* fThere, const int* mode,
             double* checks) {
    // It only reads what its declaration doesn't promise to leave alone.
    chkder(*m, *n, x, const_cast<double*>(f), const_cast<double*>(jacobian), *ld, neighbour,
           const_cast<double*>(fThere), *mode, checks);
}
