/*
 * Checks the weight fit against weights known beforehand and, on random counts, against the
 * conditions that hold at a maximum. Both tests turn plain counts into a Spectrum, let fitWeights
 * change the mixture in place and read the weights back. The second test keeps one mixture through
 * its 300 rounds, so each fit starts from the weights that the last one left.
 */
#include "weights.h"

#include <cmath>
#include <gmock/gmock.h>
#include <random>

using qorgain::Mixture;
using qorgain::Spectrum;

namespace {

const double peak[] = {0, 0.1, 0.8, 0.1, 0}, flat[] = {1, 1, 1, 1, 1};

// The fit sums over the filled bins only and takes its starting scale from the total, so both must
// agree with the counts.
Spectrum spectrumOf(std::vector<double> counts) {
    Spectrum spectrum;
    for (int bin = 0; bin < static_cast<int>(counts.size()); ++bin) {
        spectrum.total += counts[bin];
        if (counts[bin] > 0) spectrum.filled.push_back(bin);
    }
    spectrum.counts = std::move(counts);
    return spectrum;
}

}  // namespace

TEST(FitWeights, FindsTheLikeliestWeights) {
    const struct {
        const char* name;
        std::vector<double> counts;
        double peakWeight, flatWeight;
    } cases[] = {
        // Counts that the model meets exactly are their own likeliest expectation.
        {"peak on background", {2, 12, 82, 12, 2}, 100, 2},
        {"peak alone", {0, 10, 80, 10, 0}, 100, 0},
        // A dip can't be a negative peak.
        {"dip", {5, 5, 0, 5, 5}, 0, 4},
    };
    for (const auto& [name, counts, peakWeight, flatWeight] : cases) {
        Mixture mixture{2, {peak, flat}, {}};
        const double logLikelihood = fitWeights(spectrumOf(counts), mixture);
        EXPECT_NEAR(mixture.weights[0], peakWeight, 1e-5) << name;
        EXPECT_NEAR(mixture.weights[1], flatWeight, 1e-5) << name;
        double expected = 0;
        for (int bin = 0; bin < 5; ++bin) {
            const double model = peakWeight * peak[bin] + flatWeight;
            // An empty bin adds only -model. That also keeps log(0) out of the sum for the lone
            // peak, whose model is 0 in the outer bins.
            expected += (counts[bin] > 0 ? counts[bin] * std::log(model) : 0) - model;
        }
        EXPECT_NEAR(logLikelihood, expected, 1e-6) << name;
    }
}

TEST(FitWeights, LeavesNoWeightThatShouldMove) {
    // A peak so wide that little tells it from the background.
    const double wide[] = {0.16, 0.2, 0.22, 0.22, 0.2}, falling[] = {1, 0.75, 0.5, 0.25, 0},
                 rising[] = {0, 0.25, 0.5, 0.75, 1};
    // The fixed seed repeats the same counts on each run with a given standard library.
    std::mt19937 engine(1);
    std::poisson_distribution<int> draw(4);
    Mixture mixture{3, {wide, falling, rising}, {}};
    for (int i = 0; i < 300; ++i) {
        std::vector<double> counts(5);
        for (double& count : counts) count = draw(engine);
        fitWeights(spectrumOf(counts), mixture);
        for (int k = 0; k < 3; ++k) {
            double gradient = 0;  // of ln L, for a weight that is worth one more event
            double area = 0;
            for (int bin = 0; bin < 5; ++bin) {
                if (counts[bin] > 0)
                    gradient += counts[bin] * mixture.shapes[k][bin] / mixture.at(bin);
                gradient -= mixture.shapes[k][bin];
                area += mixture.shapes[k][bin];
            }
            // At the maximum a weight above zero has no gradient left, while one held at zero may
            // have a negative one. So the upper bound applies to all weights and the lower bound
            // only to positive ones.
            EXPECT_LT(gradient / area, 1e-4) << i;
            if (mixture.weights[k] > 0) {
                EXPECT_GT(gradient / area, -1e-4) << i;
            }
        }
    }
}
