/*
 * Draws Gaussian and Poisson noise, fits and evaluates a cubic curve through points, and turns
 * calendar dates into day numbers. The noise routines all take their random numbers from ft_ran2_
 * and pass the caller's seed through, so the order of calls decides the results. poisnois_ draws
 * with poiss_, which hands large means to gauss_. splinb_ must have filled b, c and d before
 * splint_ can use them with the same points.
 */
#include "numerics.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "cfaces/cfaces.h"
#include "reports.h"
#include "specialfunctions/specialfunctions.h"

// A uniform number has mean 1/2 and variance 1/12, so twelve of them sum to 6 on average; taking
// off 6 centres the sum. The result can't lie more than 6 sigma from the mean.
float gauss_(const float* mean, const float* sigma, int* seed) {
    constexpr int draws = 12;  // their sum has a variance of 1
    float sum = 0;
    for (int i = 0; i < draws; ++i) sum += ft_ran2_(seed);
    return (sum - draws / 2) * *sigma + *mean;
}

namespace {

// Converting a float beyond the range of int is undefined, hence the clamp. It lets a NaN through,
// which poiss_ sorts out for its mean beforehand.
int toInteger(float value) {
    constexpr float largest = 2147483520;  // that is an int, too
    return static_cast<int>(std::clamp(value, -largest, largest));
}

/// Sums the probabilities of 0, 1, 2 and so on until they pass a random one.
int drawSmall(float mean, int* seed) {
    constexpr float negligible = 1e-20F;
    const float none = std::exp(-mean);
    // Rounding can keep the sum at or below a wanted value close to 1 until the terms are
    // negligible. Then another random number is drawn.
    while (true) {
        const float wanted = ft_ran2_(seed);
        float term = 1, sum = 0;
        // The term is mean^k / k!. With mean 2 and wanted 0.5 the sums are 0.135, 0.406 and 0.677,
        // so the result is 2.
        for (int k = 0; term >= negligible; term = mean * term / static_cast<float>(++k)) {
            sum += term * none;
            if (sum > wanted) return k;
        }
    }
}

}  // namespace

int poiss_(const float* mean, int* seed) {
    constexpr float largestSmall = 50;
    if (std::isnan(*mean)) return 0;
    if (*mean < 0) return toInteger(*mean);
    if (*mean <= largestSmall) return drawSmall(*mean, seed);
    // Above 50 a Gaussian with the Poisson variance stands in: mean 100 has sigma 10.
    const float sigma = std::sqrt(*mean);
    return toInteger(gauss_(mean, &sigma, seed));
}

// The value is the mean and also receives the result, so the sum is taken from the noisy one.
// Errors add in quadrature: 3 and 4 give 5.
void gausnois_(const float* sigma, float* value, const float* addend, float* sum,
               const float* error, float* newError, int* seed) {
    *value = gauss_(value, sigma, seed);
    *sum = *value + *addend;
    *newError = std::sqrt(*error * *error + *sigma * *sigma);
}

void poisnois_(const double* exposure, const float* value1, const float* value2, const char* unit,
               float* noisy, const float*, float* error, int* seed, int unitLength) {
    // Rates become counts for the draw and are divided back after it. Rates 2 and 3 over 10 s give
    // mean 50; 48 drawn counts return as 4.8 with error 0.69.
    const double time = cfaces::fromPadded(unit, unitLength) == "count/s" ? *exposure : 1;
    const float mean = static_cast<float>((*value2 + *value1) * time);
    // poiss_ would turn a NaN into 0 counts; here it stays visible, and the seed isn't advanced.
    if (std::isnan(mean)) {
        *noisy = *error = std::numeric_limits<float>::quiet_NaN();
        return;
    }
    const int counts = poiss_(&mean, seed);
    *noisy = static_cast<float>(counts / time);
    *error = static_cast<float>(std::sqrt(counts) / time);
}

namespace {

/// The slopes at the points make the curvature continuous, from each to the next. They are found
/// for an arbitrary second slope and corrected by the last one; particular and homogeneous are the
/// two parts of the solution.
class Shooting {
public:
    Shooting(const double* x, const double* y, double* particular, double* homogeneous)
        : x_(x), y_(y), particular_(particular), homogeneous_(homogeneous) {}

    double secant(int i) const { return (y_[i + 1] - y_[i]) / (x_[i + 1] - x_[i]); }

    // Adding any multiple of the homogeneous part, which begins with 0 and 1, changes the second
    // slope but keeps the first.
    void start(double slope) {
        particular_[0] = particular_[1] = slope;
        homogeneous_[0] = 0;
        homogeneous_[1] = 1;
    }

