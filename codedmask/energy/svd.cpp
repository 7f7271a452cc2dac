// The method of Golub and Reinsch: reflections make the matrix bidiagonal, rotations then make it
// diagonal.
#include <algorithm>
#include <cmath>
#include <limits>

#include "jorvask.h"
#include "zwio.h"

namespace {

constexpr int mostSweeps = 60;  ///< for one value; 7 are enough for ordinary matrices

/// Rows of a caller's array.
struct Matrix {
    double* values;
    int columns;
    // The offset is computed as a long, so that row times columns isn't limited to the range of
    // int.
    double* operator[](int row) const { return values + static_cast<long>(row) * columns; }
};

/// Turns pairs of numbers; made to turn (f, h) to (length, 0).
struct Rotation {
    // For (3, 4) the length is 5, the cosine 0.6 and the sine 0.8, which turn the pair to (5, 0).
    // Two zeros leave the identity, as there is nothing to divide by.
    Rotation(double f, double h) : length(std::hypot(f, h)) {
        if (length == 0) return;
        cosine = f / length;
        sine = h / length;
    }
    // The old a is kept because the second line still needs it after a has been overwritten.
    void operator()(double& a, double& b) const {
        const double first = a;
        a = first * cosine + b * sine;
        b = b * cosine - first * sine;
    }
    void columns(const Matrix& matrix, int rows, int i, int j) const {
        for (int row = 0; row < rows; ++row) (*this)(matrix[row][i], matrix[row][j]);
    }
    double length, cosine = 1, sine = 0;
};

// Works in the caller's arrays and owns none of them. At first u_ is the input matrix; reflecting
// it stores the left reflection vectors in its columns from the diagonal down, the right ones in
// its rows beyond the diagonal. The calls must come in the order makeBidiagonal, accumulate,
// makeDiagonal: accumulate rebuilds the reflections from u_, q_ and e_, which the rotations of
// makeDiagonal would change.
class Decomposition {
public:
    Decomposition(int m, int n, double* u, double* q, double* v, int flags, double* e)
        : m_(m),
          n_(n),
          u_{u, n},
          v_{v, n},
          q_(q),
          e_(e),
          hasV_(flags & 1),
          hasU_(flags & 2),
          // Each message without a chatter setting would be an error message.
          isDumped_(zovtaq_chatpar >= 6) {}

    /// Returns the largest sum of a column's two remaining elements.
    double makeBidiagonal(double eps) {
        dumpU("initial array");
        // Squares below this have lost their precision.
        const double tolerance = std::numeric_limits<double>::min() / eps;
        double g = 0, largest = 0;
        for (int i = 0; i < n_; ++i) {
            // This g is what the previous row's reflection left above the diagonal in column i. It
            // is stored only now because reflectRow uses the elements of e_ after its own row as
            // scratch space. The first one is 0, as nothing stands above the first value.
            e_[i] = g;
            q_[i] = reflectColumn(i, tolerance);
            g = reflectRow(i, tolerance);
            largest = std::max(largest, std::abs(q_[i]) + std::abs(e_[i]));
        }
        dumpU("after bidiag u =");
        return largest;
    }

    // The right side has to come first: it reads the reflection vectors in the rows of u_, which
    // accumulateLeft sets to 0.
    void accumulate() {
        if (hasV_) {
            accumulateRight();
            dump("Computed v =", v_.values, n_, n_);
        }
        if (hasU_) {
            accumulateLeft();
            dumpU("Computed u =");
        }
    }

    /// False when a value doesn't converge.
    bool makeDiagonal(double eps) {
        // Values are finished from the last to the first; each is done when split isolates it.
        // They are not sorted afterwards.
        for (int k = n_ - 1; k >= 0; --k) {
            int sweeps = 0;
            for (int l = split(k, eps); l != k; l = split(k, eps)) {
                if (++sweeps > mostSweeps) return false;
                sweep(l, k);
            }
            // Singular values aren't negative, so the sign moves into the column of v, which
            // leaves the product u diag(q) v' unchanged.
            if (q_[k] < 0) {
                q_[k] = -q_[k];
                for (int j = 0; hasV_ && j < n_; ++j) v_[j][k] = -v_[j][k];
            }
        }
        return true;
    }

private:
    /// The element that a reflection leaves of a vector with this sum of squares.
    static double reflected(double first, double square) {
        // The result has the opposite sign of first, so that first minus it adds two magnitudes
        // and loses no digits.
        return first < 0 ? std::sqrt(square) : -std::sqrt(square);
    }

