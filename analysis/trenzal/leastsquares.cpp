/*
 * Minimises the sum of the squares of m functions of n variables by the Levenberg-Marquardt
 * method. dnls1e_ fills in common settings and parts one work array; dnls1_ takes every setting
 * and runs a Fit. That evaluates the starting point and iterates: factor the Jacobian, test the
 * gradient, and try steps within a bound until one is accepted or a status ends the search. The
 * methods hand results to each other in the caller's arrays, whose contents change from step to
 * step, so the order of calls matters.
 */
#include "leastsquares.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "cfaces/cfaces.h"
#include "numericalerror.h"
#include "numericalmessages.h"

using trenzal::numericalError;

namespace {

// The values a caller passes as option; isValid takes them for one unbroken range.
enum Option { byDifferences = 1, asMatrix = 2, rowByRow = 3 };

struct Settings {
    LeastSquaresFunctions functions;
    int option, m, n, ld;
    double functionTolerance, stepTolerance, gradientTolerance;
    int mostEvaluations;
    double differenceStep;
    bool scalesAreGiven;
    double stepBoundFactor;
    int printInterval;
};

/// The caller's arrays.
struct Arrays {
    // x and f hold the last accepted point and its function values. A trial point is kept in work2
    // and work4 until it is accepted.
    double *x, *f, *jacobian, *scales;
    int* permutation;
    // The first n elements of the functions' vector after the orthogonal transformation that made
    // the Jacobian triangular.
    double *residuals, *work1, *work2, *work3, *work4;
};

/// The caller has set the flag negative.
struct Interruption {};

// One search. It is run once, as its counters, norm and step bound start from the values given
// here and carry over from one iteration to the next.
class Fit {
public:
    Fit(const Settings& settings, const Arrays& arrays)
        : set_(settings), to_(arrays), a_(arrays.jacobian, settings.ld) {}

    int run();

    int evaluations = 0, jacobianEvaluations = 0;

private:
    bool isValid() const;
    void call(int flag, const double* x, double* f, double* a, int k);
    void evaluate(const double* x, double* f, int k);
    void print();
    int iterate();

    void findFactors();
    void factorMatrix();
    void factorRows();
    void checkDerivatives(int row, const double* derivatives, int step);
    void reflect(int rows, double* vector);
    void startScales();
    double gradientNorm() const;
    double scaledLength(const double* vector) const;
    double length(int count, const double* vector) const { return denorm_(&count, vector); }

    int tryStep(double gradient);
    double predictedLength();
    void adaptStepBound(double ratio, double actual, double slope, double trialNorm, double step);

