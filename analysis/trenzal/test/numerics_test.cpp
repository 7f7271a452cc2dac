// Expected values come from numpy and scipy.
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>

#include "testing/captured.h"
#include "trenzal/hermite.h"
#include "trenzal/leastsquares.h"
#include "trenzal/linearsystems.h"
#include "trenzal/numericalmessages.h"
#include "trenzal/polynomialfit.h"

using testing::DoubleNear;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pointwise;

namespace {

/// 3 exp(-0.4 t) with some noise.
constexpr double decay[] = {3.1,        1.96096014, 1.36798689, 0.87358264, 0.64568955,
                            0.41600585, 0.25215386, 0.21243019, 0.11228661, 0.10197117};
// Counts the calls of exponential by flag; fitDecay sets them to 0, so they tell of the last fit
// only.
int calls[4];

// The model is x[0] * exp(-x[1] * t) with t = 0, 1, 2 and so on. Flag 1 asks for the residuals, 2
// for all derivatives, 3 for the derivatives of a single residual.
void exponential(int* flag, const int* m, const int*, const double* x, double* f, double* a,
                 const int* k) {
    ++calls[*flag];
    for (int i = 0; i < *m; ++i) {
        const double value = std::exp(-x[1] * i);
        if (*flag == 1) f[i] = x[0] * value - decay[i];
        if (*flag == 2) {
            // Derivatives are stored by columns, and *k is the length of a column: those by x[0]
            // come first, those by x[1] begin at a[*k].
            a[i] = value;
            a[i + *k] = -x[0] * i * value;
        }
        // Here *k is the number of the wanted row, counted from 1, and a takes just its two
        // derivatives.
        if (*flag == 3 && i == *k - 1) {
            a[0] = value;
            a[1] = -x[0] * i * value;
        }
    }
}

void interrupt(int* flag, const int*, const int*, const double*, double*, double*, const int*) {
    *flag = -7;
}

/// The logarithm of a negative number, whose derivatives may yet be known.
void notANumber(int* flag, const int* m, const int* n, const double*, double* f, double* a,
                const int* k) {
    // Only the residuals are NAN. The derivatives stay finite, so the solver meets NAN through f
    // alone unless it forms differences itself.
    if (*flag == 1) std::fill_n(f, *m, NAN);
    if (*flag == 2) std::fill_n(a, *k * *n, 0.0);
    if (*flag == 3) std::fill_n(a, *n, 1.0);
}

// The status starts with a value that no test expects, and x with the point where the search
// begins, so an unchanged x shows that no step was taken.
struct Fit {
    int status = -99;
    double x[2] = {1, 1};
    std::string message;
};

Fit fitDecay(int option, LeastSquaresFunctions functions = exponential, double tolerance = 1e-12,
             int m = 10) {
    // Option 3 keeps an n by n triangle instead of all derivatives: for n = 2 and m = 10 it needs
    // 2 * 7 + 10 = 24 elements, the others 2 * 15 + 10 = 40.
    const int n = 2, print = 0, length = option == 3 ? n * (n + 5) + m : n * (m + 5) + m;
    // There is room for 10 residuals, as many as decay has, so m must not be larger.
    std::vector<double> f(10), work(std::max(length, 0));
    int permutation[2];
    Fit fit;
    std::ranges::fill(calls, 0);
    fit.message = outputOf([&] {
        dnls1e_(functions, &option, &m, &n, fit.x, f.data(), &tolerance, &print, &fit.status,
                permutation, work.data(), &length);
    });
    return fit;
}

// Runs dpolft_ when constructed and keeps the array a, from which at() evaluates the fit later.
// The member error goes in as the criterion for the degree and comes out as the error reached.
struct PolynomialFit {
    int status = 0, degree = -1;
    double error;
    std::vector<double> a, fitted;

    // The vectors are taken by value, so dpolft_ gets pointers to copies that it may change. It
    // needs 3 * (points + most + 1) elements in a, for example 27 for 6 points and degree 2.
    PolynomialFit(std::vector<double> x, std::vector<double> y, std::vector<double> w, int most,
                  double e)
        : error(e), a(3 * (x.size() + most + 1)), fitted(x.size()) {
        const int n = int(x.size());
        dpolft_(&n, x.data(), y.data(), w.data(), &most, &degree, &error, fitted.data(), &status,
                a.data());
    }

    /// The value and two derivatives.
    std::vector<double> at(int wanted, double x) {
        std::vector<double> values(3);
        const int derivatives = 2;
        dp1vlu_(&wanted, &derivatives, &x, &values[0], &values[1], a.data());
        return values;
    }
};

}  // namespace

