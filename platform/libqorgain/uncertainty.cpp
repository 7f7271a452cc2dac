/*
 * Finds the sigmas of a fit's shift and width by trying values around the best one, by likelihood
 * and by chi-square. For each of the two, a construct function spreads trials over a multiple of
 * the distance at which ln L falls by 0.5; the compute functions then fill a curve over these
 * trials and take half its width as sigma. They check neither the fit nor the trials, so the
 * construct function must have returned true before.
 */
#include <algorithm>
#include <cmath>
#include <limits>

#include "groupfit.h"

namespace {

using qorgain::FitResults;
using qorgain::GroupFit;

/// How far the fitted value must change for ln L to fall by 0.5; NaN when it doesn't.
template <typename Function>
double distanceOfFall(double firstStep, double best, Function logLikelihoodAt) {
    constexpr double wanted = 0.5;
    double distance = firstStep;
    double fall = best - logLikelihoodAt(distance);
    // Doubles the step until ln L has fallen far enough, at most 40 times. A NaN fall ends the
    // loop too, and the negated test below catches it.
    for (int i = 0; i < 40 && fall < wanted; ++i) fall = best - logLikelihoodAt(distance *= 2);
    if (!(fall >= wanted)) return NAN;
    // Near the top the fall grows as the square of the distance.
    for (int i = 0; i < 20 && std::abs(fall - wanted) > 0.01; ++i)
        fall = best - logLikelihoodAt(distance *= std::sqrt(wanted / std::max(fall, wanted / 100)));
    // The last distance tried, even if 20 corrections didn't bring the fall within 0.01 of 0.5. A
    // fall of 2 halves the distance, as sqrt(0.5 / 2) is 0.5; the floor of 0.005 keeps one
    // correction from growing it more than tenfold.
    return distance;
}

// Spaces the trials evenly, which halfWidthAt() relies on, even where the lower limit cuts the
// range short: 5 trials for middle 1, reach 3 and limit 0 are 0, 1, 2, 3, 4, and the middle is no
// longer central.
void spread(double middle, double reach, double lowest, std::vector<double>& trials) {
    const int intervals = std::max<int>(1, static_cast<int>(trials.size()) - 1);
    const double low = std::max(lowest, middle - reach);
    for (size_t i = 0; i < trials.size(); ++i)
        trials[i] = low + (middle + reach - low) * static_cast<double>(i) / intervals;
}

/// From the lowest value to one side, where the values have risen by so much; NaN if they haven't.
/// The root of a rise is nearly straight, so it's the one to interpolate.
double crossing(const std::vector<double>& x, const std::vector<double>& values, int lowest,
                int direction, double bottomPlace, double bottom, double rise) {
    double place = bottomPlace, root = 0;
    for (int i = lowest; i >= 0 && i < static_cast<int>(x.size()); i += direction) {
        // The bottom usually lies between trials, so the lowest trial itself may be on the other
        // side of it.
        if ((x[i] - bottomPlace) * direction <= 0) continue;
        const double next = std::sqrt(std::max(0.0, values[i] - bottom));
        // Rises of 0.32 and 0.72 at two trials have the roots 0.566 and 0.849; that of 0.5, 0.707,
        // is halfway between them, and so is the crossing.
        if (next >= std::sqrt(rise))
            return place + (x[i] - place) * (std::sqrt(rise) - root) / (next - root);
        place = x[i];
        root = next;
    }
    return NAN;
}

/// Half the distance between the places, left and right of the bottom, where values have risen.
double halfWidthAt(const std::vector<double>& x, const std::vector<double>& values, double rise) {
    const int count = static_cast<int>(x.size());
    const int lowest =
        static_cast<int>(std::min_element(values.begin(), values.end()) - values.begin());
    // With the lowest value at either end, one side of the curve is missing.
    if (lowest == 0 || lowest >= count - 1) return NAN;
    // The bottom of the parabola through the three lowest values, which are evenly spaced.
    const double left = values[lowest - 1], middle = values[lowest], right = values[lowest + 1];
    // Values of 1.5625, 0.0625 and 0.5625 give curvature 2 and slope -0.5, thus an offset of 0.25
    // intervals and a bottom of 0.
    const double curvature = left - 2 * middle + right, slope = (right - left) / 2;
    const double offset = curvature > 0 ? -slope / curvature : 0;
    const double place = x[lowest] + offset * (x[1] - x[0]);
    const double bottom = middle + slope * offset / 2;
    return (crossing(x, values, lowest, 1, place, bottom, rise) -
            crossing(x, values, lowest, -1, place, bottom, rise)) /
           2;
}

/// Sets ln L less its best at each trial and returns the sigma that follows.
template <typename Evaluate>
double likelihoodSigma(const GroupFit& fit, const std::vector<double>& trials,
                       std::vector<double>& likelihoods, Evaluate logLikelihoodAt) {
    for (size_t i = 0; i < trials.size(); ++i)
        likelihoods[i] = fit.logLikelihood - logLikelihoodAt(trials[i]);
    const double sigma = halfWidthAt(trials, likelihoods, 0.5);
    // halfWidthAt() looks for a minimum, so the curve is kept as a fall until here.
    for (double& value : likelihoods) value = -value;
    return sigma;
}

// Sets chi-square per degree of freedom at each trial. Sigma is where chi-square itself has risen
// by 1, so the curve must rise by 1 / freedom, which is 0.02 for 50 degrees.
template <typename Evaluate>
double chiSquareSigma(GroupFit& fit, const std::vector<double>& trials,
                      std::vector<double>& chiSquares, Evaluate logLikelihoodAt) {
    for (size_t i = 0; i < trials.size(); ++i) {
        // Called for what it leaves in the fit, as chiSquare() isn't told the trial.
        logLikelihoodAt(trials[i]);
        chiSquares[i] = fit.chiSquare() / fit.freedom;
    }
    return halfWidthAt(trials, chiSquares, 1.0 / fit.freedom);
}

auto byShift(GroupFit& fit) {
    return [&fit](double shift) { return fit.logLikelihoodAt(shift); };
}

// The shift stays at its best value while the width varies.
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
    // The arrays keep their lengths, which decide how many trials spread() makes.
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
    // A shift has no lower limit. A distance of 2 and a factor of 3 put the trials up to 6 to
    // either side.
    spread(fit.shift, factor * distance, -std::numeric_limits<double>::infinity(), results.shifts);
    return true;
}

