/*
 * Checks calculated rows against shares and curves worked out independently. sampleModel supplies
 * a small model whose numbers are easy to follow, and each test changes the part it is about
 * before asking for a row. Sums over channels test the shares of the parts, single channels test
 * their shape, and two tests cover input that must throw.
 */
#include "lineresponse.h"

#include <cmath>
#include <gmock/gmock.h>

using namespace qmvrmf;
using testing::DoubleNear;

namespace {

constexpr double lineEnergy = 2.0005;  // keV, in the middle of a channel

/// Channels of 1 eV up to 3 keV. Photons of 2 keV have an escape peak at 1 keV; 20 % of the
/// response is in the tail, 10 % in the peak and 30 % in the continuum.
ResponseModel sampleModel(MatrixSize size) {
    ResponseModel model;
    model.size = size;
    model.weightings.add(0, 0, 1);
    // The width grows from 6 eV at 0 to 14 eV at 4 keV, so a line at 2 keV has 10 eV and its
    // escape peak at 1 keV has 8 eV. The core reaches 100 channels to either side.
    model.sigmaTable = {{0.1, 0.1, 0.1}, {0, 4}, {{0.006, 0.014}}};
    model.tauTable = {.rangeTau = 0.2,
                      .energy = {0, 4},
                      .tau = {0.01, 0.01},
                      .fracTau = {0.2, 0.2},
                      .fracElc = {0.3, 0.3},
                      .fracPeak = {{0.1, 0.1}},
                      .peakEnergy = {1}};
    model.input = responsematrix::inputBins(0, responsematrix::readIntervals("1", "3000"));
    model.channels = responsematrix::outputChannels(0, 1, 3000, 1);
    return model;
}

// The channel at end is not included.
double sumBetween(const std::vector<double>& row, int first, int end) {
    double sum = 0;
    for (int channel = first; channel < end; ++channel) sum += row[channel];
    return sum;
}

// The normal distribution per keV. The constant is 2 sqrt(2 ln 2), the ratio of full width at half
// maximum to sigma; multiplying the result by 0.001 gives the share of a 1 eV channel.
double density(double distance, double fwhm) {
    const double sigma = fwhm / 2.3548200450309493;
    return std::exp(-0.5 * distance * distance / sigma / sigma) / sigma / std::sqrt(2 * M_PI);
}

}  // namespace

TEST(LineResponse, HasTheFractionsOfItsParts) {
    const struct {
        const char* name;
        MatrixSize size;
        double emincont, lowestInput, peak, continuum;
    } cases[] = {
        {"core", coreOnly, 0, 0, 0, 0},
        {"core and tail", withTail, 0, 0, 0, 0},
        {"with escape peak", withPeaks, 0, 0, 0.1, 0},
        {"with continuum", withContinuum, 0, 0, 0.1, 0.3},
        {"continuum from above the line", withContinuum, 2.5, 0, 0.1, 0},
        {"escape peak below the lowest input", withContinuum, 0, 1.5, 0, 0.3},
    };
    for (const auto& [name, size, emincont, lowestInput, peak, continuum] : cases) {
        ResponseModel model = sampleModel(size);
        model.emincont = emincont;
        model.input = responsematrix::inputBins(lowestInput * 1000,
                                                responsematrix::readIntervals("1", "1500"));
        // Photons of 1.5 keV lie in the last bin or the first; both see the same.
        const int bin = lowestInput == 0 ? 1499 : 0;
        const std::vector<double> row = LineResponse(model).row(bin);
        const int line = model.channels.at(model.input.mid[bin]), escape = line - 1000;
        EXPECT_NEAR(sumBetween(row, 0, 3000), 1, 1e-12) << name;
        const double inEscape = sumBetween(row, escape - 100, escape + 101);
        EXPECT_NEAR(inEscape, peak + continuum * 201 / (line + 1), 1e-9) << name;
        // Halfway between the escape peak and the line nothing but the continuum contributes: the
        // tail ends 200 channels below the line and the peak reaches 100 channels.
        EXPECT_NEAR(row[line - 500], continuum / (line + 1), 1e-12) << name;
    }
}