    double columnProduct(int i, int j, int from) const {
        double sum = 0;
        for (int k = from; k < m_; ++k) sum += u_[k][i] * u_[k][j];
        return sum;
    }
    void addColumn(double factor, int from, int to, int firstRow) {
        for (int k = firstRow; k < m_; ++k) u_[k][to] += factor * u_[k][from];
    }

    // Reflects column i so that only its diagonal element g is left, and applies the same to the
    // columns after it. For a column (3, 4) the square is 25, g = -5 and h = -15 - 25 = -40; the
    // vector (8, 4) stays in u_. Returning 0 tells accumulateLeft that there was no reflection.
    double reflectColumn(int i, double tolerance) {
        const double square = columnProduct(i, i, i);
        if (square < tolerance) return 0;
        const double f = u_[i][i], g = reflected(f, square), h = f * g - square;
        u_[i][i] = f - g;
        for (int j = i + 1; j < n_; ++j) addColumn(columnProduct(i, j, i) / h, i, j, i);
        dumpU("First loop u =");
        return g;
    }

    double reflectRow(int i, double tolerance) {
        double* row = u_[i];
        double square = 0;
        for (int j = i + 1; j < n_; ++j) square += row[j] * row[j];
        // The last column has no element to its right, so row[i + 1] must not be touched there.
        if (i + 1 == n_ || square < tolerance) return 0;
        const double f = row[i + 1], g = reflected(f, square), h = f * g - square;
        row[i + 1] = f - g;
        for (int j = i + 1; j < n_; ++j) e_[j] = row[j] / h;
        for (int k = i + 1; k < m_; ++k) {
            double product = 0;
            for (int j = i + 1; j < n_; ++j) product += u_[k][j] * row[j];
            for (int j = i + 1; j < n_; ++j) u_[k][j] += product * e_[j];
        }
        dumpU("Second loop u = ");
        return g;
    }

    void accumulateRight() {
        for (int i = n_ - 1; i >= 0; --i) {
            const double g = i + 1 < n_ ? e_[i + 1] : 0;
            if (g != 0) {
                // The divisor is the h of reflectRow again, since h = f * g - g * g = (f - g) * g
                // and f - g is what was stored in u_. Column i of v_ holds this scaled vector only
                // until the block below it has been updated, then it is cleared.
                for (int j = i + 1; j < n_; ++j) v_[j][i] = u_[i][j] / (u_[i][i + 1] * g);
                for (int j = i + 1; j < n_; ++j) {
                    double product = 0;
                    for (int k = i + 1; k < n_; ++k) product += u_[i][k] * v_[k][j];
                    for (int k = i + 1; k < n_; ++k) v_[k][j] += product * v_[k][i];
                }
            }
            for (int j = i + 1; j < n_; ++j) v_[i][j] = v_[j][i] = 0;
            v_[i][i] = 1;
        }
    }

    void accumulateLeft() {
        for (int i = n_ - 1; i >= 0; --i) {
            const double g = q_[i];
            for (int j = i + 1; j < n_; ++j) u_[i][j] = 0;
            if (g != 0)
                for (int j = i + 1; j < n_; ++j)
                    addColumn(columnProduct(i, j, i + 1) / (u_[i][i] * g), i, j, i);
            // Continuing the column (3, 4) with its vector (8, 4) and g = -5, this gives (-1.6,
            // -0.8), and adding 1 makes it (-0.6, -0.8). Times q = -5 that is (3, 4) again.
            // Without a reflection the column becomes a unit vector.
            for (int k = i; k < m_; ++k) u_[k][i] = g != 0 ? u_[k][i] / g : 0;
            u_[i][i] += 1;
        }
    }

