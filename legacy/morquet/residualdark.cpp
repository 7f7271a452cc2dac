/*
 * Computes how the residual dark level is distributed, and finds or shifts the zero point of that
 * distribution. A setter must first fill the record with a model, its parameters and the factors
 * derived from them; calculateRDDmodel then picks the formula by the model. Integrals and searches
 * get the record through an untyped context and call back into the small wrappers at the end. All
 * state lies in the record, so a change to sigma or q0 goes through the reset functions or the
 * zero adjustment.
 */
#include "residualdark.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

namespace {

// The numbers are those of RDDparam::model; a record from allocateRDDparam is zeroed and so starts
// at none.
enum Model { none, exponentialTail, poisson };

/// A record with what else an integrand needs.
struct WithHeight {
    const RDDparam* param;
    double height;
};
struct WithPixels {
    const RDDparam* param;
    int pixels;
    double height;
};

const RDDparam* record(void* context) { return static_cast<const RDDparam*>(context); }
/// Integrands only read it.
void* context(const RDDparam* param) { return const_cast<RDDparam*>(param); }

[[noreturn]] void stop(const char* message) {
    std::fputs(message, stderr);
    std::exit(1);
}

constexpr char unsetModel[] = "RDD model parameters do not appear to be set\n";

// Keeps everything that depends on sigma in step with it. The tail must be set before, as it is
// divided by here.
void setSigma(RDDparam& param, double sigma) {
    param.sigma = sigma;
    param.sigOverTail = sigma / param.tail;
    param.sigOverTail2 = param.sigOverTail * param.sigOverTail;
    param.gaussNorm = 1 / (sigma * std::sqrt(2 * std::numbers::pi));
}

double poissonPeak(const RDDparam& param) {
    double places[3];
    // The names are views of the array, so sorting it also reorders p, q and r. It is needed
    // because the bracket comes in no fixed order, while the search wants rising places.
    auto& [p, q, r] = places;
    p = param.q0 + param.lambda;
    r = p + param.sigma + param.tail + param.quantum;
    rdd_bracket_minimum(rdd_neg_poisson_wrapper, context(&param), &p, &q, &r);
    std::sort(places, places + 3);
    return rdd_brent_minimum(rdd_neg_poisson_wrapper, context(&param), places[0], places[1],
                             places[2], param.accuracy);
}

/// Moves the mean between -40 and 40 to 0.
void adjustIntervalMean(RDDparam& param) {
    constexpr int most = 100;
    constexpr double end = 40;
    double mean = 0;
    // Moving the zero point changes which part of the distribution lies in the interval, so one
    // step isn't enough and the mean is measured again until it is within the accuracy.
    for (int i = 0; i < most; ++i) {
        mean = intervalMeanOfRDDmodel(&param, -end, end);
        if (std::abs(mean) <= param.accuracy) return;
        param.q0 -= mean;
    }
    // The mean shown was measured before the last shift.
    std::fprintf(stderr, "Warning zero adjustment only accurate to %g\n", std::abs(mean));
}

}  // namespace

RDDparam* allocateRDDparam() { return new RDDparam{}; }
void destroyRDDparam(RDDparam* param) { delete param; }

void setExpTailRDDparam(RDDparam* param, double frac, double sigma, double tail, double q0,
                        double accuracy) {
    param->model = exponentialTail;
    param->frac = frac;
    param->tail = tail;
    param->q0 = q0;
    param->accuracy = accuracy;
    param->halfOverTail = 0.5 / tail;
    param->invSqrt2 = std::numbers::sqrt2 / 2;
    // Last, because it uses the tail stored above.
    setSigma(*param, sigma);
}

void setPoissonRDDparam(RDDparam* param, double frac, double sigma, double tail, double q0,
                        double lambda, double quantum, double accuracy) {
    setExpTailRDDparam(param, frac, sigma, tail, q0, accuracy);
    // Must follow the call above, which marks the record as an exponential tail.
    param->model = poisson;
    param->lambda = lambda;
    param->quantum = quantum;
    // Over continuous counts from 0 on, the Poisson formula doesn't integrate to exactly 1. The
    // quantum enters because poissonRDDmodel integrates over pulse height rather than counts.
    param->poissonNorm =
        1 / (quantum * rdd_integral_to_infinity(rdd_poisson_wrapper, &lambda, 0, accuracy));
}

// None of the derived factors depends on q0, so nothing else needs renewing.
double resetq0RDDparam(RDDparam* param, double q0) { return param->q0 = q0; }
void resetsigRDDparam(RDDparam* param, double sigma) { setSigma(*param, sigma); }

double calculateRDDmodel(const RDDparam* param, double x) {
    if (param->model == exponentialTail) return expTailRDDmodel(param, x);
    if (param->model == poisson) return poissonRDDmodel(param, x);
    stop("Error: RDD model parameters not set\n");
}