TEST(LinearSystems, AreFactoredAndInverted) {
    // By columns, with one more element in each than the order.
    std::vector<double> a = {4, 0.5, 2, 9, -2, 3, 2, 9, 1, 7, -5, 9};
    // Columns are 4 apart but only 3 elements belong to the matrix; the nines between them must
    // survive. In the job number 11 the tens ask for the determinant and the ones for the inverse.
    const int ld = 4, n = 3, both = 11;
    int pivots[3];
    double rcond = 0, z[3], determinant[2];
    // Replaces a by its factors, which dgedi_ needs together with the pivots.
    dgeco_(a.data(), &ld, &n, pivots, &rcond, z);
    // An estimate, which can't be too small, and the vector that stands for it.
    EXPECT_GE(rcond, 0.2060200668);
    // The product of the matrix and z is written out with the original elements, since a holds the
    // factors by now. It has to precede dgedi_, which uses z as work space.
    const double image = std::abs(4 * z[0] - 2 * z[1] + z[2]) +
                         std::abs(0.5 * z[0] + 3 * z[1] + 7 * z[2]) +
                         std::abs(2 * z[0] + 2 * z[1] - 5 * z[2]);
    EXPECT_NEAR(rcond, image / 13, 1e-15);  // the norm of a is 13, that of z 1
    dgedi_(a.data(), &ld, &n, pivots, determinant, z, &both);
    // The determinant is -154, given as -1.54 times 10 to the power 2.
    EXPECT_NEAR(determinant[0], -1.54, 1e-14);
    EXPECT_EQ(determinant[1], 2);
    const double inverse[] = {0.18831169, -0.10714286, 0.03246753,  9,
                              0.05194805, 0.14285714,  0.07792208,  9,
                              0.11038961, 0.17857143,  -0.08441558, 9};
    EXPECT_THAT(a, Pointwise(DoubleNear(1e-8), inverse));
}

TEST(LinearSystems, TellWhatIsSingular) {
    // Stored by columns. The first matrix can only be factored by exchanging rows, which gives the
    // determinant its sign. The status is the number of the column whose pivot is 0: 1 for an
    // empty first column, 2 for two proportional ones. An infinite determinant must end the
    // scaling, because dividing by ten never makes it smaller.
    const struct {
        std::vector<double> a;
        int status;
        double mantissa, exponent;
    } cases[] = {
        {{0, 1, 1, 0}, 0, -1, 0},
        {{0, 0, 1, 2}, 1, 0, 0},
        {{1, 2, 2, 4}, 2, 0, 0},
        {{1000, 0, 0, 1000}, 0, 1, 6},
        {{INFINITY, 0, 0, 1}, 0, INFINITY, 0},
    };
    // Each case is copied because dgefa_ overwrites the matrix and the cases are const.
    for (auto [a, expected, mantissa, exponent] : cases) {
        const int n = 2, determinantOnly = 10;
        int pivots[2], status = -1;
        double determinant[2], work[2];
        dgefa_(a.data(), &n, &n, pivots, &status);
        // Only the determinant is asked for, since the inverse would need a division by the zero
        // pivots.
        dgedi_(a.data(), &n, &n, pivots, determinant, work, &determinantOnly);
        EXPECT_EQ(status, expected);
        EXPECT_EQ(determinant[0], mantissa);
        EXPECT_EQ(determinant[1], exponent);
    }
}

TEST(LeastSquares, FindTheSameByAllThreeWays) {
    // Option 1 forms the derivatives from differences, 2 gets them all at once and 3 row by row.
    for (const int option : {1, 2, 3}) {
        const Fit fit = fitDecay(option);
        // 1 to 3 are the ways in which dnls1e_ reports convergence.
        EXPECT_THAT(fit.status, testing::AllOf(testing::Ge(1), testing::Le(3))) << option;
        EXPECT_THAT(fit.x, ElementsAre(DoubleNear(3.06162994, 2e-8), DoubleNear(0.40802586, 2e-8)));
        EXPECT_EQ(fit.message, "");
    }
    // The last fit had option 3, which must ask for complete sets of ten rows.
    EXPECT_EQ(calls[3] % 10, 0);
}

