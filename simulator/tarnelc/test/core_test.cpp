/*
 * Tests the whole simulation from its inputs to finished events, along with the two steps that
 * prepare it. Each test takes the small mission and source from testInputs, changes a few settings
 * and calls planExposures for the slices of the exposure, simulated for the events, or
 * backgroundRates for the rates of a measured background spectrum. Expected counts follow by hand
 * from the flux, the area and the exposure, so changing testInputs changes the numbers in many
 * tests. Seeds are fixed, so a statistical limit holds or fails in the same way on each run.
 */
#include "tarnelc/core.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>

#include "simulation/failure.h"
#include "testmission.h"

using namespace tarnelc;
using simulation::Random;
using testing::AllOf;
using testing::Each;
using testing::Field;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

/// A source in the middle of the field; channels count from 3, one for each of two energy bins.
Inputs testInputs() {
    // The numbers are meant to be followed by hand: 1 photon/cm^2/s on 100 cm^2 is 100 photons a
    // second, or 1e5 in the 1000 s. At 2.5 keV they all belong to the second energy row, whose
    // only group leads with certainty to channel 4. Channel 3 stays free, so tests can tell
    // background events by it.
    Inputs inputs;
    inputs.observation.exposure = 1000;
    inputs.mdb = testMission();
    inputs.energies = EnergyGrid({1, 2, 3});
    inputs.area = {100, 100};
    RmfRecord& matrix = inputs.response.matrix;
    matrix.NumberChannels = matrix.NumberEnergyRows = 2;
    matrix.FirstChannel = inputs.response.TLMIN1 = 3;
    matrix.RowGroupCount = {1, 1};
    matrix.RowFirstGroup = {0, 1};
    matrix.GroupFirstChannel = {3, 4};
    matrix.GroupChannelCount = {1, 1};
    matrix.GroupFirstElement = {0, 1};
    matrix.MatrixValues = {1, 1};
    matrix.LowEnergy = matrix.ChannelEmin = {1, 2};
    matrix.HighEnergy = matrix.ChannelEmax = {2, 3};
    // 1 photon/cm^2/s between 2 and 3 keV.
    inputs.sources = {{.spec_type = 5,
                       .spec_par = 2.5,
                       .flux_par = 2.5 * 1.60218e-9,
                       .band_lower = 2,
                       .band_upper = 3}};
    return inputs;
}

// Gathers the batches that doWork hands to its callback into one list. They are appended as they
// come, so the order over the borders of batches is doWork's own and can be tested.
std::vector<Event> simulated(const Inputs& inputs, unsigned long seed = 1) {
    std::vector<Event> events;
    Random random(seed);
    doWork(
        inputs, random,
        [&](std::span<const Event> some) { events.insert(events.end(), some.begin(), some.end()); },
        false);
    return events;
}

}  // namespace

TEST(Plan, SplitsTheExposure) {
    // Slices are as long as asked for, and a rest of 50 s becomes a slice while one of 5 s is
    // added to the last. A length of 0 or less means a single slice. With a length of 1e9 the
    // expected number of events decides: counted at 1.5 keV, the middle of the lowest bin,
    // 6.0082e-7 erg/cm^2/s are 250 photons/cm^2/s, or 2.5e6 in 100 s on 100 cm^2, which makes 5
    // slices of 5e5 events. The factor 1.001 keeps the quotient just above a whole number.
    const struct {
        const char* what;
        double exposure;
        bool isSplit;
        double length, flux;
        std::size_t count;
        double first, last;
    } cases[] = {
        {"in one", 1050, false, 100, 1, 1, 1050, 1050},
        {"a rest of its own", 1050, true, 100, 1, 11, 100, 50},
        {"a short rest", 1005, true, 100, 1, 10, 100, 105},
        {"no length", 100, true, 0, 1, 1, 100, 100},
        {"a negative length", 100, true, -5, 1, 1, 100, 100},
        {"automatic, few events", 100.5, true, 1e9, 1e-12, 1, 100.5, 100.5},
        {"automatic, 2.5 million events", 100, true, 1e9, 6.0082e-7 * 1.001, 5, 20, 20},
        {"automatic, 5 million a second", 1, true, 1e9, 1.2016e-4 * 1.001, 10, 0.1, 0.1},
        {"nothing", 0, true, 100, 1, 0, 0, 0},
    };
    for (const auto& [what, exposure, isSplit, length, flux, count, first, last] : cases) {
        Inputs inputs = testInputs();
        inputs.observation.exposure = exposure;
        inputs.observation.flagsubex = isSplit;
        inputs.observation.subexposure = length;
        inputs.sources[0].flux_par = flux;
        const std::vector<Slice> slices = planExposures(inputs);
        ASSERT_EQ(slices.size(), count) << what;
        // An exposure of 0 has no slices, and front and back of an empty vector are undefined.
        if (slices.empty()) continue;
        EXPECT_DOUBLE_EQ(slices.front().length, first) << what;
        EXPECT_NEAR(slices.back().length, last, 1e-9) << what;
        EXPECT_NEAR(slices.back().stop(), exposure, 1e-9) << what;
    }
}

