/*
 * Fits a calibration line to the pulse heights of one group of events. fitEvents() bins the
 * events, takes averages around the fullest window, then looks for the shift of greatest
 * likelihood and, where asked, climbs in width and shift by turns. The GroupFit inside FitResults
 * holds the state of the fit, so initializeFitResults() has to come first, and a width is set
 * before a likelihood is asked for. Status is 0 for a fit and 1 otherwise; a group without a fit
 * keeps its spectrum and averages, while its fitted values are NaN.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "groupfit.h"
#include "maximum.h"

namespace {

using qorgain::CalProfile;
using qorgain::EventData;
using qorgain::FitResults;
using qorgain::GroupFit;

/// By how much a line must raise ln L. Of a hundred groups of mere background, one reaches 5.4 at
/// its likeliest place, while 15 events of a line reach 20.
constexpr double fewestEvidence = 7;

// Runs before each fit, so that a group that fails does not show the values of the one before.
void clearFitted(FitResults& results) {
    for (double* value :
         {&results.shift, &results.width, &results.scale, &results.background, &results.slope,
          &results.chiSquare, &results.averageFitted, &results.fittedRatio})
        *value = NAN;
    std::fill(results.fittedProfile.begin(), results.fittedProfile.end(), NAN);
}

/// Returns how far above the middle of its bin an event lies on average. Whole-number pulse heights
/// all lie alike, which would shift the line by up to half a bin.
double fillSpectrum(const std::vector<EventData>& events, int count, const CalProfile& profile,
                    FitResults& results) {
    std::copy(profile.mesh.begin(), profile.mesh.end(), results.mesh.begin());
    std::fill(results.mesh.begin() + profile.count, results.mesh.end(), NAN);
    std::fill_n(results.spectrum.begin(), profile.count, 0);
    std::fill(results.spectrum.begin() + profile.count, results.spectrum.end(), NAN);
    // The step comes from the first two mesh points, so the mesh has to be evenly spaced and have
    // at least two.
    const double first = profile.mesh[0], step = profile.mesh[1] - first;
    double offsets = 0;
    int counted = 0;
    for (int i = 0; i < count; ++i) {
        // Bins are centred on the mesh points. On a mesh from 100 in steps of 2, an event at 103.2
        // has place 1.6 and bin 2, and adds -0.4 bins, or -0.8, to the offsets.
        const double place = (events[i].energy - first) / step, bin = std::floor(place + 0.5);
        // Put as a negation so that NaN is left out as well, before the cast to an index.
        if (!(bin >= 0 && bin < profile.count)) continue;
        ++results.spectrum[static_cast<size_t>(bin)];
        offsets += place - bin;
        ++counted;
    }
    return counted > 0 ? step * offsets / counted : 0;
}

/// The mean within a radius of itself, so that a feature that has moved is followed; NaN when the
/// window is empty. at(i) and weight(i) give the values.
template <typename At, typename Weight>
double localAverage(int count, double start, double radius, At at, Weight weight) {
    double average = start;
    constexpr int maxMoves = 100;
    for (int move = 0; move < maxMoves; ++move) {
        double sum = 0, weights = 0;
        for (int i = 0; i < count; ++i) {
            if (std::abs(at(i) - average) > radius) continue;
            sum += weight(i) * at(i);
            weights += weight(i);
        }
        const double next = sum / weights;
        // Ends when the mean rests. An empty window gives 0 / 0, and the negated test returns that
        // NaN at once; maxMoves stops a mean that swings between places.
        if (!(std::abs(next - average) > 1e-9 * std::abs(average))) return next;
        average = next;
    }
    return average;
}

/// The counts of the windows around each mesh point.
std::vector<double> countInWindows(const CalProfile& profile, const std::vector<double>& counts,
                                   double radius) {
    const double step = profile.mesh[1] - profile.mesh[0];
    const int reach = static_cast<int>(std::min(radius / step, 1.0 * profile.count));
    std::vector<double> inWindows(profile.count);
    double inWindow = 0;
    // A running sum: one bin enters ahead and one leaves behind. It starts at -reach to fill the
    // first window; counts of 1, 2, 3, 4 with a reach of 1 give 3, 6, 9, 7.
    for (int bin = -reach; bin < profile.count; ++bin) {
        if (bin + reach < profile.count) inWindow += counts[bin + reach];
        if (bin > reach) inWindow -= counts[bin - reach - 1];
        if (bin >= 0) inWindows[bin] = inWindow;
    }
    return inWindows;
}

/// The middle of the window that holds most counts; the feature may have moved out of reach of the
/// place where it should be. Few events leave several places with as many, of which the nearest to
/// that one counts.
double fullestWindow(const CalProfile& profile, const std::vector<double>& counts, double radius) {
    const std::vector<double> inWindows = countInWindows(profile, counts, radius);
    const double most = *std::ranges::max_element(inWindows);
    double nearest = HUGE_VAL;
    for (int first = 0, end = 0; first < profile.count; first = end) {
        end = first + 1;
        // Counts are whole numbers, so their sums are exact and can be compared for equality.
        if (inWindows[first] != most) continue;
        // Adjoining windows that hold the same events are one place.
        while (end < profile.count && inWindows[end] == most) ++end;
        const double middle = profile.mesh[(first + end - 1) / 2];
        if (std::abs(middle - profile.average) < std::abs(nearest - profile.average))
            nearest = middle;
    }
    return nearest;
}

// Needs at least one event, and the events in order of time, since the elapsed time is the last
// less the first.
void describeGroup(const std::vector<EventData>& events, int count, const CalProfile& profile,
                   double binOffset, double radius, FitResults& results) {
    results.eventCount = count;
    results.splitValue = events[0].splitValue;
    results.elapsedTime = events[count - 1].time - events[0].time;
    double sinceFirst = 0;
    // Summing differences keeps the digits that a sum of large times would lose.
    for (int i = 0; i < count; ++i) sinceFirst += events[i].time - events[0].time;
    results.groupTime = events[0].time + sinceFirst / count;

    const double reference = profile.average + profile.referenceOffset;
    const double start = fullestWindow(profile, results.spectrum, radius);
    results.averageUnbinned = localAverage(
        count, start, radius, [&](int i) { return events[i].energy; }, [](int) { return 1.0; });
    // Moving the mesh points by the offset puts them where the events of a bin lie on average.
    results.averageBinned = localAverage(
        profile.count, start, radius, [&](int i) { return profile.mesh[i] + binOffset; },
        [&](int i) { return results.spectrum[i]; });
    results.averageRatio = results.averageBinned / reference;
}

/// Scans the whole range, since a feature of several lines has several likely shifts. NaN when the
/// likelihood still rises at an end of the range.
double likeliestShift(GroupFit& fit, double step, double maxShift, double tolerance) {
    // At least one step each way, and trials beyond the range are clamped to its ends. A step of
    // 0.4 and a maxShift of 1 give 3 steps: -1, -0.8, -0.4, 0 and likewise upwards.
    const int steps = std::max(1, static_cast<int>(std::ceil(maxShift / step)));
    const auto trial = [&](int i) { return std::clamp(i * step, -maxShift, maxShift); };
    int best = -steps;
    double highest = fit.logLikelihoodAt(trial(best));
    for (int i = 1 - steps; i <= steps; ++i) {
        const double height = fit.logLikelihoodAt(trial(i));
        if (height <= highest) continue;
        highest = height;
        best = i;
    }
    const double found = qorgain::maximumBetween(
        trial(std::max(best - 1, -steps)), trial(std::min(best + 1, steps)), tolerance,
        [&](double shift) { return fit.logLikelihoodAt(shift); });
    // A best trial at an end of the range counts only if the search found something higher further
    // in.
    const bool rises = std::abs(best) == steps && highest >= fit.logLikelihoodAt(found);
    return rises ? NAN : found;
}

void storeFit(const GroupFit& fit, const CalProfile& profile, FitResults& results) {
    const double reference = profile.average + profile.referenceOffset;
    results.shift = fit.shift;
    results.width = fit.width;
    results.scale = fit.scale();
    results.background = fit.backgroundAtMiddle();
    results.slope = fit.backgroundSlope();
    results.chiSquare = fit.chiSquare() / fit.freedom;
    results.averageFitted = reference + fit.shift;
    results.fittedRatio = results.averageFitted / reference;
    for (int bin = 0; bin < profile.count; ++bin) results.fittedProfile[bin] = fit.expected(bin);
}

}  // namespace

qorgain::FitResults::FitResults() {
    clearFitted(*this);
    resetUncertainties(*this);
    averageUnbinned = averageBinned = averageRatio = groupTime = elapsedTime = exposure = NAN;
}
qorgain::FitResults::~FitResults() = default;

// Sizes the vectors to the longest mesh; a profile with fewer points leaves the rest NaN. A
// negative number of trials counts as none.
void qorgain::initializeFitResults(const double* mesh, int pointCount, int shiftTrials,
                                   int widthTrials, FitResults& results) {
    results.pointCount = pointCount;
    results.mesh.assign(mesh, mesh + pointCount);
    for (auto* array : {&results.spectrum, &results.fittedProfile}) array->assign(pointCount, NAN);
    for (auto* array : {&results.shifts, &results.shiftLikelihood, &results.shiftChiSquare})
        array->assign(std::max(shiftTrials, 0), NAN);
    for (auto* array : {&results.widths, &results.widthLikelihood, &results.widthChiSquare})
        array->assign(std::max(widthTrials, 0), NAN);
    results.fit = std::make_unique<GroupFit>(pointCount);
}

void qorgain::fitEvents(const std::vector<EventData>& events, int eventCount, CalProfile& profile,
                        double sigma, bool fitWidth, int background, double averageRadius,
                        double startWidth, int maxCycles, double convergence, double shiftStep,
                        double maxShift, double shiftTolerance, double widthStep, double minWidth,
                        double maxWidthChange, double widthTolerance, FitResults& results,
                        int& status) {
    GroupFit& fit = *results.fit;
    clearFitted(results);
    const double binOffset = fillSpectrum(events, eventCount, profile, results);
    describeGroup(events, eventCount, profile, binOffset, averageRadius, results);
    fit.start(profile, results.spectrum, binOffset, background, maxShift);

    status = 1;
    // With a background of 1 and a fitted width, 4 values are fitted, so it takes at least 4
    // counts and 5 points; this keeps the degrees of freedom above 0.
    const int fitted = 2 + background + (fitWidth ? 1 : 0);
    if (fit.totalCounts() < fitted || profile.count <= fitted) return;

    const double start = fitWidth ? std::max(sigma, startWidth) : sigma;
    fit.useWidth(start);
    double shift = likeliestShift(fit, shiftStep, maxShift, shiftTolerance), width = start;
    if (std::isnan(shift)) return;
    double height = fit.logLikelihoodAt(shift);
    // Without a background there is no rival explanation to weigh the line against.
    if (background != noBackground && fit.evidenceOfLine(height) < fewestEvidence) return;
    // A start of 5, a change of 3 and a minWidth of 4 allow 4 to 8; a start too far below minWidth
    // leaves minWidth alone.
    const double narrowest = std::max(minWidth, start - maxWidthChange);
    const double widest = std::max(narrowest, start + maxWidthChange);
    for (int cycle = 0; fitWidth && cycle < maxCycles; ++cycle) {
        width = climb(std::clamp(width, narrowest, widest), widthStep, narrowest, widest,
                      widthTolerance, [&](double trial) {
                          fit.useWidth(trial);
                          return fit.logLikelihoodAt(shift);
                      });
        // The climb may have ended on another trial, so the best width is set again before the
        // shift is sought.
        fit.useWidth(width);
        shift = climb(shift, shiftStep, -maxShift, maxShift, shiftTolerance,
                      [&](double trial) { return fit.logLikelihoodAt(trial); });
        // exchange() stores the new height and returns the old one. Running out of cycles is not
        // treated as a failure.
        const double before = std::exchange(height, fit.logLikelihoodAt(shift));
        if (2 * std::abs(height - before) < convergence) break;
    }
    // A shift at an end of its range is refused, whereas a width there is only marked in
    // widthAtLimit.
    if (std::abs(shift) > maxShift - shiftTolerance) return;

    status = 0;
    fit.successful = true;
    fit.shift = shift;
    fit.width = width;
    fit.widthAtLimit = width < narrowest + widthTolerance || width > widest - widthTolerance;
    fit.logLikelihood = height;
    fit.freedom = profile.count - fitted;
    storeFit(fit, profile, results);
}