void qorgain::computeLikelihoodShift(FitResults& results) {
    results.shiftSigmaLikelihood = likelihoodSigma(*results.fit, results.shifts,
                                                   results.shiftLikelihood, byShift(*results.fit));
}

void qorgain::computeChi2ShiftUncertainty(FitResults& results) {
    results.shiftSigmaChiSquare =
        chiSquareSigma(*results.fit, results.shifts, results.shiftChiSquare, byShift(*results.fit));
}

bool qorgain::constructWidthArray(FitResults& results, double firstStep, double factor) {
    GroupFit& fit = *results.fit;
    if (!fit.successful) return false;
    const double distance = distanceOfFall(firstStep, fit.logLikelihood, [&](double change) {
        return byWidth(fit)(fit.width + change);
    });
    if (std::isnan(distance)) return false;
    // Widths below 0 aren't tried, so a narrow best width gets fewer trials below it than above.
    spread(fit.width, factor * distance, 0, results.widths);
    return true;
}

void qorgain::computeLikelihoodWidth(FitResults& results) {
    results.widthSigmaLikelihood = likelihoodSigma(*results.fit, results.widths,
                                                   results.widthLikelihood, byWidth(*results.fit));
}

void qorgain::computeChi2WidthUncertainty(FitResults& results) {
    results.widthSigmaChiSquare =
        chiSquareSigma(*results.fit, results.widths, results.widthChiSquare, byWidth(*results.fit));
}
