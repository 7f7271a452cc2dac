/*
 * Tests how input bins and output channels are built from a start, widths and counts. Parameters
 * are in eV and the expected edges in keV, compared within 1e-12. Bad parameters have to throw,
 * and for the input intervals the message is checked as well.
 */
#include "energygrids.h"

#include <gmock/gmock.h>

using namespace responsematrix;
using testing::DoubleNear;
using testing::HasSubstr;
using testing::Pointwise;

// In the first case four bins of 0.5 eV lead from 300 to 302 eV, and three of 2 eV go on to 308.
// The others show that an interval with a count of 0 or less adds nothing, whatever its width
// says, and that "2.0" passes for a whole number.
TEST(InputBins, JoinIntervals) {
    const struct {
        const char *dein, *nchanin;
        std::vector<double> low, high;
    } cases[] = {
        {"0.5,2",
         "4,3",
         {0.3, 0.3005, 0.301, 0.3015, 0.302, 0.304, 0.306},
         {0.3005, 0.301, 0.3015, 0.302, 0.304, 0.306, 0.308}},
        {"none, 100", "0, 2.0", {0.3, 0.4}, {0.4, 0.5}},
        {"100,-1,100", "1,-3,1", {0.3, 0.4}, {0.4, 0.5}},
    };
    for (const auto& [dein, nchanin, low, high] : cases) {
        const EnergyBins bins = inputBins(300, readIntervals(dein, nchanin));
        EXPECT_THAT(bins.low, Pointwise(DoubleNear(1e-12), low)) << dein;
        EXPECT_THAT(bins.high, Pointwise(DoubleNear(1e-12), high)) << dein;
    }
}

// Widths and counts fail in different ways: "5x" is malformed, while "nan" and "wide" count as
// widths that are not positive. "1e3" is refused although its value is whole.
TEST(InputBins, MustHaveAWidth) {
    const struct {
        const char *dein, *nchanin, *message;
    } cases[] = {
        {"1,2", "3", "The number of energy grids do not match"},
        {"1,0", "3,3", "dein parameter should be a positive number"},
        {"-1", "3", "dein parameter should be a positive number"},
        {"5x", "3", "invalid value for dein parameter; expect list of values separated by commas"},
        {"nan", "3", "dein parameter should be a positive number"},
        {"1,1", "0,-2", "The number of input energy bins is less than one"},
        {"wide", "3", "dein parameter should be a positive number"},
        {"1", "1e3", "invalid value for nchanin parameter"},
        {"1", "2.5", "invalid value for nchanin parameter"},
        {"1", "100 50", "invalid value for nchanin parameter"},
        {"1,1", "10000000,1", "nchanin parameter asks for more than"},
    };
    // Only readIntervals is called, so it has to find the fault before any bins are made.
    for (const auto& [dein, nchanin, message] : cases)
        EXPECT_THAT([&] { readIntervals(dein, nchanin); },
                    testing::ThrowsMessage<std::runtime_error>(HasSubstr(message)))
            << dein;
}

TEST(OutputChannels, StartAbove0) {
    // The count 2.9 is cut to 2 channels. The first low edge is 0.05 eV instead of 0, yet its
    // middle stays at 0.25 eV, halfway from 0 to 0.5.
    const Channels channels = outputChannels(0, 0.5, 2.9, 0.5);
    EXPECT_THAT(channels.bins.low, Pointwise(DoubleNear(1e-12), {0.00005, 0.0005}));
    EXPECT_THAT(channels.bins.high, Pointwise(DoubleNear(1e-12), {0.0005, 0.001}));
    EXPECT_THAT(channels.bins.mid, Pointwise(DoubleNear(1e-12), {0.00025, 0.00075}));
    // A start above 0 is kept as the first edge.
    EXPECT_NEAR(outputChannels(100, 0.5, 2, 0.5).bins.low[0], 0.1, 1e-12);
}

TEST(OutputChannels, MustHaveAWidth) {
    for (const double deout : {0., -1., static_cast<double>(NAN)})
        EXPECT_ANY_THROW(outputChannels(0, deout, 5, 1)) << deout;
    // 0.9 leaves no whole channel, and a huge count has to throw rather than be cut down.
    for (const double nchanout : {0.9, -3., 1e12})
        EXPECT_ANY_THROW(outputChannels(0, 1, nchanout, 1)) << nchanout;
}
