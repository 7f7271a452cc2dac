/*
 * Convolves images by multiplying their Fourier transforms, and offers the transforms themselves
 * to callers whose arrays count from 1. fftcnv and kzhcnv copy their input into Image objects and
 * pass these to convolve, which transforms both, multiplies them, transforms back and shifts the
 * result into place. As the work is done on copies, the output may overwrite the input. fft2d runs
 * one transform through the same Image, while fourn_dbl goes through its dimensions line by line.
 */
#include "convolution.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "fft/twodimensions.h"
#include "gasresponse.h"

namespace {

/// What the transforms of up to so many values keep between the calls.
struct Tables {
    explicit Tables(std::size_t longest)
        : places(8 + static_cast<std::size_t>(std::sqrt(longest))), factors(longest) {}
    std::vector<int> places;
    std::vector<double> factors;
};

/// An image with room for two more values in each row.
class Image {
public:
    // A real row of 8 values has the complex frequencies 0 to 4, which take 10 numbers, hence the
    // two more. All values start at zero, and fillKernel relies on this.
    Image(int rows, int columns)
        : rows_(rows),
          columns_(columns),
          values_(static_cast<std::size_t>(rows) * (columns + 2)),
          pointers_(rows) {
        for (int i = 0; i < rows; ++i) pointers_[i] = &values_[std::size_t(i) * (columns + 2)];
    }
    // pointers_ lead into the values_ of the same object, so those of a copy would still lead into
    // the original.
    Image(const Image&) = delete;
    Image& operator=(const Image&) = delete;

    double* operator[](int row) { return pointers_[row]; }

    /// Each row then holds the complex values of the column frequencies 0 to columns / 2.
    void transform() {
        // Sorting turns the packed result into the layout described above. It therefore follows
        // the forward transform and precedes the one back.
        run(1);
        fft::sortReal2d(rows_, columns_, 1, pointers_.data());
    }
    /// Gives the data times rows * columns / 2.
    void transformBack() {
        fft::sortReal2d(rows_, columns_, -1, pointers_.data());
        run(-1);
    }

private:
    void run(int direction) {
        std::vector<double> work(8 * pointers_.size());
        Tables tables(std::max(2 * rows_, columns_) + std::size_t(columns_));
        fft::transformReal2d(rows_, columns_, direction, pointers_.data(), work.data(),
                             tables.places.data(), tables.factors.data());
    }

    int rows_, columns_;
    std::vector<double> values_;
    std::vector<double*> pointers_;
};

[[noreturn]] void stop(const char* message) {
    std::puts(message);
    std::exit(1);
}

void requireSides(int rows, int columns) {
    // The first test refuses 1, although it is a power of 2, and negative sides. The lowest int
    // would otherwise pass, as it has a single bit once it is unsigned.
    for (const int side : {rows, columns})
        if (side < 2 || !std::has_single_bit(static_cast<unsigned>(side)))
            stop("fftcnv(): input image sizes must be powers of 2 !");
}

/// Multiplies the spectra, with the factor that the way back needs.
void multiply(Image& a, Image& b, int rows, int columns) {
    // transformBack multiplies by rows * columns / 2, which is 16 for 4 x 8, and the factor is 2 /
    // 4 / 8 = 1 / 16. Starting from a floating-point 2 avoids the integer product.
    const double factor = 2. / rows / columns;
    for (int i = 0; i < rows; ++i) {
        // j steps over pairs of real and imaginary part, and reaches columns itself for the
        // highest frequency.
        for (int j = 0; j <= columns; j += 2) {
            const double re = a[i][j] * b[i][j] - a[i][j + 1] * b[i][j + 1],
                         im = a[i][j] * b[i][j + 1] + a[i][j + 1] * b[i][j];
            a[i][j] = factor * re;
            a[i][j + 1] = factor * im;
        }
    }
}

/// Convolves a with b; both change. Rows and columns count from the middle of b.
template <typename Store>
void convolve(Image& a, Image& b, int rows, int columns, Store store) {
    a.transform();
    b.transform();
    multiply(a, b, rows, columns);
    a.transformBack();
    // With 8 rows the middle of b is index 3. A point in row 5 of a and one in the middle of b
    // meet in row (5 + 3) % 8 = 0 of the product, and this is the row that goes to row 5 of the
    // result.
    for (int i = 0; i < rows; ++i)
        for (int j = 0; j < columns; ++j)
            store(i, j, a[(i + rows / 2 - 1) % rows][(j + columns / 2 - 1) % columns]);
}

/// How far from its centre the image of a point is worth computing, in pixels below most.
int reach(double energy, double pixel, int most) {
    constexpr double negligible = 1e-16;
    // The search follows one axis, and fillKernel uses the result for both. It gives at least 1,
    // even for a most of 1, so fillKernel still has to cut it to the image.
    int reached = 1;
    while (reached < most - 1 && kzh_psf(0, 0, energy, 0, reached * pixel) >= negligible) ++reached;
    return reached;
}

/// The image of a point, for a total of 1.
void fillKernel(Image& kernel, int rows, int columns, double energy, double pixel) {
    // With 8 rows the centre is index 3 and the reach is at most 3. Rows 0 to 6 can be filled and
    // row 7 stays zero, so the kernel extends equally far to both sides.
    const int row = rows / 2 - 1, column = columns / 2 - 1;
    const int reached = reach(energy, pixel, std::max(rows, columns) / 2);
    const int rowReach = std::min(reached, row), columnReach = std::min(reached, column);
    double sum = 0;
    for (int k = -rowReach; k <= rowReach; ++k)
        for (int l = -columnReach; l <= columnReach; ++l)
            sum += kernel[row + k][column + l] = kzh_psf(0, 0, energy, k * pixel, l * pixel);
    // The negated test catches NaN as well as zero, before the sum becomes a divisor.
    if (!(sum > 0)) stop("kzhcnv(): the gas imager has no image at this energy");
    for (int i = 0; i < rows; ++i)
        for (int j = 0; j < columns; ++j) kernel[i][j] /= sum;
}

}  // namespace

