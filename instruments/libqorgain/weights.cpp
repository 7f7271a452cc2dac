/*
 * Finds the non-negative weights that maximise a Poisson likelihood, by Newton's method with some
 * weights held at zero. fitWeights turns the weights at hand into a start, then repeats two moves:
 * possibleStep derives a step from the gradient and curvature, and advance shortens it until ln L
 * rises. Mixture and Slope must change together, as the next step takes the slope to belong to the
 * current weights.
 */
#include "weights.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace {

using qorgain::maxShapes;
using qorgain::Mixture;
using qorgain::Spectrum;
using Vector = std::array<double, maxShapes>;
using Matrix = std::array<Vector, maxShapes>;

struct Slope {
    double logLikelihood = 0;
    Vector gradient{};
    Matrix curvature{};  // minus the second derivatives
};

// Bins without counts add nothing to the gradient or curvature but the model's own sum, which the
// areas supply after the loop. So the cost goes with the filled bins.
Slope slopeAt(const Spectrum& spectrum, const Mixture& mixture, const Vector& areas) {
    Slope slope;
    for (int bin : spectrum.filled) {
        const double counts = spectrum.counts[bin], expected = mixture.at(bin);
        slope.logLikelihood += counts * std::log(expected);
        Vector share{};
        for (int k = 0; k < mixture.shapeCount; ++k) share[k] = mixture.shapes[k][bin] / expected;
        for (int k = 0; k < mixture.shapeCount; ++k) {
            slope.gradient[k] += counts * share[k];
            // Only the lower triangle is summed; it's mirrored once the bins are done.
            for (int l = 0; l <= k; ++l) slope.curvature[k][l] += counts * share[k] * share[l];
        }
    }
    for (int k = 0; k < mixture.shapeCount; ++k) {
        slope.logLikelihood -= mixture.weights[k] * areas[k];
        slope.gradient[k] -= areas[k];
        for (int l = 0; l < k; ++l) slope.curvature[l][k] = slope.curvature[k][l];
    }
    return slope;
}

using Choice = std::array<bool, maxShapes>;

/// Newton's step over the chosen shapes; one whose pivot vanishes stays.
Vector newtonStep(Slope slope, int count, const Choice& chosen) {
    // A shape left out gets an empty row and column, so its pivot is 0 and its step stays 0.
    for (int k = 0; k < count; ++k) {
        if (chosen[k]) continue;
        for (int l = 0; l < count; ++l) slope.curvature[k][l] = slope.curvature[l][k] = 0;
        slope.gradient[k] = 0;
    }
    Matrix& matrix = slope.curvature;
    Vector& right = slope.gradient;
    // Pivots are judged against the diagonal before elimination. Of two identical shapes the
    // second is left with c - c = 0, so it stays and the first takes the whole step.
    const Matrix original = matrix;
    for (int k = 0; k < count; ++k) {  // positive semi-definite: no pivoting needed
        if (!(matrix[k][k] > 1e-12 * original[k][k])) continue;
        // Clearing the rows above the pivot as well as those below saves a back substitution.
        for (int row = 0; row < count; ++row) {
            if (row == k) continue;
            const double factor = matrix[row][k] / matrix[k][k];
            for (int l = k; l < count; ++l) matrix[row][l] -= factor * matrix[k][l];
            right[row] -= factor * right[k];
        }
    }
    Vector step{};
    for (int k = 0; k < count; ++k)
        if (matrix[k][k] > 1e-12 * original[k][k]) step[k] = right[k] / matrix[k][k];
    return step;
}

// Events that each shape brings at a weight of 1, over all bins including the empty ones.
// guessWeights divides by them, so they must be above 0.
Vector areasOf(const Spectrum& spectrum, const Mixture& mixture) {
    Vector areas{};
    for (int k = 0; k < mixture.shapeCount; ++k)
        areas[k] =
            std::accumulate(mixture.shapes[k], mixture.shapes[k] + spectrum.counts.size(), 0.0);
    return areas;
}

/// Close to the weights at hand, but with a share of the events for each shape, so that none is
/// stuck at zero.
void guessWeights(double total, const Vector& areas, Mixture& mixture) {
    const double even = total / mixture.shapeCount;
    const double known =
        std::inner_product(areas.begin(), areas.end(), mixture.weights.begin(), 0.0);
    // With 100 events and two shapes that held them 3 to 1, the start is 0.95 * 75 + 2.5 = 73.75
    // and 0.95 * 25 + 2.5 = 26.25 events. The sum stays 100.
    for (int k = 0; k < mixture.shapeCount; ++k) {
        const double events =
            known > 0 ? 0.95 * total * mixture.weights[k] * areas[k] / known + 0.05 * even : even;
        mixture.weights[k] = events / areas[k];
    }
}

/// The same over all shapes that may move: a weight of zero can only rise.
Vector possibleStep(const Mixture& mixture, const Slope& slope) {
    const int count = mixture.shapeCount;
    Choice chosen{};
    for (int k = 0; k < count; ++k) chosen[k] = mixture.weights[k] > 0 || slope.gradient[k] > 0;
    // Holding one shape changes the steps of the others, so they are solved again. Each further
    // round has dropped at least one shape, which ends the loop.
    while (true) {
        const Vector step = newtonStep(slope, count, chosen);
        bool possible = true;
        for (int k = 0; k < count; ++k) {
            if (mixture.weights[k] > 0 || step[k] >= 0) continue;
            chosen[k] = possible = false;
        }
        if (possible) return step;
    }
}

/// Goes along the step as far as no weight becomes negative, or less far if only that makes the
/// counts likelier. False when nothing does.
bool advance(const Spectrum& spectrum, const Vector& areas, const Vector& step, Mixture& mixture,
             Slope& slope) {
    double length = 1;
    // A weight of 2 with a step of -8 limits the length to 0.25, where it just reaches zero.
    for (int k = 0; k < mixture.shapeCount; ++k)
        if (mixture.weights[k] + step[k] < 0)
            length = std::min(length, -mixture.weights[k] / step[k]);
    constexpr int maxHalvings = 30;
    for (int i = 0; i < maxHalvings; ++i, length /= 2) {
        Mixture next = mixture;
        for (int k = 0; k < mixture.shapeCount; ++k) {
            next.weights[k] += length * step[k];
            // What rounding leaves of a weight would stop the next step.
            if (next.weights[k] < 1e-12 * mixture.weights[k]) next.weights[k] = 0;
        }
        const Slope there = slopeAt(spectrum, next, areas);
        // A trial whose model is 0 in a filled bin has ln L of minus infinity and is refused here.
        // The negated comparison refuses NaN too.
        if (!(there.logLikelihood > slope.logLikelihood)) continue;
        mixture = next;
        slope = there;
        return true;
    }
    return false;
}

}  // namespace

double qorgain::fitWeights(const Spectrum& spectrum, Mixture& mixture) {
    const Vector areas = areasOf(spectrum, mixture);
    guessWeights(spectrum.total, areas, mixture);
    Slope slope = slopeAt(spectrum, mixture, areas);
    constexpr int maxSteps = 100;
    for (int i = 0; i < maxSteps; ++i) {
        const Vector step = possibleStep(mixture, slope);
        // The rise of ln L that the quadratic approximation promises for the full step. Without
        // counts the weights start at 0, nothing can rise and the loop ends at once.
        const double gain =
            std::inner_product(step.begin(), step.end(), slope.gradient.begin(), 0.0) / 2;
        if (!(gain > 1e-12 * spectrum.total)) break;
        if (!advance(spectrum, areas, step, mixture, slope)) break;
    }
    return slope.logLikelihood;
}