TEST(LineResponse, IsAGaussianWithAnExponentialTail) {
    ResponseModel model = sampleModel(withPeaks);
    model.input = {};
    // On a channel's lower edge the tail begins where the line is.
    const double energy = 2.0000001;
    // This bin is there for the escape peak: it puts 1 keV within the input range, and its centre
    // at 1 keV supplies the width of 8 eV.
    model.input.add(0.9, 1.1);
    model.input.add(energy, energy);
    const std::vector<double> row = LineResponse(model).row(1);
    const double sigma = 0.010 / 2.3548200450309493, tau = 0.01;
    // An exponential below the line, convolved with the Gaussian core and normalised to 1.
    const auto tail = [&](double distance) {
        return std::exp(distance / tau + sigma * sigma / (2 * tau * tau)) *
               std::erfc(distance / (sigma * M_SQRT2) + sigma / (tau * M_SQRT2)) / (2 * tau);
    };
    for (int channel = 1900; channel < 2050; ++channel) {
        const double distance = model.channels.bins.mid[channel] - energy;
        // The core has what the tail's 0.2 and the peak's 0.1 leave over.
        const double expected = 0.7 * density(distance, 0.010) + 0.2 * tail(distance);
        // The tolerance is 0.2 % of the unsmoothed tail's highest channel: 0.2 * 0.001 / 0.01 =
        // 0.02, so 0.00004.
        ASSERT_NEAR(row[channel], expected * 0.001, 0.002 * 0.2 * 0.001 / tau) << channel;
    }
    // The escape peak is as wide as a line of its own energy.
    EXPECT_NEAR(row[1000], 0.1 * density(0.0005, 0.008) * 0.001, 1e-7);
}

TEST(LineResponse, AddsPixelsWithTheirWeights) {
    ResponseModel model = sampleModel(coreOnly);
    model.weightings = {};
    model.weightings.add(0, 0, 0.5);
    model.weightings.add(1, 2, 0.3);
    model.sigmaTable.fwhm = {{0.01, 0.01}, {0.02, 0.02}};
    const int bin = model.channels.at(lineEnergy);
    const std::vector<double> row = LineResponse(model).row(bin);
    // Weights aren't scaled to add up to 1: 0.5 and 0.3 give a row that sums to 0.8.
    EXPECT_NEAR(sumBetween(row, 0, 3000), 0.8, 1e-12);
    EXPECT_NEAR(row[bin], (0.5 * density(0, 0.01) + 0.3 * density(0, 0.02)) * 0.001, 1e-12);
}

TEST(LineResponse, FailsForALineOutsideTheChannels) {
    ResponseModel model = sampleModel(withPeaks);
    // Follows the 3000 bins of the sample, so its index is 3000. It lies above the last channel,
    // which ends at 3 keV.
    model.input.add(4, 4.001);
    LineResponse response(model);
    EXPECT_THAT([&] { response.row(3000); },
                testing::ThrowsMessage<std::runtime_error>(
                    testing::HasSubstr("response matrix is not properly normalized")));
}

TEST(LineResponse, NeedsTheTailsLengthWhereItHasAShare) {
    ResponseModel model = sampleModel(withTail);
    model.tauTable.tau = {NAN, NAN};
    EXPECT_THAT([&] { LineResponse(model).row(2000); },
                testing::ThrowsMessage<std::runtime_error>(testing::HasSubstr("TAU of the")));
    // With no share in the tail the same NaN lengths must neither throw nor reach the row.
    model.tauTable.fracTau = {0, 0};
    EXPECT_NEAR(sumBetween(LineResponse(model).row(2000), 0, 3000), 1, 1e-12);
}
