/// What remains of a CCD pixel's dark level after the correction on board: its distribution over
/// pulse heights, for one pixel or the sum of several.
///
/// A record begins without a model, and the process ends where one is needed.
#pragma once

#include <fitsio.h>

#include <cstdio>

#pragma GCC visibility push(default)

struct RDDparam {
    int model;  ///< 0 none, 1 exponential tail, 2 Poisson
    /// A Gaussian, of which the share frac is convolved with an exponential tail, at q0.
    double frac, sigma, tail, q0;
    double sigOverTail, sigOverTail2, gaussNorm, halfOverTail, invSqrt2;
    /// The Poisson model convolves this with lambda counts of a quantum each.
    double lambda, quantum;
    double accuracy;  ///< of integrals and searches
    double poissonNorm;
};

extern "C" {

/// A function of x with what else it needs.
typedef double (*RDDfunction)(void* context, double x);

RDDparam* allocateRDDparam();
void destroyRDDparam(RDDparam* param);
void setExpTailRDDparam(RDDparam* param, double frac, double sigma, double tail, double q0,
                        double accuracy);
void setPoissonRDDparam(RDDparam* param, double frac, double sigma, double tail, double q0,
                        double lambda, double quantum, double accuracy);
double resetq0RDDparam(RDDparam* param, double q0);
void resetsigRDDparam(RDDparam* param, double sigma);

double calculateRDDmodel(const RDDparam* param, double x);
double expTailRDDmodel(const RDDparam* param, double x);
double poissonRDDmodel(const RDDparam* param, double x);
/// The model for the sum of n pixels; 0 for less than one.
double multiPixelRDDmodel(const RDDparam* param, int n, double x);

double peakOfRDDmodel(const RDDparam* param);
double trueMeanOfRDDmodel(const RDDparam* param);
double intervalMeanOfRDDmodel(const RDDparam* param, double a, double b);
/// Moves the peak, the mean or the mean between -40 and 40 to 0, for a method of 0, 1 or 2.
void adjustZeroOfRDDmodel(RDDparam* param, int method);

// Calibration files, for a sensor of 0 or 1, one of its CCDs, a clocking mode and a time. Whatever
// goes wrong ends the process. All but the first close the file.

void readRDDparam(RDDparam* param, const char* path, int sensor, int ccd, int mode, double accuracy,
                  double time);
void readASCIIExpTailRDDparam(RDDparam* param, std::FILE* stream, int sensor, int mode,
                              double accuracy, double time);
void readFITSExpTailRDDparam(RDDparam* param, fitsfile* file, int sensor, int mode, double accuracy,
                             double time);
void readFITSPoissonRDDparam(RDDparam* param, fitsfile* file, int sensor, int ccd, int mode,
                             double accuracy, double time);

// The models as functions of x. Their context is the record, but for the last three: the mean; the
// record with the pulse height; the record with the number of pixels and the pulse height.

double rdd_model_wrapper(void* param, double x);
double x_rdd_model_wrapper(void* param, double x);
double rdd_neg_exptail_wrapper(void* param, double x);
double rdd_neg_poisson_wrapper(void* param, double x);
double rdd_poisson_wrapper(void* mean, double x);
double rdd_poisson_integrand(void* context, double y);
double rdd_add_multi_pixel_wrapper(void* context, double y);

double rdd_lngamma(double x);
double rdd_two_minus_erfc(double x);
/// The Poisson distribution, also between whole numbers.
double rdd_poisson(double k, double lambda);

// Integrals. Refinements count from 1; each takes the sum of the one before.

double rdd_trapezoid(RDDfunction f, void* context, int n, double* sum, double a, double b);
/// From 1 / b to 1 / a, by values inside only.
double rdd_midpoint(RDDfunction f, void* context, int n, double* sum, double a, double b);
/// The polynomial through points that count from 1.
void rdd_poly_interpolate(const double* xa, const double* ya, int n, double* y, double* error,
                          double x);
double rdd_romberg(RDDfunction f, void* context, double a, double b, double eps);
/// From 1 / b to 1 / a.
double rdd_open_romberg(RDDfunction f, void* context, double a, double b, double eps);
double rdd_integral_to_infinity(RDDfunction f, void* context, double a, double eps);
double rdd_infinite_integral(RDDfunction f, void* context, double eps);

/// Goes downhill from p and r until the function rises again. q then lies outside, r between the
/// other two; or, where the last step found a lower place, p and r are in rising order.
void rdd_bracket_minimum(RDDfunction f, void* context, double* p, double* q, double* r);
/// Between ax and cx, which must be in rising order, from bx on.
double rdd_brent_minimum(RDDfunction f, void* context, double ax, double bx, double cx, double tol);
}
#pragma GCC visibility pop
