/*
 * Checks the transforms against slow direct sums. For lines, a table pairs each transform with the
 * weight of every input value in every result, and one loop runs them all over many lengths. Real
 * planes are compared with double sums and sent back again, the other planes with line transforms
 * of their rows and then their columns. The last tests pin down the table layout and rebuild a
 * complex transform from its steps. Nearly everything is a template over the precision, reaching
 * the library through a set of function pointers for each type. Tables start zeroed and are shared
 * between calls, so reuse is tested too.
 */
#include "quorfen.h"

#include <algorithm>
#include <cmath>
#include <gmock/gmock.h>
#include <string>
#include <vector>

using testing::DoubleNear;
using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::Pointwise;

namespace {

// Angles are reduced as whole numbers, in parts of a turn.
double cosine(long part, long turn) { return std::cos(2 * M_PI * (part % turn) / turn); }
double sine(long part, long turn) { return std::sin(2 * M_PI * (part % turn) / turn); }

// Places count single values, even ones real and odd ones imaginary, so equal parity takes the
// cosine and mixed parity the sine. An imaginary input adds to a real result with the opposite
// sign, as i times i is -1. With n = 8, in = 2 and out = 3, part is 1 of 4, a quarter turn, and
// the weight is sign.
double complexWeight(long in, long out, long n, int sign) {
    const long part = (in / 2) * (out / 2), turn = n / 2;
    if (in % 2 == out % 2) return cosine(part, turn);
    return (out % 2 ? sign : -sign) * sine(part, turn);
}
// Place 1 holds the cosine sum of k = n / 2, where cos(pi j) is 1 for even j and -1 for odd j. The
// sine of k = 0, which would belong there, is zero anyway.
double realWeight(long in, long out, long n) {
    if (out == 1) return in % 2 ? -1 : 1;
    return out % 2 ? sine(in * (out / 2), n) : cosine(in * (out / 2), n);
}
// The forward weights with in and out exchanged. Places 0 and 1 count half because their
// frequencies occur once in the full spectrum, while the others each stand for a mirrored pair as
// well.
double backwardWeight(long in, long out, long n) {
    return realWeight(out, in, n) * (in < 2 ? 0.5 : 1);
}

template <typename T>
struct Functions {
    void (*cdft)(int, int, T*, int*, T*);
    void (*rdft)(int, int, T*, int*, T*);
    void (*ddct)(int, int, T*, int*, T*);
    void (*ddst)(int, int, T*, int*, T*);
    void (*dfct)(int, T*, T*, int*, T*);
    void (*dfst)(int, T*, T*, int*, T*);
    void (*cdft2d)(int, int, int, T**, T*, int*, T*);
    void (*rdft2d)(int, int, int, T**, T*, int*, T*);
    void (*rdft2dsort)(int, int, int, T**);
    void (*ddct2d)(int, int, int, T**, T*, int*, T*);
    void (*ddst2d)(int, int, int, T**, T*, int*, T*);
};
// Only the two specializations below hold functions; for another type all pointers would be null.
template <typename T>
const Functions<T> family{};
// The order must match the fields of Functions. Many of them share a type, so the compiler would
// accept a swapped pair.
template <>
const Functions<double> family<double>{cdft,   rdft,   ddct,       ddst,   dfct,  dfst,
                                       cdft2d, rdft2d, rdft2dsort, ddct2d, ddst2d};
template <>
const Functions<float> family<float>{scdft,   srdft,   sddct,       sddst,   sdfct,  sdfst,
                                     scdft2d, srdft2d, srdft2dsort, sddct2d, sddst2d};

/// A transform as the weight of each input value in each result.
template <typename T>
struct Transform {
    const char* name;
    // One signature for all, so that a single loop can run them; the lambdas drop work where the
    // transform takes none.
    void (*run)(int n, T* a, T* work, int* itab, T* wtab);
    double (*weight)(long in, long out, long n);
    // Values beyond n that the transform reads and writes: 1 for dfct, which works on n + 1.
    int extraValues = 0;
};

// The weights give angles as whole parts of a turn: pi j (k + 1/2) / n is j (2 k + 1) parts of 4
// n. For ddst, place 0 on the side without the half counts as n.
template <typename T>
const Transform<T> transforms[] = {
    {"cdft forward", [](int n, T* a, T*, int* i, T* w) { family<T>.cdft(n, 1, a, i, w); },
     [](long in, long out, long n) { return complexWeight(in, out, n, 1); }},
    {"cdft backward", [](int n, T* a, T*, int* i, T* w) { family<T>.cdft(n, -1, a, i, w); },
     [](long in, long out, long n) { return complexWeight(in, out, n, -1); }},
    {"rdft forward", [](int n, T* a, T*, int* i, T* w) { family<T>.rdft(n, 1, a, i, w); },
     realWeight},
    {"rdft backward", [](int n, T* a, T*, int* i, T* w) { family<T>.rdft(n, -1, a, i, w); },
     backwardWeight},
    {"ddct forward", [](int n, T* a, T*, int* i, T* w) { family<T>.ddct(n, 1, a, i, w); },
     [](long in, long out, long n) { return cosine(in * (2 * out + 1), 4 * n); }},
    {"ddct backward", [](int n, T* a, T*, int* i, T* w) { family<T>.ddct(n, -1, a, i, w); },
     [](long in, long out, long n) { return cosine((2 * in + 1) * out, 4 * n); }},
    {"ddst forward", [](int n, T* a, T*, int* i, T* w) { family<T>.ddst(n, 1, a, i, w); },
     [](long in, long out, long n) { return sine((in ? in : n) * (2 * out + 1), 4 * n); }},
    {"ddst backward", [](int n, T* a, T*, int* i, T* w) { family<T>.ddst(n, -1, a, i, w); },
     [](long in, long out, long n) { return sine((2 * in + 1) * (out ? out : n), 4 * n); }},
    {"dfct", [](int n, T* a, T* work, int* i, T* w) { family<T>.dfct(n, a, work, i, w); },
     [](long in, long out, long n) { return cosine(in * out, 2 * n); }, 1},
    {"dfst", [](int n, T* a, T* work, int* i, T* w) { family<T>.dfst(n, a, work, i, w); },
     [](long in, long out, long n) { return sine(in * out, 2 * n); }},
};

// Scattered but repeatable values from -0.4 to below 0.6, so two calls with the same count give
// equal data. Place 1 gets 828 / 1013 - 0.4, about 0.417.
template <typename T>
std::vector<T> someValues(int count) {
    std::vector<T> values(count);
    for (int j = 0; j < count; ++j) values[j] = j * 7919 % 1013 / 1013. - 0.4;
    return values;
}

/// Tables for n values, as long as the longest transform needs.
template <typename T>
struct Tables {
    // Both vectors start as zeros, which provides the itab[0] = 0 that the first transform relies
    // on.
    explicit Tables(int n) : itab(2 + std::sqrt(n / 2)), wtab(5 * n / 4 + 1) {}
    std::vector<int> itab;
    std::vector<T> wtab;
};

/// The largest difference from the sums, in parts of the largest of them. Of long transforms only
/// some of the results are compared.
template <typename T>
double worstError(const Transform<T>& transform, int n, Tables<T>& tables) {
    const std::vector<T> data = someValues<T>(n + transform.extraValues);
    std::vector<T> result = data, work(n / 2 + 1);
    transform.run(n, result.data(), work.data(), tables.itab.data(), tables.wtab.data());
    double error = 0, largest = 0;
    // Below 128 every result is compared. At 8192 the step is 65, and being odd it still visits
    // even and odd places in turn.
    for (std::size_t out = 0; out < data.size(); out += 1 + n / 128) {
        double sum = 0;
        for (std::size_t in = 0; in < data.size(); ++in)
            sum += data[in] * transform.weight(in, out, n);
        error = std::max(error, std::abs(sum - result[out]));
        largest = std::max(largest, std::abs(sum));
    }
    return error / largest;
}

template <typename T>
void compareAllWithSums(double tolerance) {
    for (const Transform<T>& transform : transforms<T>)
        for (int n = 2; n <= 8192; n *= 2) {
            // This length has a test of its own, OfTwoSinesClearTheFirstPlace.
            if (n == 2 && std::string(transform.name) == "dfst") continue;
            SCOPED_TRACE(transform.name + (" of " + std::to_string(n)));
            Tables<T> exact(n), longer(4 * n);
            EXPECT_LT(worstError(transform, n, exact), tolerance);
            std::vector<T> other(4 * n + 1), work(2 * n + 1);
            // The transform of zeros serves only to build tables for four times the length. The
            // shorter one must then give correct results with them and leave them unchanged.
            transform.run(4 * n, other.data(), work.data(), longer.itab.data(), longer.wtab.data());
            const Tables<T> before = longer;
            EXPECT_LT(worstError(transform, n, longer), tolerance);
            EXPECT_EQ(longer.itab, before.itab);
            EXPECT_EQ(longer.wtab, before.wtab);
        }
}

template <typename T>
struct Plane {
    // Members are initialized in the order of their declaration, so width has to stay before
    // values. room is spare space at the end of each row.
    Plane(int rows, int columns, int room)
        : width(columns + room), values(someValues<T>(rows * width)) {
        for (int i = 0; i < rows; ++i) pointers.push_back(&values[i * width]);
    }
    // A copy would have pointers into the values of the original.
    Plane(const Plane&) = delete;
    int width;
    std::vector<T> values;
    std::vector<T*> pointers;
};

template <typename T>
void compareRealPlaneWithSums(int rows, int columns) {
    // The two spare values in a row are what rdft2dsort needs for l = columns / 2.
    Plane<T> plane(rows, columns, 2);
    const std::vector<T> data = plane.values;
    Tables<T> tables(std::max(2 * rows, columns));
    int* itab = tables.itab.data();
    T *wtab = tables.wtab.data(), **a = plane.pointers.data();
    family<T>.rdft2d(rows, columns, 1, a, nullptr, itab, wtab);
    family<T>.rdft2dsort(rows, columns, 1, a);
    for (int k = 0; k < rows; ++k)
        for (int l = 0; l <= columns / 2; ++l) {
            double cosines = 0, sines = 0;
            for (int i = 0; i < rows; ++i)
                for (int j = 0; j < columns; ++j) {
                    // Both angles are brought to the common turn of rows * columns. For 2 x 8 with
                    // i = k = 1 and j = 0, part is 8 of 16, half a turn.
                    const long part = i * k * columns + j * l * rows, turn = rows * columns;
                    cosines += data[i * plane.width + j] * cosine(part, turn);
                    sines += data[i * plane.width + j] * sine(part, turn);
                }
            EXPECT_NEAR(a[k][2 * l], cosines, 2e-5) << k << ", " << l;
            EXPECT_NEAR(a[k][2 * l + 1], sines, 2e-5) << k << ", " << l;
        }
    // The way back passes its own work, while the forward call passed null, so both ways of
    // providing memory run. The order of the rows must be undone before the backward transform.
    std::vector<T> work(8 * rows);
    family<T>.rdft2dsort(rows, columns, -1, a);
    family<T>.rdft2d(rows, columns, -1, a, work.data(), itab, wtab);
    for (int i = 0; i < rows; ++i)
        for (int j = 0; j < columns; ++j)
            EXPECT_NEAR(a[i][j] * 2 / (rows * columns), data[i * plane.width + j], 1e-6);
}

/// Whether a transform of rows and columns is that of each row, then of each column.
template <typename T, typename Line, typename Whole>
void comparePlaneWithLines(int rows, int columns, int parts, Line line, Whole whole) {
    // Both planes start with the same data. parts is the number of values that belong together: 2
    // for complex numbers, whose columns are moved in pairs, and 1 for real ones.
    Plane<T> plane(rows, columns, 0), expected(rows, columns, 0);
    Tables<T> tables(2 * std::max(rows, columns));
    int* itab = tables.itab.data();
    T* wtab = tables.wtab.data();
    for (T* row : expected.pointers) line(columns, 1, row, itab, wtab);
    for (int j = 0; j < columns; j += parts) {
        std::vector<T> column;
        for (T* row : expected.pointers) column.insert(column.end(), row + j, row + j + parts);
        line(parts * rows, 1, column.data(), itab, wtab);
        for (int i = 0; i < rows; ++i)
            std::copy_n(&column[parts * i], parts, expected.pointers[i] + j);
    }
    whole(rows, columns, 1, plane.pointers.data(), nullptr, itab, wtab);
    // Equality is exact, so the lines must run in the same order as in the plane, rows first;
    // another order could round differently.
    EXPECT_EQ(plane.values, expected.values) << rows << " x " << columns;
}

template <typename T>
void comparePlanes() {
    const struct {
        int rows, columns;
    } sizes[] = {{2, 2}, {8, 2}, {2, 8}, {4, 4}, {16, 32}, {32, 8}};
    compareRealPlaneWithSums<T>(1, 8);  // the others need two rows
    for (const auto& [rows, columns] : sizes) {
        SCOPED_TRACE(std::to_string(rows) + " x " + std::to_string(columns));
        compareRealPlaneWithSums<T>(rows, columns);
        comparePlaneWithLines<T>(rows, columns, 2, family<T>.cdft, family<T>.cdft2d);
        comparePlaneWithLines<T>(rows, columns, 1, family<T>.ddct, family<T>.ddct2d);
        comparePlaneWithLines<T>(rows, columns, 1, family<T>.ddst, family<T>.ddst2d);
    }
}

}  // namespace

