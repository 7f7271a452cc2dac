#pragma once

#include <array>
#include <vector>

namespace qorgain {

constexpr int maxShapes = 3;

/// Counts a bin, and the bins that have any.
struct Spectrum {
    std::vector<double> counts;
    std::vector<int> filled;
    double total = 0;
};

/// A model of counts: up to three shapes, none negative, each times a weight, none negative.
struct Mixture {
    int shapeCount = 0;
    std::array<const double*, maxShapes> shapes{};
    std::array<double, maxShapes> weights{};

    double at(int bin) const {
        double sum = 0;
        for (int k = 0; k < shapeCount; ++k) sum += weights[k] * shapes[k][bin];
        return sum;
    }
};

/// Sets the weights that make the counts likeliest, as Poisson numbers around the model, and
/// returns ln L without the term that depends on the counts alone.
double fitWeights(const Spectrum& spectrum, Mixture& mixture);

}  // namespace qorgain