// A flux of 1 would mean some 4e13 events, yet for a user's spectrum it must neither split the
// exposure nor fail as it does for other models. Only a flux that gives a believable number of
// events is used for planning.
TEST(Plan, DoesWithoutTheFluxOfUsersSpectra) {
    Inputs inputs = testInputs();
    inputs.observation.flagsubex = true;
    inputs.observation.subexposure = 1e9;
    inputs.sources[0].spec_type = userSpectrum;
    inputs.sources[0].flux_par = 1;
    EXPECT_EQ(planExposures(inputs).size(), 1);
    inputs.sources[0].flux_par = 6.0082e-8 * 1.001;  // may be right: 2.5 million events
    EXPECT_EQ(planExposures(inputs).size(), 5);
}

TEST(Simulation, EndsBeforeItTakesAllMemory) {
    Inputs inputs = testInputs();
    inputs.sources[0].flux_par = 1e13;  // for 1e-13
    EXPECT_THAT([&] { simulated(inputs); },
                ThrowsMessage<simulation::Failure>(HasSubstr("more than 2e8 events")));
    inputs.observation.flagsubex = true;
    // Both ways to split must fail before any slices are stored: 1e9 leaves the number to the
    // expected events, which are far too many, and 1e-9 asks for 1e12 slices in 1000 s.
    for (const double length : {1e9, 1e-9}) {
        inputs.observation.subexposure = length;
        EXPECT_THAT([&] { planExposures(inputs); },
                    ThrowsMessage<simulation::Failure>(HasSubstr("parts, which is too many")));
    }
}

TEST(Simulation, DrawsAPoissonNumberOfPhotons) {
    const Inputs inputs = testInputs();
    constexpr double expected = 1e5;
    // The mean is known and a Poisson variance equals it, so the sum of ten squares over the mean
    // follows chi-square with ten degrees of freedom. The lower limit matters as much as the upper
    // one: a number that is merely rounded from the mean would give 0.
    double squares = 0;
    constexpr int runs = 10;
    for (int seed = 1; seed <= runs; ++seed)
        squares += std::pow(static_cast<double>(simulated(inputs, seed).size()) - expected, 2);
    // In units of the variance, with the limits of chi-square at 0.1 % on both sides.
    EXPECT_GT(squares / expected, 1.5);
    EXPECT_LT(squares / expected, 30);
}

TEST(Simulation, WritesEventsInTheOrderOfTime) {
    Inputs inputs = testInputs();
    inputs.observation.flagsubex = true;
    inputs.observation.subexposure = 90;
    inputs.observation.dtpileup = 0.02;
    inputs.background = InternalBackground{3, {0.5, 0}};
    const std::vector<Event> events = simulated(inputs);
    EXPECT_TRUE(std::ranges::is_sorted(events, {}, &Event::time));
    // All photons are in one detector pixel, 100 a second.
    const auto piledUp = std::ranges::count_if(events, &Event::isPiledUp);
    // A window of 0.02 s holds on average 2 further photons after the one that opens it, so groups
    // have 3 events on average and a share exp(-2) of them has just one. That leaves 0.135 / 3 =
    // 4.5 % of the photons unflagged, and the few background events take the share from 0.955 to
    // about 0.95.
    EXPECT_NEAR(static_cast<double>(piledUp) / static_cast<double>(events.size()), 0.95, 0.02);
    // Only the background reaches channel 3: 0.5 a second for 1000 s. The limit of 90 is four
    // standard deviations of 500.
    const auto background = std::ranges::count(events, 3, &Event::channel);
    EXPECT_NEAR(static_cast<double>(background), 500, 90);
    EXPECT_THAT(events, Each(Field(&Event::time, AllOf(testing::Ge(0), testing::Le(1000)))));
}

