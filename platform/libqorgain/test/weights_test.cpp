/*
 * Fits two shapes on five bins, a peak and a flat background, to counts whose likeliest weights
 * are known, and checks both the weights and the log likelihood that fitWeights returns.
 */
#include "weights.h"

#include <cmath>
#include <gmock/gmock.h>

using qorgain::Mixture;
using qorgain::Spectrum;

namespace {

const double peak[] = {0, 0.1, 0.8, 0.1, 0}, flat[] = {1, 1, 1, 1, 1};

// Fills the total and the list of filled bins along with the counts, since fitWeights reads all
// three.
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
        // ln L without the term that depends on the counts alone. A bin without counts adds only
        // minus its expectation: in the dip, 20 counts over 5 bins make 4 each, and the middle bin
        // adds -4.
        double expected = 0;
        for (int bin = 0; bin < 5; ++bin) {
            const double model = peakWeight * peak[bin] + flatWeight;
            expected += (counts[bin] > 0 ? counts[bin] * std::log(model) : 0) - model;
        }
        EXPECT_NEAR(logLikelihood, expected, 1e-6) << name;
    }
}