double expTailRDDmodel(const RDDparam* param, double x) {
    const double u = (x - param->q0) / param->sigma;
    const double gauss = param->gaussNorm * std::exp(-u * u / 2);
    // Runs from 0 far below the zero point to 2 far above; the half that makes up for it sits in
    // halfOverTail. The zero case matters, as 0 times infinity would be NaN.
    const double reached = rdd_two_minus_erfc(param->invSqrt2 * (u - param->sigOverTail));
    // Far below the zero point the exponential alone would be infinite.
    const double tail = reached == 0
                            ? 0
                            : reached * param->halfOverTail *
                                  std::exp(param->sigOverTail2 / 2 - u * param->sigOverTail);
    // Both parts have an area of 1, so their mix has too.
    return (1 - param->frac) * gauss + param->frac * tail;
}

double poissonRDDmodel(const RDDparam* param, double x) {
    WithHeight at{param, x};
    // Starts at q0 because the added counts can't be negative.
    return param->poissonNorm *
           rdd_integral_to_infinity(rdd_poisson_integrand, &at, param->q0, param->accuracy);
}

double multiPixelRDDmodel(const RDDparam* param, int n, double x) {
    if (n < 1) return 0;
    if (n == 1) return calculateRDDmodel(param, x);
    WithPixels at{param, n, x};
    // One pixel convolved with the sum of the n - 1 others, which calls this function again. Each
    // further pixel nests another integral, so the time grows steeply with n.
    return rdd_infinite_integral(rdd_add_multi_pixel_wrapper, &at, param->accuracy);
}

double peakOfRDDmodel(const RDDparam* param) {
    if (param->model == exponentialTail)
        return rdd_brent_minimum(rdd_neg_exptail_wrapper, context(param), param->q0 - param->sigma,
                                 param->q0, param->q0 + param->sigma + param->tail,
                                 param->accuracy);
    if (param->model == poisson) return poissonPeak(*param);
    stop(unsetModel);
}

double trueMeanOfRDDmodel(const RDDparam* param) {
    // The plain share has its mean at q0, the convolved one at q0 + tail: with q0 = 1, frac = 0.2
    // and tail = 10 the mean is 3.
    if (param->model == exponentialTail) return param->q0 + param->frac * param->tail;
    if (param->model == poisson)
        return rdd_infinite_integral(x_rdd_model_wrapper, context(param), param->accuracy);
    stop(unsetModel);
}

double intervalMeanOfRDDmodel(const RDDparam* param, double a, double b) {
    // The interval holds just a part of the area, so the moment is divided by that part.
    return rdd_romberg(x_rdd_model_wrapper, context(param), a, b, param->accuracy) /
           rdd_romberg(rdd_model_wrapper, context(param), a, b, param->accuracy);
}

void adjustZeroOfRDDmodel(RDDparam* param, int method) {
    enum { toPeak, toMean, toIntervalMean };
    if (method < toPeak || method > toIntervalMean) {
        std::fputs("Unknown method for adjusting distribution zero\n", stderr);
        // Unlike a missing model, this doesn't end the process; the record stays as it was.
        return;
    }
    // The second time takes away what the first one's search was off.
    const int times = method == toIntervalMean ? 1 : 2;
    // For the interval method, one shift by the true mean comes first, to bring the distribution
    // towards the interval before its mean there is taken.
    for (int i = 0; i < times; ++i)
        param->q0 -= method == toPeak ? peakOfRDDmodel(param) : trueMeanOfRDDmodel(param);
    if (method == toIntervalMean) adjustIntervalMean(*param);
}

double rdd_model_wrapper(void* param, double x) { return calculateRDDmodel(record(param), x); }
double x_rdd_model_wrapper(void* param, double x) { return x * rdd_model_wrapper(param, x); }
// Negated, as the searches look for minima.
double rdd_neg_exptail_wrapper(void* param, double x) { return -expTailRDDmodel(record(param), x); }
double rdd_neg_poisson_wrapper(void* param, double x) { return -poissonRDDmodel(record(param), x); }
double rdd_poisson_wrapper(void* mean, double x) {
    return rdd_poisson(x, *static_cast<const double*>(mean));
}

double rdd_poisson_integrand(void* at, double y) {
    const auto& [param, height] = *static_cast<const WithHeight*>(at);
    // The counts take y - q0 of the height and the tail model the rest. That model counts from q0
    // itself, so q0 is added back: with q0 = 2, height 10 and y = 5, the counts take 3 and the
    // model is asked at 7.
    return rdd_poisson((y - param->q0) / param->quantum, param->lambda) *
           expTailRDDmodel(param, height - y + param->q0);
}

double rdd_add_multi_pixel_wrapper(void* at, double y) {
    const auto& [param, pixels, height] = *static_cast<const WithPixels*>(at);
    return calculateRDDmodel(param, y) * multiPixelRDDmodel(param, pixels - 1, height - y);
}

double rdd_lngamma(double x) { return std::lgamma(x); }
// Equal to 2 - erfc(x), but without the loss of digits: at x = -6 the subtraction would give 0
// instead of about 2e-17.
double rdd_two_minus_erfc(double x) { return std::erfc(-x); }
double rdd_poisson(double k, double lambda) {
    // Logarithms keep large powers and factorials from overflowing. For k = 2 and lambda = 3 this
    // is 9 / 2 * exp(-3), about 0.224. Lambda must be above 0.
    return std::exp(k * std::log(lambda) - lambda - rdd_lngamma(k + 1));
}