    const Settings set_;
    const Arrays to_;
    // Counts rows and columns from 1, unlike the plain arrays, hence the many subscripts less 1.
    const cfaces::ColumnMajor<double> a_;
    int flag_ = 0;
    int iteration_ = 1;
    double norm_ = 0;  ///< of the functions
    // lambda_ is the damping, stepBound_ the longest step allowed and scaledX_ the length of x;
    // both lengths are taken after multiplying each variable by its scale.
    double lambda_ = 0, stepBound_ = 0, scaledX_ = 0;
    bool isAccepted_ = false;
};

// Row by row the Jacobian only needs space for its n by n triangle, otherwise for all m rows. NaN
// fails these comparisons and so counts as invalid.
bool Fit::isValid() const {
    const auto& s = set_;
    return s.option >= byDifferences && s.option <= rowByRow && s.n > 0 && s.m >= s.n &&
           s.ld >= (s.option == rowByRow ? s.n : s.m) && s.functionTolerance >= 0 &&
           s.stepTolerance >= 0 && s.gradientTolerance >= 0 && s.mostEvaluations > 0 &&
           s.stepBoundFactor > 0 &&
           (!s.scalesAreGiven ||
            std::all_of(to_.scales, to_.scales + s.n, [](double scale) { return scale > 0; }));
}

// The flag tells the caller's function what is wanted: 0 to print, 1 for the functions, 2 for the
// Jacobian, 3 for row k of it. It is passed by address so that the function can make it negative,
// which unwinds the search up to run.
void Fit::call(int flag, const double* x, double* f, double* a, int k) {
    flag_ = flag;
    set_.functions(&flag_, &set_.m, &set_.n, x, f, a, &k);
    if (flag_ < 0) throw Interruption();
}

void Fit::evaluate(const double* x, double* f, int k) {
    ++evaluations;
    call(1, x, f, to_.jacobian, k);
}

void Fit::print() { call(0, to_.x, to_.f, to_.jacobian, 1); }

int Fit::run() {
    // Stays 0 for invalid input, which reportEnd takes as its sign.
    int status = 0;
    if (isValid()) {
        try {
            evaluate(to_.x, to_.f, 1);
            norm_ = length(set_.m, to_.f);
            while (status == 0) status = iterate();
        } catch (const Interruption&) {
            status = flag_;
        }
    }
    if (set_.printInterval > 0) {
        // The status is already settled, so a negative flag from this last printing doesn't change
        // it.
        try {
            print();
        } catch (const Interruption&) {
            // The search has ended anyway.
        }
    }
    return status;
}

int Fit::iterate() {
    // With an interval of 3 this prints in iterations 1, 4 and 7.
    if (set_.printInterval > 0 && (iteration_ - 1) % set_.printInterval == 0) print();
    // Must come first: the scales and the gradient use the column norms that it leaves in work2,
    // and tryStep overwrites these.
    findFactors();
    if (iteration_ == 1) startScales();
    const double gradient = gradientNorm();
    if (!std::isfinite(norm_ + gradient)) return 5;  // no step leads on, however many are tried
    if (gradient <= set_.gradientTolerance) return 4;
    // Scales only grow, so a variable whose column shrinks on the way isn't suddenly allowed
    // longer steps.
    if (!set_.scalesAreGiven)
        for (int j = 0; j < set_.n; ++j) to_.scales[j] = std::max(to_.scales[j], to_.work2[j]);
    int status = 0;
    // A rejected step is tried again with a smaller bound and the same factors; a new Jacobian is
    // worth its cost only at a new x.
    do status = tryStep(gradient);
    while (status == 0 && !isAccepted_);
    return status;
}

/// Leaves the triangular factor in the Jacobian, and the column norms in work2.
void Fit::findFactors() {
    if (set_.option == rowByRow) return factorRows();
    if (set_.option == byDifferences) {
        dfdjc3_(set_.functions, &set_.m, &set_.n, to_.x, to_.f, to_.jacobian, &set_.ld, &flag_,
                &set_.differenceStep, to_.work4);
        // dfdjc3_ calls the functions itself, once per variable. It bypasses call, so the count
        // and the test of the flag are made up for here.
        evaluations += set_.n;
        if (flag_ < 0) throw Interruption();
    } else {
        ++jacobianEvaluations;
        call(2, to_.x, to_.f, to_.jacobian, set_.ld);
        // Only the first Jacobian is checked. Its elements are stored by columns, so the next one
        // of a row is ld further on.
        for (int row = 1; iteration_ == 1 && row <= set_.m; ++row)
            checkDerivatives(row, &a_(row, 1), set_.ld);
    }
    factorMatrix();
}

void Fit::factorMatrix() {
    constexpr int pivot = 1;
    dqrfac_(&set_.m, &set_.n, to_.jacobian, &set_.ld, &pivot, to_.permutation, &set_.n, to_.work1,
            to_.work2, to_.work3);
    // Works on a copy because f must keep the values at x for the next differences and for the
    // caller.
    std::copy_n(to_.f, set_.m, to_.work4);
    reflect(set_.m, to_.work4);
    std::copy_n(to_.work4, set_.n, to_.residuals);
}

// Starts from an empty triangle and lets dwupdt_ rotate one row after another into it, so the
// whole Jacobian is never stored.
void Fit::factorRows() {
    const int n = set_.n;
    std::fill_n(to_.residuals, n, 0.0);
    for (int j = 1; j <= n; ++j) std::fill_n(&a_(1, j), n, 0.0);
    for (int row = 1; row <= set_.m; ++row) {
        call(3, to_.x, to_.f, to_.work3, row);
        if (iteration_ == 1) checkDerivatives(row, to_.work3, 1);
        // A copy, as dwupdt_ may change what it is given and f has to stay.
        double residual = to_.f[row - 1];
        dwupdt_(&n, to_.jacobian, &set_.ld, to_.work3, to_.residuals, &residual, to_.work1,
                to_.work2);
    }
    ++jacobianEvaluations;
    bool isSingular = false;
    for (int j = 1; j <= n; ++j) {
        // A zero on the diagonal means dependent columns. The triangle is then factored again with
        // pivoting, and reflect takes the residuals through the same reflections.
        isSingular |= a_(j, j) == 0;
        to_.permutation[j - 1] = j;
        // Elements below the diagonal are 0, and rotations keep lengths, so j elements give the
        // norm of the original column.
        to_.work2[j - 1] = length(j, &a_(1, j));
    }
    if (!isSingular) return;
    constexpr int pivot = 1;
    dqrfac_(&n, &n, to_.jacobian, &set_.ld, &pivot, to_.permutation, &n, to_.work1, to_.work2,
            to_.work3);
    reflect(n, to_.residuals);
}

/// A wrong derivative is only worth a warning. step leads from one of the row to the next.
void Fit::checkDerivatives(int row, const double* derivatives, int step) {
    const int neighbour = 1, comparison = 2, one = 1;
    double check = 0;
    // The first row prepares for the others: it finds a neighbouring point and stores the
    // functions there in work4, which must last until the last row is checked.
    if (row == 1) {
        dckder_(&set_.m, &set_.n, to_.x, to_.f, to_.jacobian, &set_.ld, to_.work1, to_.work4,
                &neighbour, &check);
        evaluate(to_.work1, to_.work4, set_.option == rowByRow ? row : set_.ld);
    }
    dckder_(&one, &set_.n, to_.x, &to_.f[row - 1], derivatives, &step, to_.work1,
            &to_.work4[row - 1], &comparison, &check);
    // dckder_ rates a derivative from 0 for wrong to 1 for right.
    if (check >= 0.1) return;
    char message[128];
    std::snprintf(message, sizeof message,
                  "DERIVATIVE OF FUNCTION %8d MAY BE WRONG, ERR = %g TOO CLOSE TO 0.", row, check);
    numericalError("DNLS1", message, 7, 0);
}

/// Applies the reflections that the factorisation has left to a vector, and puts the factor's
/// diagonal (work1) in their place.
void Fit::reflect(int rows, double* vector) {
    // Each reflection vector starts on the diagonal of its column, so that element may be replaced
    // once the column has been used; later columns don't need it. A zero there means that there is
    // nothing to reflect.
    for (int j = 1; j <= set_.n; ++j) {
        if (a_(j, j) != 0) {
            double sum = 0;
            for (int i = j; i <= rows; ++i) sum += a_(i, j) * vector[i - 1];
            const double factor = -sum / a_(j, j);
            for (int i = j; i <= rows; ++i) vector[i - 1] += a_(i, j) * factor;
        }
        a_(j, j) = to_.work1[j - 1];
    }
}

void Fit::startScales() {
    // A column of zeros gets the scale 1, since scales have to stay positive.
    if (!set_.scalesAreGiven)
        std::transform(to_.work2, to_.work2 + set_.n, to_.scales,
                       [](double norm) { return norm == 0 ? 1 : norm; });
    scaledX_ = scaledLength(to_.x);
    stepBound_ = set_.stepBoundFactor * scaledX_;
    // For a start at x = 0 the product would allow no step at all, so the factor itself is the
    // bound: 100 instead of 100 * 0.
    if (stepBound_ == 0) stepBound_ = set_.stepBoundFactor;
}

// Overwrites work3, so nothing that is still needed may be in it.
double Fit::scaledLength(const double* vector) const {
    std::transform(vector, vector + set_.n, to_.scales, to_.work3, std::multiplies());
    return length(set_.n, to_.work3);
}

// The largest cosine of the angle between the functions' vector and a column of the Jacobian; 0
// means that no small step helps. With a norm of 0 the loop is skipped, and the result 0 ends the
// search before anything is divided by that norm.
double Fit::gradientNorm() const {
    double largest = 0;
    for (int j = 1; j <= set_.n && norm_ != 0; ++j) {
        // Pivoting has reordered the triangle's columns, but work2 is still in the order of the
        // variables.
        const double columnNorm = to_.work2[to_.permutation[j - 1] - 1];
        if (columnNorm == 0) continue;
        double sum = 0;
        for (int i = 1; i <= j; ++i) sum += a_(i, j) * (to_.residuals[i - 1] / norm_);
        // std::max would drop a NaN and keep the old value; returned, it reaches the test for
        // finite numbers in iterate.
        if (std::isnan(sum)) return sum;
        largest = std::max(largest, std::abs(sum / columnNorm));
    }
    return largest;
}

/// The length of the linear model's change by the step in work1.
double Fit::predictedLength() {
    std::fill_n(to_.work3, set_.n, 0.0);
    for (int j = 1; j <= set_.n; ++j) {
        const double step = to_.work1[to_.permutation[j - 1] - 1];
        for (int i = 1; i <= j; ++i) to_.work3[i - 1] += a_(i, j) * step;
    }
    return length(set_.n, to_.work3);
}

void Fit::adaptStepBound(double ratio, double actual, double slope, double trialNorm, double step) {
    // A poor prediction shrinks the bound to between a tenth and a half. With actual -1 and slope
    // -0.5 the factor is 0.25, so a bound of 8 after a step of 1 becomes 2 and the damping grows
    // fourfold.
    if (ratio <= 0.25) {
        double factor = actual >= 0 ? 0.5 : 0.5 * slope / (slope + 0.5 * actual);
        if (0.1 * trialNorm >= norm_ || factor < 0.1) factor = 0.1;
        stepBound_ = factor * std::min(stepBound_, step / 0.1);
        lambda_ /= factor;
    } else if (lambda_ == 0 || ratio >= 0.75) {
        // A good prediction, or a step that needed no damping, allows twice the step just made.
        // Ratios in between leave bound and damping alone.
        stepBound_ = step / 0.5;
        lambda_ *= 0.5;
    }
}

int Fit::tryStep(double gradient) {
    const int m = set_.m, n = set_.n;
    dmpar_(&n, to_.jacobian, &set_.ld, to_.permutation, to_.scales, to_.residuals, &stepBound_,
           &lambda_, to_.work1, to_.work2, to_.work3, to_.work4);
    // dmpar_ solves for the step with its sign reversed.
    for (int j = 0; j < n; ++j) {
        to_.work1[j] = -to_.work1[j];
        to_.work2[j] = to_.x[j] + to_.work1[j];
    }
    const double step = scaledLength(to_.work1);
    // The starting bound is a mere guess, so it is cut to the length of the first step.
    if (iteration_ == 1) stepBound_ = std::min(stepBound_, step);
    evaluate(to_.work2, to_.work4, 1);
    // A trial norm of ten times the old one or more, or NaN, counts as a reduction of -1 below,
    // which rejects the step without squaring a huge quotient.
    const double trialNorm = length(m, to_.work4), relativeNorm = trialNorm / norm_;

    // By how much the sum of squares shrinks, really and in the linear model.
    const double actual = 0.1 * trialNorm < norm_ ? 1 - relativeNorm * relativeNorm : -1;
    // With linear 0.6 and damped 0.4, predicted is 0.36 + 0.32 = 0.68. A relative norm of 0.8
    // gives an actual reduction of 0.36 and the ratio 0.53: the step is accepted and the bound
    // stays.
    const double linear = predictedLength() / norm_, damped = std::sqrt(lambda_) * step / norm_;
    const double predicted = linear * linear + damped * damped / 0.5;
    const double slope = -(linear * linear + damped * damped);
    const double ratio = predicted == 0 ? 0 : actual / predicted;
    adaptStepBound(ratio, actual, slope, trialNorm, step);

    // Nearly any real improvement is taken; how good it was only matters for the next bound.
    isAccepted_ = ratio >= 0.0001;
    if (isAccepted_) {
        std::copy_n(to_.work2, n, to_.x);
        std::copy_n(to_.work4, m, to_.f);
        scaledX_ = scaledLength(to_.x);
        norm_ = trialNorm;
        ++iteration_;
    }

    const auto isSmallReduction = [&](double tolerance) {
        // The ratio may be 2 at most: if the functions shrink much more than predicted, the model
        // isn't good enough to stop on.
        return std::abs(actual) <= tolerance && predicted <= tolerance && 0.5 * ratio <= 1;
    };
    const bool isReduced = isSmallReduction(set_.functionTolerance);
    const bool isSmallStep = stepBound_ <= set_.stepTolerance * scaledX_;
    // Gives 1 for the reduction, 2 for the step and 3 for both.
    if (isReduced || isSmallStep) return isReduced + 2 * isSmallStep;
    // The same tests against the precision of the arithmetic, for tolerances too small to be met.
    // They come after the caller's own, so that real convergence is reported first.
    const double epsilon = D1mach(4);
    if (gradient <= epsilon) return 8;
    if (stepBound_ <= epsilon * scaledX_) return 7;
    if (isSmallReduction(epsilon)) return 6;
    return evaluations >= set_.mostEvaluations ? 5 : 0;
}

// Statuses 1 to 3 are ordinary convergence and give no message.
void reportEnd(int status) {
    constexpr const char* routine = "DNLS1";
    if (status < 0)
        numericalError(routine, "EXECUTION TERMINATED BECAUSE USER SET IFLAG NEGATIVE.", 1);
    else if (status == 0)
        numericalError(routine, "INVALID INPUT PARAMETER.", 2);
    else if (status == 4)
        numericalError(routine, "THIRD CONVERGENCE CONDITION, CHECK RESULTS BEFORE ACCEPTING.", 1);
    else if (status == 5)
        numericalError(routine, "TOO MANY FUNCTION EVALUATIONS.", 9);
    else if (status > 5)
        numericalError(routine, "TOLERANCES TOO SMALL, NO FURTHER IMPROVEMENT POSSIBLE.", 3);
}

}  // namespace

