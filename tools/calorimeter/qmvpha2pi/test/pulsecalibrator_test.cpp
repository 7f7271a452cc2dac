/*
 * Checks the computation on tables built in memory, without files. It covers the energy from a
 * pulse height and temperature, the choice of scale factors, the search in a temperature history,
 * and PulseCalibrator, which joins these. The gain tables are made so that the expected energies
 * can be worked out by hand.
 */
#include "pulsecalibrator.h"

#include <algorithm>

#include <gmock/gmock.h>

#include "energy.h"
#include "libqorgen_1.0/qorrandom.h"

using namespace qorqmv;
using testing::DoubleEq;

namespace {

// Gives all pixels and grades the same gain, so that a test can pick any of them. A height of
// 12000 with constant 0 and slope 0.5 means 6000 eV.
engain::EnergyGainData gainTable(double temperature, double constant, double slope) {
    engain::EnergyGainData table{temperature, {}};
    for (auto& pixel : table.coefficients) pixel.fill({constant, slope, 0});
    return table;
}

/// 0.5 eV a channel at 0.050 K, for events from time 0 to 100.
class PulseCalibratorTest : public testing::Test {
protected:
    // The drift stays at the temperature of the middle gain table, so a height of 100 means 50 eV.
    // Only pixel 0 has a history, which is the pixel of a default Pulse.
    PulseCalibratorTest() {
        par.secphacol = "PHA";
        calibration.gain = {
            3, {gainTable(0.051, 0, 0.495), gainTable(0.050, 0, 0.5), gainTable(0.049, 0, 0.505)}};
        calibration.drift.pixels[0] = {{0, 100}, {0.050, 0.050}};
        calibration.highestChannel = 100;
    }

    Par par;
    Calibration calibration;
};

}  // namespace

// Works backwards: a curve sets the temperature at which a height of 12000 means a given energy,
// the gain tables are taken from that curve, and computeEPI() must find the energy again from the
// temperature.
TEST(Energy, ComesBackFromAKnownGainAndTemperature) {
    const double pha = 12000;
    const struct {
        const char* gain;
        double slope, curvature;  // of the temperature over the energy
    } cases[] = {{"falls with temperature", -1e-5, 0},
                 {"rises with temperature", 1e-5, 0},
                 {"falls, curved", -1e-5, 2e-8},
                 {"falls, curved the other way", -1e-5, -2e-8},
                 {"rises, curved", 1e-5, 2e-8}};
    const Par par;
    for (const auto& [name, slope, curvature] : cases) {
        const auto temperatureAt = [&](double energy) {
            const double distance = energy - 6000;
            // For a slope of -1e-5 without curvature, 5900 eV lies at 0.050 + 0.001 = 0.051 K.
            return 0.050 + distance * (slope + distance * curvature);
        };
        engain::AllEnergyGainData gain;
        for (const double energy : {5900, 6010, 6100, 6150})
            gain.entries.push_back(gainTable(temperatureAt(energy), 0, energy / pha));
        // 5880 lies outside the tables' 5900 to 6150 eV, so this also tests going beyond the last
        // table.
        for (const double energy : {5880.0, 5900.0, 5999.0, 6010.0, 6090.0, 6110.0})
            for (const double sign : {1, -1})  // negative pulses have the same gain
                EXPECT_NEAR(computeEPI(par, sign * pha, 0, 0, temperatureAt(energy), 0, gain, {}),
                            sign * energy, 1e-6)
                    << name;
    }
}

// At height 0 each table gives its constant, 7, so the temperature can't matter.
TEST(Energy, OfNoPulseIsThatOfAllTemperatures) {
    const Par par;
    engain::AllEnergyGainData gain{
        3, {gainTable(0.051, 7, 0.4), gainTable(0.050, 7, 0.5), gainTable(0.049, 7, 0.6)}};
    EXPECT_EQ(computeEPI(par, 0, 0, 0, 0.0503, 0, gain, {}), 7);
    EXPECT_THROW(computeEPI(par, 0, 0, -1, 0.0503, -1, gain, {}), std::logic_error);
    // Now two tables share 0.050 K, which must be refused for a height of 0 as well as for 9.
    gain.entries[2].temperature = 0.050;
    EXPECT_THROW(computeEPI(par, 0, 0, 0, 0.0503, 0, gain, {}), std::logic_error);
    EXPECT_THROW(computeEPI(par, 9, 0, 0, 0.0503, 0, gain, {}), std::logic_error);
}

TEST(ScaleFactors, BelongToGrades) {
    EPIScaleFactors factors;
    factors.high[3] = 2;
    factors.medium[3] = 3;
    factors.low[3] = 4;
    Par par;
    par.scaledGrades = 0b1001;  // 0 and 3
    // By grade, the user's choice of grades has no say, and grade 3 takes the medium factor.
    // Otherwise grades 0 and 3 both take the high one.
    const double byGrade[] = {2, 3, 4, 3, 4, 1, 1}, named[] = {2, 1, 1, 2, 1, 1, 1};
    for (int grade = 0; grade < 7; ++grade) {
        factors.byGrade = true;
        EXPECT_EQ(factors.factorOf(3, grade, par), byGrade[grade]) << grade;
        factors.byGrade = false;
        EXPECT_EQ(factors.factorOf(3, grade, par), named[grade]) << grade;
    }
}

