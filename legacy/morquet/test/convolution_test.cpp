/*
 * Checks the Fourier transforms and the convolution against sums written out directly, the blur by
 * its symmetry, and the array helpers by where their cells lie. The numeric tests fill 1-based
 * matrices from one formula, so that expected values can be computed again after a call has
 * overwritten its input. Calls that must refuse their arguments end the process and therefore run
 * as death tests.
 */
#include "convolution.h"

#include <gmock/gmock.h>

#include <cmath>
#include <complex>
#include <numbers>
#include <vector>

#include "arrays.h"

using testing::Each;
using testing::ExitedWithCode;

namespace {

constexpr int rows = 8, columns = 16;

double sample(int i, int j) { return std::sin(3.7 * i * i + 1.3 * j) + 0.1 * j; }

/// A matrix of samples, released with the object.
struct Matrix {
    Matrix() {
        for (int i = 1; i <= rows; ++i)
            for (int j = 1; j <= columns; ++j) values[i][j] = sample(i, j);
    }
    ~Matrix() { free_dmatrix(values, 1, rows, 1, columns); }
    // A copy would hold the same pointer, and the second destructor would release it again.
    Matrix(const Matrix&) = delete;
    Matrix& operator=(const Matrix&) = delete;

    double** values = dmatrix(1, rows, 1, columns);
};

std::complex<double> turned(double turns) { return std::polar(1., 2 * std::numbers::pi * turns); }

}  // namespace

TEST(Fourier, TransformsRealImagesAndBack) {
    Matrix image;
    // Two numbers per row, counted from 1, for the column frequency that finds no room in the
    // image.
    std::vector<double> last(2 * rows + 1);
    fft2d(image.values, last.data(), rows, columns, 1);
    for (int k = 0; k < rows; ++k) {
        for (int l = 0; l <= columns / 2; ++l) {
            std::complex<double> sum = 0;
            for (int i = 0; i < rows; ++i)
                for (int j = 0; j < columns; ++j)
                    sum += sample(i + 1, j + 1) * turned(1. * i * k / rows + 1. * j * l / columns);
            // Frequency 7 fills columns 15 and 16. Frequency 8 would need 17 and 18, so it stands
            // in last, for row k at 2k + 1 and 2k + 2.
            const double* const found =
                l < columns / 2 ? &image.values[k + 1][2 * l + 1] : &last[2 * k + 1];
            EXPECT_NEAR(found[0], sum.real(), 1e-10) << k << ' ' << l;
            EXPECT_NEAR(found[1], sum.imag(), 1e-10) << k << ' ' << l;
        }
    }
    // The way back is not scaled: the input returns multiplied by 8 * 16 / 2 = 64.
    fft2d(image.values, last.data(), rows, columns, -1);
    for (int i = 1; i <= rows; ++i)
        for (int j = 1; j <= columns; ++j)
            EXPECT_NEAR(image.values[i][j], sample(i, j) * rows * columns / 2, 1e-10);
}

TEST(Fourier, TransformsASingleRowAndBack) {
    // Element 0 is unused in both arrays. The factor is 1 * 4 / 2 = 2 here, so the first value, 2,
    // comes back as 4.
    double row[] = {0, 2, 4, 6, 8}, last[3] = {}, *rows[] = {nullptr, row};
    fft2d(rows, last, 1, 4, 1);
    fft2d(rows, last, 1, 4, -1);
    for (int i = 1; i <= 4; ++i) EXPECT_NEAR(row[i], 2 * i * 2, 1e-10);
}

TEST(Fourier, TransformsComplexDataOfSeveralDimensions) {
    const unsigned long sizes[] = {0, 2, 4, 8};
    std::vector<double> data(2 * 64 + 1);
    const auto original = [](int n) { return std::complex(sample(n, 1), sample(n, 2)); };
    for (int n = 0; n < 64; ++n) {
        data[2 * n + 1] = original(n).real();
        data[2 * n + 2] = original(n).imag();
    }
    fourn_dbl(data.data(), sizes, 3, -1);
    for (const int k : {0, 1, 13, 37, 63}) {
        std::complex<double> sum = 0;
        // The last dimension runs fastest, so n = 13 stands for (0, 1, 5). The minus sign goes
        // with direction -1.
        for (int n = 0; n < 64; ++n)
            sum += original(n) * turned(-(n / 32 * (k / 32) / 2. + n / 8 % 4 * (k / 8 % 4) / 4. +
                                          n % 8 * (k % 8) / 8.));
        EXPECT_NEAR(data[2 * k + 1], sum.real(), 1e-10) << k;
        EXPECT_NEAR(data[2 * k + 2], sum.imag(), 1e-10) << k;
    }
}

