/*
 * Writes small gain files to a scratch folder, loads them and checks the energies in both
 * directions. The polynomials are simple enough to work out by hand, and a table that lacks one
 * pixel must make the loader throw.
 */
#include "qorqmv.h"

#include <cmath>
#include <gmock/gmock.h>

#include "fitstable.h"
#include "scratchfolder.h"

using testing::HasSubstr;
using testing::ThrowsMessage;
namespace engain = qorqmv::engain;

namespace {

using Coefficients = std::vector<double>;

// The constant term of H is the pixel number, so a mixed-up row shows in the energy. A count below
// 36 gives an incomplete table.
FitsTable gainTable(double temperature, int pixels) {
    FitsTable table("GAIN", {{"PIXEL", "1I"}, {"H", "3D"}, {"M", "3D"}, {"L", "3D"}});
    table.key("TEMP", temperature);
    for (int pixel = 0; pixel < pixels; ++pixel)
        table.row({pixel, Coefficients{pixel + 0., 0.5, 1e-5}, Coefficients{1, 0.6, 0},
                   Coefficients{2, 0.7, 0}});
    return table;
}

}  // namespace

TEST(EnergyGain, LoadsATableForEachTemperature) {
    const ScratchFolder folder;
    writeFits(folder / "gain.fits", {gainTable(0.050, 36), gainTable(0.049, 36)});
    engain::AllEnergyGainData gain;
    engain::loadEnergyGainData(folder / "gain.fits", gain);
    ASSERT_EQ(gain.count, 2);
    EXPECT_EQ(gain.entries[1].temperature, 0.049);

    // For pixel 7 at pulse height 1000, H gives 7 + 500 + 10 = 517, M gives 1 + 600 = 601 and L
    // gives 2 + 700 = 702.
    const struct {
        const char* name;
        double pha;
        int pixel, grade;
        double energy;
    } cases[] = {{"high", 1000, 7, 0, 517},
                 {"medium primary", 1000, 7, 1, 601},
                 {"medium secondary", 1000, 7, 2, 601},
                 {"low primary", 1000, 7, 3, 702},
                 {"low secondary", 1000, 35, 4, 702},
                 {"no such pixel", 1000, 36, 0, NAN},
                 {"no such grade", 1000, 7, 5, NAN},
                 {"no pulse height", NAN, 7, 0, NAN}};
    for (const auto& [name, pha, pixel, grade, energy] : cases) {
        double found = 0;
        // Neither 0 nor 1, so a flag that was never written fails the check.
        char noEnergy = 2;
        engain::applyGain(pha, pixel, grade, gain.entries[0], found, noEnergy);
        EXPECT_THAT(found, testing::NanSensitiveDoubleEq(energy)) << name;
        EXPECT_EQ(noEnergy, std::isnan(energy) ? 1 : 0) << name;
    }
    EXPECT_NEAR(engain::reverseLookup(517, 7, 0, gain.entries[0], 1e-8), 1000, 1e-8);
    // Callers cut off the fraction.
    EXPECT_GE(engain::reverseLookup(601, 7, 1, gain.entries[0], 1e-8), 1000);
    // M gives 1 eV at pulse height 0 and rises from there, so 0.5 eV would need a negative pulse
    // height.
    EXPECT_THROW(engain::reverseLookup(0.5, 7, 1, gain.entries[0], 1e-8), std::runtime_error);
}

TEST(EnergyGain, RefusesAFileWithoutEveryPixel) {
    const ScratchFolder folder;
    // Only the second table is short, and the message must count tables from 1.
    writeFits(folder / "gain.fits", {gainTable(0.050, 36), gainTable(0.049, 35)});
    engain::AllEnergyGainData gain;
    EXPECT_THAT([&] { engain::loadEnergyGainData(folder / "gain.fits", gain); },
                ThrowsMessage<std::runtime_error>(HasSubstr("gain table 2")));
}