TEST(Simulation, CountsChannelsFromTheResponsesFirst) {
    Inputs inputs = testInputs();
    // Without the matrix the channel comes from the energy bounds: 2.5 keV lies in the second
    // channel, which is 3 + 1 = 4. An index that starts from 0 or 1 would show here.
    inputs.observation.skiprmf = true;
    EXPECT_THAT(simulated(inputs), Each(Field(&Event::channel, 4)));
}

TEST(Simulation, LosesWhatHasNoPlace) {
    Inputs inputs = testInputs();
    inputs.observation.skipfov = true;
    // The row describes a ring whose squared radius is 1e40, so each photon misses the detector
    // even when the field of view isn't checked. Such photons are dropped without an error,
    // whereas a background without any live place to fall on ends the run with a failure.
    inputs.sources[0].sdmat = {flatDisc, 1e40, 0};
    EXPECT_TRUE(simulated(inputs).empty());
    inputs.observation.skipfov = false;
    inputs.mdb.instmap_flag = true;
    inputs.background = InternalBackground{3, {1}};
    EXPECT_THAT([&] { simulated(inputs); },
                ThrowsMessage<simulation::Failure>(HasSubstr("holds nothing of the focal plane")));
}

TEST(Background, HasRatesForEachChannel) {
    const s_mdb mdb = testMission({{"FOV_RADIUS", "6"}});
    constexpr double pixelsInField = 400 * M_PI;
    // A rate is the 60 counts over exposure and scale, 60 / 10 / 2 = 3, while a spectrum of rates
    // leaves the exposure out, 60 / 2 = 30. A scale of 0 counts as 1. In the last case 60 / 10 /
    // 1000 = 0.006 holds for one pixel and is multiplied by those in the field.
    const struct {
        const char *what, *kind, *telescope;
        float exposure, scale;
        double rate;
    } cases[] = {
        {"counts", "COUNT", "ANY", 10, 2, 3},
        {"rates", "RATE", "ANY", 10, 2, 30},
        {"no scale", "COUNT", "ANY", 10, 0, 6},
        {"a scale in square arcseconds", "COUNT", "Zub", 10, 1000, 0.006 * pixelsInField},
    };
    for (const auto& [what, kind, telescope, exposure, scale, rate] : cases) {
        PhaRecord spectrum;
        spectrum.Hduclas3 = kind;
        spectrum.ExposureTime = exposure;
        spectrum.ChannelValues = {60};
        spectrum.BackScaling = {scale};
        // Dividing by the expected rate makes the tolerance relative, since the rates range from 3
        // to more than 7.
        EXPECT_NEAR(backgroundRates(spectrum, 0, telescope, mdb).rates[0] / rate, 1, 1e-6) << what;
    }
    // Rates are placed by channel number, not by row: from first channel 1 on, channel 1 has no
    // row and gets 0, then come 4 and 5. Rows with channel 0 lie before the first channel and are
    // skipped, but a number beyond the detector's channels is an error.
    PhaRecord reversed;
    reversed.ExposureTime = 1;
    reversed.ChannelNumbers = {3, 2, 0};  // behind a cut spectrum's last row there are zeros
    reversed.ChannelValues = {5, 4, 0};
    reversed.BackScaling = {1, 1, 1};
    EXPECT_THAT(backgroundRates(reversed, 1, "ANY", mdb).rates, testing::ElementsAre(0, 4, 5));
    reversed.ChannelNumbers = {1, 2, 1300};
    EXPECT_THAT([&] { backgroundRates(reversed, 1, "ANY", mdb); },
                ThrowsMessage<simulation::Failure>(HasSubstr("channel 1300 of the internal")));
    // Counts can't become rates without an exposure time, so that is a failure, but a spectrum
    // that already holds rates needs none.
    PhaRecord unexposed;
    unexposed.BackScaling = {1296};
    EXPECT_THAT([&] { backgroundRates(unexposed, 0, "ANY", mdb); },
                ThrowsMessage<simulation::Failure>(HasSubstr("share of the detector, not 1296")));
    unexposed.BackScaling = {1};
    EXPECT_THROW(backgroundRates(unexposed, 0, "ANY", mdb), simulation::Failure);
    unexposed.Hduclas3 = "RATE";
    unexposed.ChannelValues = {3};
    EXPECT_THAT(backgroundRates(unexposed, 0, "ANY", mdb).rates, testing::ElementsAre(3));
}