TEST(Convolution, GoesOnAtTheOppositeEdge) {
    const Matrix a, out;
    Matrix b;
    for (int i = 1; i <= rows; ++i)
        for (int j = 1; j <= columns; ++j) b.values[i][j] = 1. / (i + j);
    fftcnv(a.values, b.values, rows, columns, out.values);
    for (int r = 0; r < rows; ++r) {
        for (int c = 0; c < columns; ++c) {
            double sum = 0;
            for (int i = 0; i < rows; ++i)
                for (int j = 0; j < columns; ++j) {
                    // The kernel's centre is its zero-based cell (3, 7), met where i = r and j =
                    // c. Adding a whole side before % keeps the index from going negative: r = 0
                    // and i = 7 give (-7 + 3 + 8) % 8 = 4.
                    const int k = (r - i + rows / 2 - 1 + rows) % rows,
                              l = (c - j + columns / 2 - 1 + columns) % columns;
                    sum += sample(i + 1, j + 1) / (k + l + 2);
                }
            EXPECT_NEAR(out.values[r + 1][c + 1], sum, 1e-10) << r << ' ' << c;
        }
    }
}

TEST(Convolution, BlursImages) {
    std::vector<double> flat(rows * columns, 2), point(rows * columns);
    // The weights must add up to 1 and wrap at the edges, or the flat image would change.
    kzhcnv(rows, columns, flat.data(), 2, 0.3, 0);
    EXPECT_THAT(flat, Each(testing::DoubleNear(2, 1e-12)));
    // The row index runs fastest.
    const int row = 5, column = 3;
    point[row + column * rows] = 1;
    const double energy = 2, pixel = 0.3, unused = 0;
    const int rowCount = rows, columnCount = columns;
    kzhcnv_(&energy, &rowCount, &columnCount, point.data(), &pixel, &unused);
    const auto at = [&](int i, int j) { return point[i + j * rows]; };
    EXPECT_GT(at(row, column), at(row + 1, column));
    EXPECT_NEAR(at(row + 1, column), at(row, column - 1), 1e-12);
    EXPECT_GT(at(row + 1, column), 0.01);
    // Row 5 + 3 is row 0 again, which must get as much as row 2 on the other side.
    EXPECT_NEAR(at((row + 3) % rows, column), at(row - 3, column), 1e-12);
}

TEST(Convolution, RefusesSidesAndEnergiesItCannotTake) {
    std::vector<double> image(64);
    // The call runs in a child process, so its exit does not end the tests.
    for (const int side : {1, 6, 0})
        EXPECT_EXIT(kzhcnv(side, 8, image.data(), 2, 0.3, 0), ExitedWithCode(1), "");
    EXPECT_EXIT(kzhcnv(8, 8, image.data(), 20, 0.3, 0), ExitedWithCode(1), "");
}

TEST(Arrays, TakeTheirCallersIndices) {
    double** const m = dmatrix(-1, 1, 5, 8);
    m[-1][8] = 1;
    EXPECT_EQ(&m[0][5], &m[-1][8] + 1);
    EXPECT_EQ(m[1][8], 0);
    double** const part = dsubmatrix(m, 0, 1, 6, 7, 1, 1);
    part[2][1] = 3;
    EXPECT_EQ(m[1][6], 3);
    // The part has its own row pointers but shares the cells of m, so both need releasing.
    free_dsubmatrix(part, 1, 2, 1, 2);
    free_dmatrix(m, -1, 1, 5, 8);

    float*** const t = f3tensor(1, 2, 0, 2, -3, 0);
    t[2][2][0] = 5;
    // The 2 * 3 * 4 cells form one block, in which [2][2][0] comes 12 + 8 + 3 = 23 behind the
    // first.
    EXPECT_EQ((&t[1][0][-3])[23], 5);
    free_f3tensor(t, 1, 2, 0, 2, -3, 0);

    float values[] = {0, 1, 2, 3, 4, 5};
    float** const view = convert_matrix(values, 1, 2, 1, 3);
    EXPECT_EQ(view[2][1], 3);
    free_convert_matrix(view, 1, 2, 1, 3);

    unsigned char* const bytes = cvector(100, 101);
    bytes[100] = bytes[101] = 7;
    free_cvector(bytes, 100, 101);
    // About 2^80 cells exceed a 64-bit size. A plain product would wrap to 2^41 + 1, so a wrong
    // size must not pass for a small request.
    EXPECT_EXIT(dmatrix(0, 1L << 40, 0, 1L << 40), ExitedWithCode(1),
                "Numerical Recipes run-time error...\nallocation failure 2 in dmatrix\\(\\)\n");
}
