/*
 * Factors dense matrices by Gaussian elimination with row exchanges, and gets a condition
 * estimate, a determinant and an inverse from the factors. dgefa_ leaves the upper factor on and
 * above the diagonal, the negated multipliers below it and 1-based row numbers in pivots; the
 * other steps depend on exactly this layout. dgeco_ runs dgefa_ itself, while dgedi_ must be given
 * its results and overwrites them when it inverts.
 */
#include "linearsystems.h"

#include <algorithm>
#include <cmath>

#include "cfaces/cfaces.h"

extern "C" {
int idamax_(const int* n, const double* x, const int* step);
void dscal_(const int* n, const double* factor, double* x, const int* step);
void daxpy_(const int* n, const double* factor, const double* x, const int* stepX, double* y,
            const int* stepY);
void dswap_(const int* n, double* x, const int* stepX, double* y, const int* stepY);
double dasum_(const int* n, const double* x, const int* step);
double ddot_(const int* n, const double* x, const int* stepX, const double* y, const int* stepY);
}

namespace {

using Matrix = cfaces::ColumnMajor<double>;

// Neighbouring elements only.

constexpr int next = 1;

void scale(int n, double factor, double* x) { dscal_(&n, &factor, x, &next); }
/// y += factor x
void add(int n, double factor, const double* x, double* y) {
    daxpy_(&n, &factor, x, &next, y, &next);
}
double sumOfMagnitudes(int n, const double* x) { return dasum_(&n, x, &next); }
double product(int n, const double* x, const double* y) { return ddot_(&n, x, &next, y, &next); }

/// Estimates the size of the inverse by solving systems whose right sides make the solution grow.
class ConditionEstimate {
public:
    ConditionEstimate(const Matrix& factors, int n, const int* pivots, double* z)
        : a_(factors), n_(n), pivots_(pivots), z_(z) {}

    /// The inverse's norm is one by it.
    double inverseNorm() {
        solveTransposedUpper();
        solveTransposedLower();
        // Only scalings from here on count. z now has norm 1; call it y. The two solves end with A
        // z = norm_ y and z again of norm 1, so norm_ estimates one over the inverse's norm.
        norm_ = 1;
        solveLower();
        solveUpper();
        return norm_;
    }

private:
    double& z(int i) { return z_[i - 1]; }

    void scaleAll(double factor) {
        scale(n_, factor, z_);
        norm_ *= factor;
    }
    void normalize() { scaleAll(1 / sumOfMagnitudes(n_, z_)); }

    void solveTransposedUpper() {
        double ek = 1;
        std::fill_n(z_, n_, 0.0);
        for (int k = 1; k <= n_; ++k) {
            const double diagonal = a_(k, k);
            // With its sign opposite to that of z(k), ek makes ek - z(k) as large as |ek| +
            // |z(k)|.
            if (z(k) != 0) ek = std::copysign(ek, -z(k));
            // Shrinking first keeps the quotient by the diagonal at 1 or less in magnitude. ek
            // must shrink along with z, as both belong to the same right side.
            if (std::abs(ek - z(k)) > std::abs(diagonal)) {
                const double factor = std::abs(diagonal) / std::abs(ek - z(k));
                scaleAll(factor);
                ek *= factor;
            }
            z(k) = eliminate(k, ek - z(k), -ek - z(k));
        }
        normalize();
    }

    /// Takes the one of two right sides that makes the rest of z larger, and returns its element.
    double eliminate(int k, double plus, double minus) {
        double sizePlus = std::abs(plus), sizeMinus = std::abs(minus);
        const double diagonal = a_(k, k);
        plus = diagonal != 0 ? plus / diagonal : 1;
        minus = diagonal != 0 ? minus / diagonal : 1;
        for (int j = k + 1; j <= n_; ++j) {
            // Must come before the next line, which already puts the plus choice into z(j); if
            // minus wins, the loop below corrects by the difference.
            sizeMinus += std::abs(z(j) + minus * a_(k, j));
            z(j) += plus * a_(k, j);
            sizePlus += std::abs(z(j));
        }
        if (sizePlus >= sizeMinus) return plus;
        for (int j = k + 1; j <= n_; ++j) z(j) += (minus - plus) * a_(k, j);
        return minus;
    }

    void solveTransposedLower() {
        for (int k = n_; k >= 1; --k) {
            // Added, not subtracted, because dgefa_ stores the multipliers negated.
            if (k < n_) z(k) += product(n_ - k, &a_(k + 1, k), &z(k + 1));
            if (std::abs(z(k)) > 1) scaleAll(1 / std::abs(z(k)));
            std::swap(z(pivots_[k - 1]), z(k));
        }
        normalize();
    }

    void solveLower() {
        for (int k = 1; k <= n_; ++k) {
            // Exchange and elimination alternate, column by column, because dgefa_ doesn't move
            // the multipliers of earlier columns when it exchanges rows.
            std::swap(z(pivots_[k - 1]), z(k));
            if (k < n_) add(n_ - k, z(k), &a_(k + 1, k), &z(k + 1));
            if (std::abs(z(k)) > 1) scaleAll(1 / std::abs(z(k)));
        }
        normalize();
    }

