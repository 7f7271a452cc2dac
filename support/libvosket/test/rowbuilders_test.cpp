/*
 * Checks how energies find their channel and how the model responses fill a row. The three row
 * builders work in turn on one row and one sum, so each also has to clear what the one before left
 * behind.
 */
#include <cmath>
#include <gmock/gmock.h>

#include "vosket.h"

using testing::DoubleNear;
using testing::ElementsAre;

namespace {
std::vector<double> energies{1, 2, 3, 4, 5};
}

TEST(RowBuilders, PlaceAnEnergyInItsChannel) {
    const struct {
        const char* place;
        double energy;
        int channel;
    } cases[] = {
        {"at a lower bound", 1, 1},         {"inside", 1.4, 1},     {"below the grid", -3, 0},
        {"at the end of the grid", 2.5, 3}, {"far above", 1e30, 3}, {"nowhere", NAN, 0},
    };
    for (const auto& [place, energy, channel] : cases) {
        int found = -1;
        // Four channels of 0.5 from 0.5 on end at 2.5: 1.4 gives (1.4 - 0.5) / 0.5 = 1.8, so
        // channel 1, while 2.5 gives 4 and is held at 3.
        vosket::energy2Chan(energy, 0.5, 0.5, 4, found);
        EXPECT_EQ(found, channel) << place;
    }
}

TEST(RowBuilders, ClearTheRowThenFillTheirChannels) {
    const double fwhm = 2 * std::sqrt(2 * std::log(2));  // a standard deviation of 1
    const double peak = 0.3989422804014327, oneOff = 0.24197072451914337;
    std::vector<double> row(5, 9);
    double sum = 10;
    // Channel 3 is as far from the centre as channel 1, but lies beyond last and so stays 0.
    vosket::gaussianPeak(3, 1, 2, 5, fwhm, energies.data(), row.data(), sum);
    EXPECT_THAT(row, ElementsAre(0, DoubleNear(oneOff, 1e-12), DoubleNear(peak, 1e-12), 0, 0));
    EXPECT_NEAR(sum, 10 + oneOff + peak, 1e-12);

    sum = 10;
    // At energy 2 this is exp((2 - 4) / 2) / 2 = 0.1839; at the reference energy it is 1 / scale.
    vosket::exponentialShoulder(4, 1, 3, 5, 2, energies.data(), row.data(), sum);
    EXPECT_THAT(row, ElementsAre(0, DoubleNear(0.18393972058572117, 1e-15),
                                 DoubleNear(0.3032653298563167, 1e-15), 0.5, 0));
    EXPECT_EQ(sum, 10);

    vosket::continuumPeak(4, 3, 4, 5, energies.data(), row.data(), sum);
    EXPECT_THAT(row, ElementsAre(0, 0, 0, 1, 1));
    EXPECT_EQ(sum, 12);

    // With last below first the range is empty: the row is still cleared, and sum stays.
    vosket::continuumPeak(4, 3, 2, 5, energies.data(), row.data(), sum);
    EXPECT_THAT(row, ElementsAre(0, 0, 0, 0, 0));
    EXPECT_EQ(sum, 12);
}