void dnls1_(LeastSquaresFunctions functions, const int* option, const int* m, const int* n,
            double* x, double* f, double* jacobian, const int* ld, const double* functionTolerance,
            const double* stepTolerance, const double* gradientTolerance,
            const int* mostEvaluations, const double* differenceStep, double* scales,
            const int* mode, const double* stepBoundFactor, const int* printInterval, int* status,
            int* evaluations, int* jacobianEvaluations, int* permutation, double* residuals,
            double* work1, double* work2, double* work3, double* work4) {
    // With other modes the scales are output: startScales sets them from the Jacobian.
    constexpr int givenScales = 2;
    Fit fit(
        {functions, *option, *m, *n, *ld, *functionTolerance, *stepTolerance, *gradientTolerance,
         *mostEvaluations, *differenceStep, *mode == givenScales, *stepBoundFactor, *printInterval},
        {x, f, jacobian, scales, permutation, residuals, work1, work2, work3, work4});
    *status = fit.run();
    *evaluations = fit.evaluations;
    *jacobianEvaluations = fit.jacobianEvaluations;
    reportEnd(*status);
}

void dnls1e_(LeastSquaresFunctions functions, const int* option, const int* m, const int* n,
             double* x, double* f, const double* tolerance, const int* printInterval, int* status,
             int* permutation, double* work, const int* workLength) {
    // A long long also makes the required work length below safe from overflow of an int.
    const long long rows = *option == rowByRow ? *n : *m;
    *status = 0;
    // For 10 functions of 3 variables with option 1, work needs 3 * (10 + 5) + 10 = 55 elements:
    // five vectors of 3, one of 10 and a Jacobian of 30.
    if (*option < byDifferences || *option > rowByRow || *n <= 0 || *m < *n || !(*tolerance >= 0) ||
        *workLength < *n * (rows + 5) + *m) {
        numericalError("DNLS1E", "INVALID INPUT PARAMETER.", 2);
        return;
    }
    const int ld = int(rows), mode = 1;
    // Differences cost n evaluations per Jacobian, which count too, so the limit is doubled: for 3
    // variables 800 instead of 400.
    const int mostEvaluations = (*option == byDifferences ? 200 : 100) * (*n + 1);
    const double gradientTolerance = 0, differenceStep = 0, stepBoundFactor = 100;
    int evaluations = 0, jacobianEvaluations = 0;
    const auto part = [&](int vectors) { return work + vectors * std::ptrdiff_t{*n}; };
    dnls1_(functions, option, m, n, x, f, part(5) + *m, &ld, tolerance, tolerance,
           &gradientTolerance, &mostEvaluations, &differenceStep, part(0), &mode, &stepBoundFactor,
           printInterval, status, &evaluations, &jacobianEvaluations, permutation, part(1), part(2),
           part(3), part(4), part(5));
    // A gradient below the arithmetic's precision is as good as 0 here, where the gradient
    // tolerance is 0, and is passed on as convergence.
    if (*status == 8) *status = 4;
}