    void solveUpper() {
        for (int k = n_; k >= 1; --k) {
            const double diagonal = a_(k, k);
            // If the diagonal is 0 and z(k) isn't, the factor is 0: it clears z and makes norm_ 0,
            // which ends as an rcond of 0. z(k) then becomes 1 and starts a null vector.
            if (std::abs(z(k)) > std::abs(diagonal)) scaleAll(std::abs(diagonal) / std::abs(z(k)));
            z(k) = diagonal != 0 ? z(k) / diagonal : 1;
            add(k - 1, -z(k), &a_(1, k), z_);
        }
        normalize();
    }

    Matrix a_;
    int n_;
    const int* pivots_;
    double* z_;
    double norm_ = 1;
};

void findDeterminant(const Matrix& a, int n, const int* pivots, double* d) {
    d[0] = 1;
    d[1] = 0;
    for (int i = 1; i <= n; ++i) {
        if (pivots[i - 1] != i) d[0] = -d[0];
        d[0] *= a(i, i);
        // The loops below would never end for 0 or an infinity. Otherwise they keep 1 <= |d[0]| <
        // 10 after each factor: 30 and 0.5 on the diagonal give 3 and 1, then 1.5 and 1, which is
        // 15.
        if (d[0] == 0 || !std::isfinite(d[0])) return;
        for (; std::abs(d[0]) < 1; --d[1]) d[0] *= 10;
        for (; std::abs(d[0]) >= 10; ++d[1]) d[0] /= 10;
    }
}

void invertUpper(const Matrix& a, int n) {
    for (int k = 1; k <= n; ++k) {
        // Needs a diagonal without zeros. For the columns (2, 0) and (4, 5), the first pass makes
        // 0.5 of the 2 and 4 * 0.5 = 2 of the 4; the second makes 0.2 of the 5 and 2 * -0.2 = -0.4
        // of the 2.
        a(k, k) = 1 / a(k, k);
        scale(k - 1, -a(k, k), &a(1, k));
        for (int j = k + 1; j <= n; ++j) {
            const double factor = a(k, j);
            a(k, j) = 0;
            add(k, factor, &a(1, k), &a(1, j));
        }
    }
}

void multiplyByInverseLower(const Matrix& a, int n, const int* pivots, double* work) {
    for (int k = n - 1; k >= 1; --k) {
        for (int i = k + 1; i <= n; ++i) {
            // The multipliers share their place with the inverse's column k, so they move to work
            // before that column is built up.
            work[i - 1] = a(i, k);
            a(i, k) = 0;
        }
        for (int j = k + 1; j <= n; ++j) add(n, work[j - 1], &a(1, j), &a(1, k));
        if (pivots[k - 1] != k) dswap_(&n, &a(1, k), &next, &a(1, pivots[k - 1]), &next);
    }
}

}  // namespace

void dgefa_(double* a, const int* ld, const int* n, int* pivots, int* status) {
    const Matrix matrix(a, *ld);
    *status = 0;
    for (int k = 1; k <= *n; ++k) {
        const int below = *n - k, rest = below + 1;
        // idamax_ counts from 1 within the rest of the column, hence k - 1. For the rows (1, 2)
        // and (4, 6) the pivot is row 2, the stored multiplier -0.25 and the last pivot 2 - 0.25 *
        // 6 = 0.5.
        const int pivot = pivots[k - 1] = k - 1 + idamax_(&rest, &matrix(k, k), &next);
        if (matrix(pivot, k) == 0) {
            *status = k;
            continue;
        }
        std::swap(matrix(pivot, k), matrix(k, k));
        scale(below, -1 / matrix(k, k), &matrix(k, k) + 1);
        for (int j = k + 1; j <= *n; ++j) {
            std::swap(matrix(pivot, j), matrix(k, j));
            add(below, matrix(k, j), &matrix(k, k) + 1, &matrix(k, j) + 1);
        }
    }
}

void dgeco_(double* a, const int* ld, const int* n, int* pivots, double* rcond, double* z) {
    const Matrix matrix(a, *ld);
    double norm = 0;
    // The largest column sum has to be taken now, as dgefa_ overwrites the matrix.
    for (int j = 1; j <= *n; ++j) norm = std::max(norm, sumOfMagnitudes(*n, &matrix(1, j)));
    int status = 0;
    dgefa_(a, ld, n, pivots, &status);
    const double inverse = ConditionEstimate(matrix, *n, pivots, z).inverseNorm();
    *rcond = norm != 0 ? inverse / norm : 0;
}

void dgedi_(double* a, const int* ld, const int* n, const int* pivots, double* d, double* work,
            const int* job) {
    const Matrix matrix(a, *ld);
    // The determinant comes first because the inversion replaces the diagonal it multiplies. A job
    // of 11 gives both.
    if (*job / 10 != 0) findDeterminant(matrix, *n, pivots, d);
    if (*job % 10 == 0) return;
    invertUpper(matrix, *n);
    multiplyByInverseLower(matrix, *n, pivots, work);
}