    /// The start of the block that ends at k and doesn't fall apart further; k itself when that
    /// value has converged.
    int split(int k, double eps) {
        if (isDumped_) {
            dumpU("at test conv u =");
            dump("w = ", q_, n_, 1);
            if (hasV_) dump("v =", v_.values, n_, n_);
        }
        int l = k;
        // The negated comparison keeps a NaN from counting as converged, and <= lets exact zeros
        // pass when the threshold itself is 0, as for a zero matrix.
        for (; l > 0 && !(std::abs(e_[l]) <= eps); --l)
            if (std::abs(q_[l - 1]) <= eps) {
                cancel(l, k, eps);
                break;
            }
        return l;
    }

    /// Rotates away what stands beside a value that is zero.
    void cancel(int l, int k, double eps) {
        // With this start the first pass moves all of e_[l] into f and leaves 0 there. Each
        // rotation then absorbs f into q_[i] and passes a remainder on to the next column, until
        // it is negligible or the block ends.
        double cosine = 0, sine = 1;
        for (int i = l; i <= k; ++i) {
            const double f = sine * e_[i];
            e_[i] *= cosine;
            if (std::abs(f) <= eps) break;
            const Rotation rotation(q_[i], -f);
            q_[i] = rotation.length;
            cosine = rotation.cosine;
            sine = rotation.sine;
            if (hasU_) rotation.columns(u_, m_, l - 1, i);
        }
    }

    /// The shift that makes the block's last value converge fast.
    double shifted(int l, int k) const {
        const double x = q_[l], y = q_[k - 1], z = q_[k], g = e_[k - 1], h = e_[k];
        const double f = ((y - z) * (y + z) + (g - h) * (g + h)) / (2 * h * y);
        const double root = std::hypot(f, 1);
        // The root gets the sign of f, so the inner divisor is never smaller than 1 in magnitude.
        return ((x - z) * (x + z) + h * (y / (f < 0 ? f - root : f + root) - h)) / x;
    }

    // One implicit QR step. The first right rotation comes from the shift and puts an element
    // below the diagonal; the left rotation removes it but creates one beyond the superdiagonal,
    // which the next right rotation removes, and so on down to k. The same rotations go into v_
    // and u_, so their product with the values is preserved.
    void sweep(int l, int k) {
        double f = shifted(l, k), x = q_[l], cosine = 1, sine = 1;
        for (int i = l + 1; i <= k; ++i) {
            double g = cosine * e_[i], h = sine * e_[i], y = q_[i];
            const Rotation right(f, h);
            e_[i - 1] = right.length;
            f = x;
            right(f, g);
            h = y * right.sine;
            y *= right.cosine;
            if (hasV_) right.columns(v_, n_, i - 1, i);
            const Rotation left(f, h);
            q_[i - 1] = left.length;
            f = g;
            x = y;
            left(f, x);
            if (hasU_) left.columns(u_, m_, i - 1, i);
            cosine = left.cosine;
            sine = left.sine;
        }
        // The first pass stored the length of the shift's rotation here, which is no element of
        // the matrix. The block starts at l, so nothing stands beside its first value.
        e_[l] = 0;
        e_[k] = f;
        q_[k] = x;
    }

    void dumpU(const char* label) const { dump(label, u_.values, n_, m_); }
    void dump(const char* label, const double* values, int columns, int rows) const {
        if (isDumped_) parray(label, values, columns, rows);
    }

    int m_, n_;
    Matrix u_, v_;
    double *q_, *e_;
    bool hasV_, hasU_, isDumped_;
};

}  // namespace

int svd(const double* a, int m, int n, double* u, double* q, double* v, double eps, int flags,
        double* e) {
    if (m < n) return -1;
    std::copy_n(a, static_cast<long>(m) * n, u);
    Decomposition decomposition(m, n, u, q, v, flags, e);
    const double largest = decomposition.makeBidiagonal(eps);
    decomposition.accumulate();
    // The relative precision becomes an absolute threshold by the size of the bidiagonal matrix.
    // After a result of 1 the arrays hold an unfinished decomposition.
    return decomposition.makeDiagonal(eps * largest) ? 0 : 1;
}

void parray(const char* label, const double* values, int ncols, int nrows) {
    zovtaq_chat(6, " %s\n", label);
    for (int row = 0; row < std::min(nrows, 2); ++row) {
        for (int column = 0; column < std::min(ncols, 2); ++column)
            zovtaq_chat(6, "%.2f ", *values++);
        zovtaq_chat(6, "\n");
    }
}