// At time 5 the extended line gives 1 - 5 * 0.1 = 0.5, and at 60 it gives 3 + 20 * 0.05 = 4. The
// gap is the distance to the nearest sample, so it is 10 at time 30. A single sample has no slope
// and holds its value even when extension is allowed.
TEST(TemperatureSearch, HoldsOrExtendsTheEnds) {
    const TempDataPixel history{{10, 20, 40}, {1, 2, 3}}, single{{10}, {5}};
    TemperatureSearch held(history, false), extended(history, true), alone(single, true);
    const struct {
        double time, held, extended, gap, aloneGap;
    } cases[] = {{5, 1, 0.5, 5, 5},      {10, 1, 1, 0, 0},  {12, 1.2, 1.2, 2, 2}, {20, 2, 2, 0, 10},
                 {30, 2.5, 2.5, 10, 20}, {40, 3, 3, 0, 30}, {60, 3, 4, 20, 50}};
    for (const auto& [time, heldValue, extendedValue, gap, aloneGap] : cases) {
        const auto [temperature, distance] = held.locate(time);
        EXPECT_THAT(temperature, DoubleEq(heldValue)) << time;
        EXPECT_EQ(distance, gap) << time;
        EXPECT_THAT(extended.locate(time).temperature, DoubleEq(extendedValue)) << time;
        EXPECT_EQ(alone.locate(time).temperature, 5);
        EXPECT_EQ(alone.locate(time).gap, aloneGap);
    }
}

// The times jump back and forth on one object, since a result must not depend on the times asked
// for before.
TEST(TemperatureSearch, GoesBackToEarlierEvents) {
    const TempDataPixel history{{0, 10, 20, 30}, {1, 2, 3, 4}};
    TemperatureSearch search(history, false);
    for (const double time : {25, 5, 15, 10, 0})
        EXPECT_THAT(search.locate(time).temperature, DoubleEq(1 + time / 10));
}

TEST_F(PulseCalibratorTest, PutsEnergiesIntoChannels) {
    // Stands for a null channel; it lies below both lowest channels used here.
    constexpr long long none = -1000;
    const struct {
        bool extended;
        int grade;
        long long pha, channel;
    } cases[] = {
        {false, 0, 0, 0},          {false, 0, 1, 1},
        {false, 0, 2, 2},          {false, 0, -2, none},
        {false, 0, 1000, 100},     {false, 5, 1000, none},
        {false, 5, 100, 100},      {true, 0, 500, 100},
        {true, 0, -4, none},       {true, 5, -202, -100},
        {true, 5, -204, none},     {true, 0, 3, 2},
        {true, 0, 1LL << 62, 100}, {true, 0, -(1LL << 62), none},
    };
    // With an offset of 0, an extended height of 3 means 1.5 eV and channel floor(1 + 1.5) = 2,
    // and -202 means -101 eV and channel -100, the lowest allowed.
    par.binwidth = 1;
    for (const auto& [extended, grade, pha, channel] : cases) {
        par.extended = extended;
        calibration.lowestChannel = extended ? -100 : 0;
        // Made anew for each case, so that its counts start from 0 and show this one pulse.
        PulseCalibrator calibrator(par, calibration);
        Energies energies;
        Pulse pulse{.time = {50}, .grade = grade, .pha = {pha}};
        EXPECT_EQ(calibrator.calibrate(pulse, energies), Outcome::complete);
        const auto [value, null] = energies.channel;
        EXPECT_EQ(null ? none : value, channel) << extended << " " << grade << " " << pha;
        const auto& [baselineOutside, belowRange, aboveRange] = calibrator.channelCounts();
        EXPECT_EQ(baselineOutside, grade == 5 && channel == none);
        EXPECT_EQ(belowRange, grade == 0 && channel == none);
        // The grade 0 cases that expect channel 100 all have energies above it, so each must be
        // counted.
        EXPECT_EQ(aboveRange, channel == 100 && grade == 0);
    }
}

// With equal heights in both columns, the energies are equal only if both use the same draw.
TEST_F(PulseCalibratorTest, DrawsOneRandomNumberForBothPulseHeights) {
    qorgen::seedRandom(7);
    par.randomize = true;
    par.secphacol = "PHA2";
    PulseCalibrator calibrator(par, calibration);
    double lowest = 1e9, highest = 0;
    for (int i = 0; i < 100; ++i) {
        Energies energies;
        calibrator.calibrate({.time = {50}, .pha = {100}, .secondaryPha = {100}}, energies);
        EXPECT_EQ(energies.epi.value, energies.secondary.value);
        lowest = std::min(lowest, energies.epi.value);
        highest = std::max(highest, energies.epi.value);
    }
    // A shift of at most half a channel moves 50 eV by at most 0.25 eV. The spread checked below
    // shows that the draws do differ from pulse to pulse.
    EXPECT_GE(lowest, 49.75);
    EXPECT_LE(highest, 50.25);
    EXPECT_GT(highest - lowest, 0.4);
}