void fourn_dbl(double* data, const unsigned long* nn, int ndim, int isign) {
    std::size_t total = 1;
    for (int dimension = 1; dimension <= ndim; ++dimension) total *= nn[dimension];
    double* const values = data + 1;
    std::size_t distance = 1;
    // distance is the step between neighbours of this dimension, counted in complex values. For 2
    // x 4 it is 1 in the last dimension and then 4 in the first. The loop's own step also runs
    // after a continue, so sides of 1 are passed over without losing count.
    for (int dimension = ndim; dimension > 0; distance *= nn[dimension--]) {
        const std::size_t length = nn[dimension];
        if (length < 2) continue;
        Tables tables(2 * length);
        std::vector<double> line(2 * length);
        for (std::size_t first = 0; first < total; ++first) {
            // Keeps the starts of lines, where the index in this dimension is 0: with distance 4
            // and length 2, the values 0 to 3 pass, and 4 to 7 belong to lines that begin there.
            if (first / distance % length != 0) continue;
            const auto at = [&](std::size_t i) { return values + 2 * (first + i * distance); };
            for (std::size_t i = 0; i < length; ++i) std::copy_n(at(i), 2, &line[2 * i]);
            fft::transformComplex(static_cast<int>(2 * length), isign, line.data(),
                                  tables.places.data(), tables.factors.data());
            for (std::size_t i = 0; i < length; ++i) std::copy_n(&line[2 * i], 2, at(i));
        }
    }
}

void fft2d(double** data, double* speq, unsigned long nrows, unsigned long ncols, int isign) {
    const int rows = static_cast<int>(nrows), columns = static_cast<int>(ncols);
    Image image(rows, columns);
    // speq holds one complex value for each row, that of the highest column frequency. The forward
    // transform writes it and the way back reads it. Sides are not checked here.
    const bool isForward = isign > 0;
    for (int i = 0; i < rows; ++i) {
        std::copy_n(data[i + 1] + 1, columns, image[i]);
        if (!isForward) std::copy_n(speq + 1 + 2 * i, 2, image[i] + columns);
    }
    isForward ? image.transform() : image.transformBack();
    for (int i = 0; i < rows; ++i) {
        std::copy_n(image[i], columns, data[i + 1] + 1);
        if (isForward) std::copy_n(image[i] + columns, 2, speq + 1 + 2 * i);
    }
}

void fftcnv(double** a, double** b, int nrows, int ncols, double** out) {
    requireSides(nrows, ncols);
    Image first(nrows, ncols), second(nrows, ncols);
    for (int i = 0; i < nrows; ++i) {
        std::copy_n(a[i + 1] + 1, ncols, first[i]);
        std::copy_n(b[i + 1] + 1, ncols, second[i]);
    }
    convolve(first, second, nrows, ncols,
             [&](int i, int j, double value) { out[i + 1][j + 1] = value; });
}

void kzhcnv(int nrows, int ncols, double* image, double energy, double pixel, double) {
    requireSides(nrows, ncols);
    Image kernel(nrows, ncols), blurred(nrows, ncols);
    fillKernel(kernel, nrows, ncols, energy, pixel);
    const auto pixelAt = [&](int i, int j) -> double& {
        return image[i + static_cast<std::ptrdiff_t>(j) * nrows];
    };
    for (int i = 0; i < nrows; ++i)
        for (int j = 0; j < ncols; ++j) blurred[i][j] = pixelAt(i, j);
    // The kernel takes the first place and the image the second. Convolution gives the same for
    // both orders, and the shift in convolve still removes the kernel's centre, which lies at the
    // index it assumes.
    convolve(kernel, blurred, nrows, ncols,
             [&](int i, int j, double value) { pixelAt(i, j) = value; });
}

void kzhcnv_(const double* energy, const int* nrows, const int* ncols, double* image,
             const double* pixel, const double* unused) {
    // The last pointer is read although its value has no effect, so it must be valid.
    kzhcnv(*nrows, *ncols, image, *energy, *pixel, *unused);
}
