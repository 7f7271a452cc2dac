/*
 * Tests how makeResponse spreads photons of one energy over the output channels: the shares of the
 * peaks, the flat shelf and the profiles that it refuses. The tests get their row from response()
 * with a fixed grid and energy, so only the profile varies.
 */
#include "lineprofile.h"

#include <cmath>
#include <gmock/gmock.h>

using namespace zrprmf;
using testing::HasSubstr;

namespace {

/// Photons of 5 keV in channels of 5 eV.
std::vector<double> response(const LineProfile& profile) {
    // The grid reaches 6 keV, and channel 1000 begins at the photons' 5 keV.
    const responsematrix::Channels channels = responsematrix::outputChannels(0, 5, 1200, 5);
    std::vector<double> row(channels.size());
    makeResponse(channels, 5, profile, 1, row);
    return row;
}

double sumAround(const std::vector<double>& row, double energy) {
    double sum = 0;
    // The window takes in 0.3 keV on each side, about 7 sigma for a FWHM of 0.1 keV, so hardly
    // anything of a peak is lost. The energy must be at least 60 channels from both ends of the
    // row.
    for (int channel = -60; channel < 60; ++channel)
        sum += row[static_cast<int>(energy / 0.005) + channel];
    return sum;
}

}  // namespace

TEST(MakeResponse, SharesThePhotonsOutByAmplitude) {
    // The amplitudes 1, 0.5, 0.25 and 0.25 add up to 2, which gives shares of 1/2, 1/4, 1/8 and
    // 1/8.
    const std::vector<double> row =
        response({0.1, {1, 0.5, 0.1}, {2, 0.25, 0.1}, {3, 0.25, 0.1}, 0});
    // Each sum of densities, 1 for 5 eV, is 200 and starts at 1.
    const double kept = 200. / 201;
    EXPECT_NEAR(sumAround(row, 5), kept / 2, 1e-5);
    EXPECT_NEAR(sumAround(row, 4), kept / 4, 1e-5);
    EXPECT_NEAR(sumAround(row, 3), kept / 8, 1e-5);
    EXPECT_NEAR(sumAround(row, 2), kept / 8, 1e-5);
    const double sigma = 0.1 / 2.3548200450309493;
    // Channel 1010 runs from 5.050 to 5.055 keV, so its middle is 0.0525 keV above the line.
    EXPECT_NEAR(
        row[1010],
        std::exp(-0.5 * std::pow(0.0525 / sigma, 2)) / std::sqrt(2 * M_PI) / sigma / 201 / 2, 1e-8);
}

TEST(MakeResponse, EndsItsShelfAtTheEnergy) {
    // The lower peaks have no amplitude, so the main peak and the shelf get half of the photons
    // each.
    const std::vector<double> row = response({0.01, {1, 0, 1}, {1, 0, 1}, {1, 0, 1}, 1});
    EXPECT_NEAR(row[0], 0.5 / 1002, 1e-12);
    EXPECT_NEAR(row[900], 0.5 / 1002, 1e-12);
    EXPECT_EQ(row[1010], 0);
}

TEST(MakeResponse, NeedsAWidthForEachPeak) {
    const double none = NAN;
    const LowerPeak good{1, 0.1, 0.1};
    // A peak without amplitude needs no valid width or offset, as the good profile shows.
    const struct {
        const char* message;  ///< empty for a good profile
        LineProfile profile;
    } cases[] = {
        {"Primary FWHM should not be zero", {0, good, good, good, 0}},
        {"Primary FWHM should be a positive number", {-0.1, good, good, good, 0}},
        {"Secondary FWHM should not be zero", {0.1, {1, 0.1, 0}, good, good, 0}},
        {"Escape FWHM should be a positive number", {0.1, good, {1, 0.1, -0.1}, good, 0}},
        {"Fluorescent FWHM should be a positive number", {0.1, good, good, {1, 0.1, none}, 0}},
        {"", {0.1, good, {1, 0, -0.1}, {none, 0, none}, 0}},
        {"Escape offset and amplitude should be numbers", {0.1, good, {none, 0.1, 0.1}, good, 0}},
        {"The amplitudes should add up", {0.1, good, good, good, none}},
    };
    for (const auto& [message, profile] : cases) {
        std::string found;
        try {
            // For the good profile the peak's density of 9.39 per keV, divided by 201 and by the
            // amplitudes' sum of 1.1, gives about 0.042.
            EXPECT_NEAR(response(profile)[1000], 0.04, 0.01);
        } catch (const std::runtime_error& error) {
            found = error.what();
        }
        EXPECT_THAT(found, HasSubstr(message));
        // An empty message is part of any text, so the check above would let an error pass for the
        // good profile.
        EXPECT_EQ(found.empty(), std::string(message).empty()) << found;
    }
}