TEST(LeastSquares, TellWhyTheyEnd) {
    // A negative flag from the function ends the search and comes back as the status.
    const Fit interrupted = fitDecay(2, interrupt);
    EXPECT_EQ(interrupted.status, -7);
    EXPECT_EQ(interrupted.message,
              " SLATEC:DNLS1: EXECUTION TERMINATED BECAUSE USER SET IFLAG NEGATIVE.\n"
              " ERRORCODE =   1\n RETCODE   =   1\n");
    // Refused are an unknown option, a negative tolerance, one that is NAN, and a single equation
    // for two unknowns.
    for (const Fit& invalid : {fitDecay(4), fitDecay(1, exponential, -1),
                               fitDecay(1, exponential, NAN), fitDecay(1, exponential, 0.1, 1)}) {
        EXPECT_EQ(invalid.status, 0);
        EXPECT_THAT(invalid.message, HasSubstr("DNLS1E: INVALID INPUT PARAMETER."));
    }
    // The last of these fits was refused before its function was called.
    EXPECT_EQ(calls[1], 0);
}

TEST(LeastSquares, DontConvergeWithoutNumbers) {
    for (const int option : {1, 2, 3}) {
        const Fit fit = fitDecay(option, notANumber);
        // SLATEC reports 5 when the limit of calls is reached. No step to a NAN counts as an
        // improvement, so x stays where it began.
        EXPECT_EQ(fit.status, 5) << option;
        EXPECT_THAT(fit.x, ElementsAre(1, 1)) << option;
    }
}

TEST(LeastSquares, FindWrongDerivatives) {
    const int one = 1, neighbour = 1, compare = 2;
    const double x = 2, f = 4, right = 4, wrong = 5;  // of x squared
    double there = 0, checks[2];
    // The first mode only chooses a point near x, so it needs no function value there. The second
    // compares the change up to that point with the derivative given; results near 1 speak for it,
    // near 0 against it.
    dckder_(&one, &one, &x, &f, &right, &one, &there, nullptr, &neighbour, checks);
    const double fThere = there * there;
    dckder_(&one, &one, &x, &f, &right, &one, &there, &fThere, &compare, &checks[0]);
    dckder_(&one, &one, &x, &f, &wrong, &one, &there, &fThere, &compare, &checks[1]);
    EXPECT_GT(checks[0], 0.5);
    EXPECT_LT(checks[1], 0.1);
}

TEST(PolynomialFits, AgreeWithTheNormalEquations) {
    PolynomialFit fit({0, 1, 2, 3, 4, 5}, {1, 2.2, 2.9, 4.5, 4.1, 6}, {1, 2, 1, 4, 1, 1}, 2, 0);
    EXPECT_EQ(fit.status, 1);
    EXPECT_NEAR(fit.error, 0.4837080007, 1e-9);
    // The parabola is about 0.97609 + 1.30253 x - 0.07138 x^2. At 2.5 that is 0.97609 + 3.25634 -
    // 0.44611 = 3.78632, and the second derivative is twice the last coefficient.
    EXPECT_THAT(fit.at(2, 2.5),
                ElementsAre(DoubleNear(3.786322464, 1e-9), DoubleNear(0.945652174, 1e-9),
                            DoubleNear(2 * -0.07137681, 1e-7)));
    EXPECT_NEAR(fit.fitted[0], 0.97608696, 1e-8);
    // The fit has degree 2, so asking for degree 3 gives a message and 0.
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(fit.at(3, 1)[0], 0); }),
                HasSubstr("L =        3 REQUESTED EXCEEDS THE HIGHEST ORDER FIT, NORD =        2"));
}

TEST(PolynomialFits, ChooseTheirDegree) {
    const std::vector<double> x = {0, 1, 2, 3, 4, 5, 6, 7}, ones(8, 1.0);
    std::vector<double> line, noisyLine, zero(8);
    for (int i = 0; i < 8; ++i) {
        line.push_back(1 + 2 * i);
        // The noise changes its sign from point to point, so no line comes within 1e-3 of the
        // values.
        noisyLine.push_back(1 + 2 * i + (i % 2 ? 0.1 : -0.1));
    }
    // With e = 0 the highest degree is used; a positive e is the error allowed, and the lowest
    // degree that meets it wins; a negative one chooses by statistical significance. Status 3
    // means that the error was not met up to the highest degree. Degree 7 would spend 8
    // coefficients on 8 points and leave nothing to judge by, so the degree is still the -1 of the
    // struct.
    const struct {
        const char* what;
        std::vector<double> y;
        int most;
        double e;
        int status, degree;
    } cases[] = {
        {"all", line, 3, 0, 1, 3},
        {"within a large error", line, 3, 100, 1, 0},
        {"within a small error", line, 3, 1e-3, 1, 1},
        {"never within the error", noisyLine, 1, 1e-3, 3, 1},
        {"significant", noisyLine, 5, -1, 1, 1},
        {"an exact line", line, 5, -0.05, 1, 1},
        {"nothing", zero, 2, -1, 1, 0},
        {"only one", line, 0, -1, 4, 0},
        {"no freedom left", line, 7, -1, 2, -1},
    };
    for (const auto& [what, y, most, e, status, degree] : cases) {
        const PolynomialFit fit(x, y, ones, most, e);
        EXPECT_EQ(fit.status, status) << what;
        EXPECT_EQ(fit.degree, degree) << what;
    }
}

