/*
 * Checks that computeTemperature turns a pulse height back into the temperature at which the gain
 * gives it the energy of the reference line, here 6000 eV. gainWith builds tables that are linear
 * in pulse height, and one loop runs the cases through them, each with fromEnergy on and off. A
 * last call must throw.
 */
#include "temperature.h"

#include <cmath>
#include <gmock/gmock.h>

namespace engain = qorqmv::engain;

namespace {

/// Tables that give a pulse height of 10000 so many eV more than 6000.
engain::AllEnergyGainData gainWith(const std::vector<std::pair<double, double>>& tables) {
    engain::AllEnergyGainData gain;
    for (const auto& [temperature, energyAbove] : tables) {
        engain::EnergyGainData entry;
        entry.temperature = temperature;
        for (auto& pixel : entry.coefficients)
            for (auto& coefficients : pixel) coefficients = {energyAbove, 0.6, 0};
        gain.entries.push_back(entry);
        // count is stored apart from the vector, so it has to grow with entries.
        ++gain.count;
    }
    return gain;
}

callines::CalLines lineAt(double energy) {
    callines::CalLines lines;
    lines.reference = energy;
    return lines;
}

}  // namespace

TEST(ComputeTemperature, InterpolatesBetweenTheGainTables) {
    // A pulse height of 10000 has 5980 eV at 0.052 and 6020 eV at 0.050, so 6000 eV lies midway,
    // at 0.051.
    const auto two = gainWith({{0.052, -20}, {0.050, 20}});
    // At 10000 + 10 / 0.6 the energies are 5990, 6010 and 6030 eV. The parabola weighs the
    // temperatures by 0.375, 0.75 and -0.125, which gives 0.051125.
    const auto three = gainWith({{0.052, -20}, {0.0505, 0}, {0.050, 20}});
    const auto unordered = gainWith({{0.0505, 0}, {0.050, 20}, {0.052, -20}});
    const struct {
        const char* name;
        const engain::AllEnergyGainData& gain;
        double pha;
        bool extrapolate;
        double temperature;
    } cases[] = {
        // Rounding may put an end of the range outside.
        {"on the first table", two, 10000 + 20 / 0.6, true, 0.052},
        {"on the last table", two, 10000 - 20 / 0.6, true, 0.050},
        {"midway between two", two, 10000, false, 0.051},
        {"beyond the last", two, 10000 - 40 / 0.6, true, 0.049},
        // The parabola through the three, a quarter of the way.
        {"between three", three, 10000 + 10 / 0.6, false, 0.051125},
        {"between three in any order", unordered, 10000 + 10 / 0.6, false, 0.051125},
        {"without a pulse height", two, NAN, false, NAN},
    };
    for (const auto& [name, gain, pha, extrapolate, temperature] : cases) {
        for (const bool fromEnergy : {true, false}) {
            const double found =
                qmvgain::computeTemperature(pha, 3, 0, fromEnergy, gain, lineAt(6000), extrapolate);
            // NaN differs even from itself, so EXPECT_NEAR would fail where NaN is right.
            if (std::isnan(temperature))
                EXPECT_TRUE(std::isnan(found)) << name;
            else
                EXPECT_NEAR(found, temperature, 1e-9) << name << ", from energy: " << fromEnergy;
        }
    }
    EXPECT_THROW(
        qmvgain::computeTemperature(10000 - 40 / 0.6, 3, 0, true, two, lineAt(6000), false),
        std::runtime_error);
}
