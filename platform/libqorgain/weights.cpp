/*
 * Finds the weights, none negative, that make a sum of shapes the likeliest expectation of Poisson
 * counts. fitWeights starts from equal shares, then repeats: slopeAt gives ln L with its
 * derivatives, newtonStep a step for the weights that may move, and a step that lowers ln L gives
 * way to a gentler scaling. The weights and their slope are replaced together, so the value
 * returned belongs to the weights left in the mixture.
 */
#include "weights.h"

#include <algorithm>
#include <cmath>
#include <utility>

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

Slope slopeAt(const Spectrum& spectrum, const Mixture& mixture, const Vector& areas) {
    Slope slope;
    // Bins without counts add only their expectation, which the areas below cover for the whole
    // spectrum.
    for (int bin : spectrum.filled) {
        const double counts = spectrum.counts[bin], expected = mixture.at(bin);
        slope.logLikelihood += counts * std::log(expected);
        Vector share{};
        for (int k = 0; k < mixture.shapeCount; ++k) share[k] = mixture.shapes[k][bin] / expected;
        for (int k = 0; k < mixture.shapeCount; ++k) {
            slope.gradient[k] += counts * share[k];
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

/// Newton's step over the shapes that are free to move; a shape whose pivot vanishes stays.
Vector newtonStep(Slope slope, int count, const std::array<bool, maxShapes>& free) {
    for (int k = 0; k < count; ++k) {
        // Zeros in its row and column take a held shape out of the others' equations, and its
        // pivot of 0 fails the test below.
        if (free[k]) continue;
        for (int l = 0; l < count; ++l) slope.curvature[k][l] = slope.curvature[l][k] = 0;
        slope.gradient[k] = 0;
    }
    Matrix& matrix = slope.curvature;
    Vector& right = slope.gradient;
    const Matrix original = matrix;
    for (int k = 0; k < count; ++k) {  // positive semi-definite: no pivoting needed
        // Each pivot is measured against its value before the elimination. Of two proportional
        // shapes, the second loses its pivot to the first and keeps its weight.
        if (!(matrix[k][k] > 1e-12 * original[k][k])) continue;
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

}  // namespace

double qorgain::fitWeights(const Spectrum& spectrum, Mixture& mixture) {
    const int count = mixture.shapeCount;
    Vector areas{};
    for (int k = 0; k < count; ++k) {
        for (size_t bin = 0; bin < spectrum.counts.size(); ++bin)
            areas[k] += mixture.shapes[k][bin];
        // Each shape starts with the same share of the counts: a total of 110 and areas of 1 and 5
        // give weights of 55 and 11.
        mixture.weights[k] = spectrum.total / (count * areas[k]);
    }
    Slope here = slopeAt(spectrum, mixture, areas);
    constexpr int maxSteps = 200;
    for (int i = 0; i < maxSteps; ++i) {
        std::array<bool, maxShapes> free{};
        double error = 0;  // in counts
        for (int k = 0; k < count; ++k) {
            // A weight of 0 is free only if ln L rises with it; otherwise it is at its limit, and
            // its gradient doesn't count as an error.
            free[k] = mixture.weights[k] > 0 || here.gradient[k] > 0;
            if (free[k])
                error = std::max(error, std::abs(here.gradient[k]) *
                                            std::max(mixture.weights[k], 1e-9 / areas[k]));
        }
        // A spectrum without counts ends here at once: its weights start at 0, no gradient is
        // positive and the error is 0.
        if (error <= 1e-9 * spectrum.total) break;

        Mixture next = mixture;
        const Vector step = newtonStep(here, count, free);
        for (int k = 0; k < count; ++k)
            next.weights[k] = std::max(0.0, mixture.weights[k] + step[k]);
        Slope there = slopeAt(spectrum, next, areas);
        // Negated so that a NaN counts as a failure too.
        if (!(there.logLikelihood >= here.logLikelihood)) {
            // Too far. Scaling each weight by what its shape explains never makes it worse.
            next = mixture;
            for (int k = 0; k < count; ++k) next.weights[k] *= 1 + here.gradient[k] / areas[k];
            there = slopeAt(spectrum, next, areas);
        }
        // A step that leaves ln L equal is still taken, but it is the last one.
        const bool stuck = !(there.logLikelihood > here.logLikelihood);
        if (there.logLikelihood >= here.logLikelihood) {
            mixture = next;
            here = there;
        }
        if (stuck) break;
    }
    return here.logLikelihood;
}