TEST(Hermite, InterpolatesMonotonely) {
    const double x[] = {0, 1, 2.5, 3, 5}, f[] = {0, 2, 3, 3.5, 1};
    const int n = 5, step = 1, count = 7;
    // With isChecked at 0, dpchfe_ checks the points itself before it uses them.
    int status = -1, isChecked = 0;
    double d[5], values[7];
    dpchim_(&n, x, f, d, &step, &status);
    EXPECT_EQ(status, 1);  // it turns once
    // An inner derivative is a weighted harmonic mean of the neighbouring slopes. At x = 1 these
    // are 2 and 2/3, and 1 / (7/15 / (2/3) + 8/15 / 2) = 1.03448. At x = 3, where the values turn,
    // it is 0.
    EXPECT_THAT(std::vector(d, d + 4),
                Pointwise(DoubleNear(1e-8), {2.53333333, 1.03448276, 0.82758621, 0.0}));
    const double points[] = {6, 5, 4, 2.7, 1, 0.3, -0.5};  // in any order
    dpchfe_(&n, x, f, d, &step, &isChecked, &count, points, values, &status);
    EXPECT_EQ(status, 2);  // two outside
    // Points outside are extrapolated with the first or last cubic; 5 and 1 are nodes and give
    // back their own values.
    EXPECT_THAT(values, Pointwise(DoubleNear(1e-8), {-3.3625, 1.0, 3.0125, 3.23558621, 2.0,
                                                     0.73922759, -1.23793103}));
}

TEST(Hermite, HandlesFlatPiecesAndErrors) {
    const double x[] = {0, 1, 2, 3}, flat[] = {0, 1, 1, 2}, equal[] = {0, 1, 1, 2};
    const int step = 1, none = 0;
    int n = 4, status = -1, isChecked = 1;
    double d[4], value = 0;
    dpchim_(&n, x, flat, d, &step, &status);
    EXPECT_EQ(status, 0);
    // Both ends of the flat piece need the slope 0, or the curve would swing beyond 1 between
    // them.
    EXPECT_EQ(d[1], 0);
    EXPECT_EQ(d[2], 0);
    EXPECT_THAT(
        outputOf([&] { dpchim_(&n, equal, flat, d, &step, &status); }),
        " SLATEC:DPCHIM: X-ARRAY NOT STRICTLY INCREASING\n ERRORCODE =  -3\n RETCODE   =   1\n");
    EXPECT_EQ(status, -3);
    // Asking for no points is an error even when isChecked says that the rest has been checked.
    outputOf([&] { dpchfe_(&n, x, flat, d, &step, &isChecked, &none, x, &value, &status); });
    EXPECT_EQ(status, -4);
    // The assignment leaves n at 1, too few points for a slope.
    outputOf([&] { dpchim_(&(n = 1), x, flat, d, &step, &status); });
    EXPECT_EQ(status, -1);
}

TEST(NumericalMessages, TellErrorsOnly) {
    const int tooLong = 1000, level = 2, warning = 0;
    // The last three numbers are the lengths of the texts, which cut off each x as in Fortran,
    // where texts have no end mark. The error code has three places, so 1000 becomes asterisks.
    EXPECT_EQ(outputOf([&] { xermsg_("LIBx", "ROUTx", "text x", &tooLong, &level, 3, 4, 4); }),
              " LIB:ROUT: text\n ERRORCODE = ***\n RETCODE   =   2\n");
    // Level 0 is a mere warning and prints nothing.
    EXPECT_EQ(outputOf([&] { xermsg_("A", "B", "C", &level, &warning, 1, 1, 1); }), "");
    EXPECT_THAT(outputOf([] { D1mach(6); }), HasSubstr("d1mach: Index out of bounds"));
}