TEST(Transforms, AgreeWithTheSums) { compareAllWithSums<double>(1e-13); }

TEST(Transforms, AgreeWithTheSumsInSinglePrecision) { compareAllWithSums<float>(1e-6); }

TEST(Transforms, OfPlanesAgreeWithSumsAndLines) {
    comparePlanes<double>();
    comparePlanes<float>();
}

// The only sum left is a[1] sin(pi / 2), so 3 stays, and the 5 in place 0 must not survive.
TEST(Transforms, OfTwoSinesClearTheFirstPlace) {
    double a[] = {5, 3}, work[1], wtab[2];
    int itab[4] = {0};
    dfst(2, a, work, itab, wtab);
    EXPECT_THAT(a, ElementsAre(0, 3));
}

TEST(Tables, HoldTheirSubtablesOneBehindTheOther) {
    int itab[16] = {0};
    double wtab[8] = {};
    makewt(8, itab, wtab);
    // A sub-table of 4 entries, then one of 2 that begins 4 before the end; the last two places
    // are never written.
    const double expected[] = {1, M_SQRT1_2, std::cos(M_PI / 8), std::sin(M_PI / 8), 1, M_SQRT1_2,
                               0, 0};
    EXPECT_THAT(wtab, Pointwise(DoubleNear(1e-16), expected));
    makeipt(256, itab);
    // Entries 0 and 1 are lengths, so the offsets start at 2, in groups of 2, 4 and 8. In the
    // group from 4, k = 1 reversed in two bits is 2, giving 32 * 2 = 64.
    EXPECT_THAT(std::vector(itab + 2, itab + 16),
                ElementsAreArray({0, 16, 0, 64, 32, 96, 0, 256, 128, 384, 64, 320, 192, 448}));
}

TEST(Steps, MakeUpTheTransform) {
    const struct {
        int n;
        void (*finish)(int n, double* a, int ntw, double* wtab);
    } cases[] = {
        {128, cftfx41},
        {512, [](int n, double* a, int ntw, double* wtab) { cftleaf(n, 1, a, ntw, wtab); }},
        {4096, cftrec4},
    };
    for (const auto& [n, finish] : cases) {
        Tables<double> tables(n);
        int* itab = tables.itab.data();
        double* wtab = tables.wtab.data();
        std::vector<double> whole = someValues<double>(n), steps = whole;
        cdft(n, -1, whole.data(), itab, wtab);
        // Needs the tables that cdft has just built. The sub-table wanted has n / 8 entries and so
        // begins n / 4 before the end of the chain.
        cftb1st(n, steps.data(), wtab + itab[0] - n / 4);
        finish(n, steps.data(), itab[0], wtab);
        // Reordering comes last, since the blocks leave their results in bit-reversed places.
        bitrv2conj(n, itab, steps.data());
        EXPECT_EQ(steps, whole) << n;
    }
}