    // Solves equal curvature on both sides of point i - 1 for the slope at i, so points must be
    // taken in rising order from 2. The homogeneous part is the same equation without the secants.
    void step(int i) {
        constexpr double largest = 1000;
        double *p = particular_, *h = homogeneous_;
        const double ratio = (x_[i] - x_[i - 1]) / (x_[i - 1] - x_[i - 2]);
        const double before = 3 * secant(i - 2), now = 3 * secant(i - 1);
        p[i] = now - 2 * p[i - 1] + ratio * (before - 2 * p[i - 1] - p[i - 2]);
        h[i] = -2 * h[i - 1] - ratio * (2 * h[i - 1] + h[i - 2]);
        if (std::abs(h[i]) < largest) return;
        // Both grow without bound; from here they begin anew near the true slope.
        const double slope = (before + now) / 6, share = (slope - p[i]) / h[i];
        // The same multiple is added at all earlier points, so they still solve their equations. p
        // needs h[j] before it is scaled.
        for (int j = 0; j < i; ++j) {
            p[j] += share * h[j];
            h[j] /= h[i];
        }
        p[i] = slope;
        h[i] = 1;
    }

private:
    const double *x_, *y_;
    double *particular_, *homogeneous_;
};

}  // namespace

void splinb_(const double* x, const double* y, double* b, double* c, double* d, const int* count) {
    const int last = *count - 1;
    if (last < 2) return;
    // b and c serve as work space for the two parts; c gets its coefficients only in the last
    // loop.
    Shooting slopes(x, y, b, c);
    // The end slopes continue the change between the two nearest secants by half a step. Points
    // (0,0), (1,1), (2,4) have secants 1 and 3, which gives slopes 0 and 4.
    const double first = slopes.secant(0), end = slopes.secant(last - 1);
    const double lastSlope = end - 0.5 * (slopes.secant(last - 2) - end);
    slopes.start(first - 0.5 * (slopes.secant(1) - first));
    for (int i = 2; i <= last; ++i) slopes.step(i);

    const double share = (lastSlope - b[last]) / c[last];
    for (int i = 0; i <= last; ++i) b[i] += share * c[i];
    b[last] = lastSlope;
    // There is no polynomial behind the last point, so c and d get no coefficient there, and
    // splint_ reads none.
    for (int i = 0; i < last; ++i) {
        const double width = x[i + 1] - x[i], secant = slopes.secant(i);
        d[i] = (b[i + 1] + b[i] - 2 * secant) / (width * width);
        c[i] = (3 * secant - 2 * b[i] - b[i + 1]) / width;
    }
}

double splint_(const double* place, const double* x, const double* y, const double* b,
               const double* c, const double* d, const int* count) {
    constexpr double same = 1e-6;
    int low = 0, high = *count - 1;
    if (*place >= x[high]) {
        low = high - 1;
    } else if (*place > x[0]) {
        // The place stays above x[low] and not above x[high], while the gap shrinks to one
        // interval.
        while (high - low > 1) {
            const int middle = (low + high + 2) / 2 - 1;
            if (std::abs(*place - x[middle]) < same) return y[middle];
            (*place > x[middle] ? low : high) = middle;
        }
    }
    const double distance = *place - x[low];
    return y[low] + distance * (b[low] + distance * (c[low] + distance * d[low]));
}

int mjdconvert_(const int* day, const int* month, const int* year) {
    // Day, month and year packed into one number compare in calendar order.
    constexpr int firstGregorian = 15 + 31 * (10 + 12 * 1582), offset = 679007;
    if (*year == 0) qvz::echo({"There is no year ZERO!"});
    const bool isEarly = *month <= 2;  // the year begins in March, so that leap days end it
    // Without a year 0, year -1 counts as 0. January and February become months 13 and 14 of the
    // year before, and number is one more than the month.
    const int fromMarch = *year + (*year < 0) - isEarly, number = *month + (isEarly ? 13 : 1);
    int days = *day + static_cast<int>(365.25F * static_cast<float>(fromMarch)) +
               static_cast<int>(30.6001F * static_cast<float>(number));
    if (*day + 31 * (*month + 12 * *year) >= firstGregorian) {
        const int century = static_cast<int>(0.01F * static_cast<float>(fromMarch));
        // Takes off the leap days that Gregorian centuries lack: for century 19 it is 2 - 19 + 4 =
        // -13. 1 January 2000 thus becomes 51543.
        days += 2 - century + static_cast<int>(0.25F * static_cast<float>(century));
    }
    return days - offset;
}
