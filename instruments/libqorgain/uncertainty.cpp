#include <algorithm>
#include <cmath>
#include <limits>

#include "groupfit.h"
#include "maximum.h"

namespace {

using qorgain::FitResults;
using qorgain::GroupFit;
using qorgain::Point;

constexpr double likelihoodFall = 0.5;  // of ln L, at one standard deviation

/// How far the fitted value must change for ln L to fall so much; NaN when it doesn't.
template <typename Function>
double distanceOfFall(double firstStep, double best, Function logLikelihoodAt) {
    double distance = firstStep;
    double fall = best - logLikelihoodAt(distance);
    for (int i = 0; i < 40 && fall < likelihoodFall; ++i)
        fall = best - logLikelihoodAt(distance *= 2);
    if (!(fall >= likelihoodFall)) return NAN;
    // Near the top the fall grows as the square of the distance.
    for (int i = 0; i < 20 && std::abs(fall / likelihoodFall - 1) > 0.02; ++i)
        fall =
            best - logLikelihoodAt(distance *= std::sqrt(likelihoodFall / std::max(fall, 0.005)));
    return distance;
}

void spread(double middle, double reach, double lowest, std::vector<double>& trials) {
    const int intervals = std::max<int>(1, static_cast<int>(trials.size()) - 1);
    const double low = std::max(lowest, middle - reach);
    for (size_t i = 0; i < trials.size(); ++i)
        trials[i] = low + (middle + reach - low) * static_cast<double>(i) / intervals;
}

struct Curve {
    const std::vector<double>&x, &values;
    double sign;  ///< -1 turns a top into a bottom
    double at(int i) const { return sign * values[i]; }
};

/// From the lowest value to one side, where the curve has risen by so much; NaN if it hasn't. The
/// root of a rise is nearly straight, so it's the one to interpolate.
double crossing(const Curve& curve, int lowest, int direction, Point bottom, double rise) {
    double place = bottom.place, root = 0;
    for (int i = lowest; i >= 0 && i < static_cast<int>(curve.x.size()); i += direction) {
        if ((curve.x[i] - bottom.place) * direction <= 0) continue;
        const double next = std::sqrt(std::max(0.0, curve.at(i) - bottom.height));
        if (next >= std::sqrt(rise))
            return place + (curve.x[i] - place) * (std::sqrt(rise) - root) / (next - root);
        place = curve.x[i];
        root = next;
    }
    return NAN;
}

/// Half the distance between the places, left and right of the extreme, where the values differ
/// from it by so much; a negative difference is below a top.
double halfWidthAt(const std::vector<double>& x, const std::vector<double>& values,
                   double difference) {
    const Curve curve{x, values, difference < 0 ? -1.0 : 1.0};
    const int last = static_cast<int>(x.size()) - 1;
    int lowest = 0;
    for (int i = 1; i <= last; ++i)
        if (curve.at(i) < curve.at(lowest)) lowest = i;
    if (lowest == 0 || lowest == last) return NAN;
    // The bottom of the parabola through the three lowest values, which are evenly spaced.
    const double left = curve.at(lowest - 1), middle = curve.at(lowest);
    const double right = curve.at(lowest + 1);
    const double curvature = left - 2 * middle + right, slope = (right - left) / 2;
    const double offset = curvature > 0 ? -slope / curvature : 0;
    const Point bottom{x[lowest] + offset * (x[1] - x[0]), middle + slope * offset / 2};
    const double rise = std::abs(difference);
    return (crossing(curve, lowest, 1, bottom, rise) - crossing(curve, lowest, -1, bottom, rise)) /
           2;
}

/// ln L less its best, and the reduced chi-square, at each trial.
template <typename Function>
void evaluate(GroupFit& fit, const std::vector<double>& trials, std::vector<double>& likelihoods,
              std::vector<double>& chiSquares, Function logLikelihoodAt) {
    for (size_t i = 0; i < trials.size(); ++i) {
        likelihoods[i] = logLikelihoodAt(trials[i]) - fit.logLikelihood;
        chiSquares[i] = fit.chiSquare() / fit.freedom;
    }
}

auto byShift(GroupFit& fit) {
    return [&fit](double shift) { return fit.logLikelihoodAt(shift); };
}

auto byWidth(GroupFit& fit) {
    return [&fit](double width) {
        fit.useWidth(width);
        return fit.logLikelihoodAt(fit.shift);
    };
}

}  // namespace

void qorgain::resetUncertainties(FitResults& results) {
    results.shiftSigmaLikelihood = results.shiftSigmaChiSquare = NAN;
    results.widthSigmaLikelihood = results.widthSigmaChiSquare = NAN;
    for (auto* array : {&results.shifts, &results.shiftLikelihood, &results.shiftChiSquare,
                        &results.widths, &results.widthLikelihood, &results.widthChiSquare})
        std::fill(array->begin(), array->end(), NAN);
}

bool qorgain::constructShiftArray(FitResults& results, double firstStep, double factor) {
    GroupFit& fit = *results.fit;
    if (!fit.successful) return false;
    const double distance = distanceOfFall(firstStep, fit.logLikelihood, [&](double change) {
        return fit.logLikelihoodAt(fit.shift + change);
    });
    if (std::isnan(distance)) return false;
    spread(fit.shift, factor * distance, -std::numeric_limits<double>::infinity(), results.shifts);
    evaluate(fit, results.shifts, results.shiftLikelihood, results.shiftChiSquare, byShift(fit));
    return true;
}

void qorgain::computeLikelihoodShift(FitResults& results) {
    results.shiftSigmaLikelihood =
        halfWidthAt(results.shifts, results.shiftLikelihood, -likelihoodFall);
}

void qorgain::computeChi2ShiftUncertainty(FitResults& results) {
    results.shiftSigmaChiSquare =
        halfWidthAt(results.shifts, results.shiftChiSquare, 1.0 / results.fit->freedom);
}

bool qorgain::constructWidthArray(FitResults& results, double firstStep, double factor) {
    GroupFit& fit = *results.fit;
    if (!fit.successful || fit.widthAtLimit) return false;
    const double distance = distanceOfFall(firstStep, fit.logLikelihood, [&](double change) {
        return byWidth(fit)(fit.width + change);
    });
    if (std::isnan(distance)) return false;
    spread(fit.width, factor * distance, 0, results.widths);
    evaluate(fit, results.widths, results.widthLikelihood, results.widthChiSquare, byWidth(fit));
    return true;
}

void qorgain::computeLikelihoodWidth(FitResults& results) {
    results.widthSigmaLikelihood =
        halfWidthAt(results.widths, results.widthLikelihood, -likelihoodFall);
}

void qorgain::computeChi2WidthUncertainty(FitResults& results) {
    results.widthSigmaChiSquare =
        halfWidthAt(results.widths, results.widthChiSquare, 1.0 / results.fit->freedom);
}
