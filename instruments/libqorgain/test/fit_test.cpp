/*
 * Checks the fit on events drawn at random from a known doublet, so that the true shift, width and
 * background are at hand to compare with. A Simulation owns the profile, the results and the
 * random engine; group draws events, fit runs fitEvents on them with fixed settings, and the
 * uncertainty functions then work on the results of that latest fit. Seeds are fixed, so a run
 * repeats itself with the same standard library.
 */
#include <cmath>
#include <gmock/gmock.h>
#include <random>

#include "qorgain.h"

using qorgain::CalProfile;
using qorgain::EventData;
using qorgain::FitResults;

namespace {

// The reference is the mean weighted by intensity, (2 * 5898 + 5888) / 3 = 5894.67 eV.
callines::CalLines doublet() {
    callines::CalLines lines;
    lines.name = "DOUBLET";
    lines.count = 2;
    lines.energy = {5898, 5888};
    lines.width = {2, 2.5};
    lines.intensity = {2, 1};
    lines.reference = (2 * 5898 + 5888) / 3.0;
    return lines;
}

/// Events of the doublet, seen with a Gaussian of sigma (eV) and moved, on a mesh in channels.
class Simulation {
public:
    static constexpr double perChannel = 0.5;  // eV

    explicit Simulation(int seed) : engine_(seed) {
        constexpr int bins = 161;
        std::vector<double> mesh(bins);
        // From channel 11708 to 11868, which is 5854 to 5934 eV, with the doublet near the middle.
        for (int i = 0; i < bins; ++i) mesh[i] = 5854 / perChannel + i;
        qorgain::constructCalibrationProfile(mesh.data(), bins, perChannel, doublet(), false,
                                             2 / perChannel, profile);
        // The arrays get 161 places here and keep them, so a profile put in later must not have
        // more points.
        qorgain::initializeFitResults(mesh.data(), bins, 41, 41, results);
    }

    // Takes the shift in channels but sigma in eV; background is the chance of an event to be
    // drawn from a flat spectrum instead of the lines.
    std::vector<EventData> group(int count, double shift, double sigma, double background) {
        const callines::CalLines lines = doublet();
        std::discrete_distribution<int> component(lines.intensity.begin(), lines.intensity.end());
        std::normal_distribution<double> blur(0, sigma);
        std::uniform_real_distribution<double> anywhere(profile.energy.front(),
                                                        profile.energy.back());
        std::bernoulli_distribution isBackground(background);
        std::vector<EventData> events;
        while (static_cast<int>(events.size()) < count) {
            const int i = component(engine_);
            // A Cauchy distribution takes the half width at half maximum, hence half of the line's
            // full width.
            std::cauchy_distribution<double> line(lines.energy[i], lines.width[i] / 2);
            EventData event;
            event.time = 100.0 + static_cast<double>(events.size());
            // Blur is added in eV, before the division, and the shift in channels, after it: a
            // shift of 2.3 moves the line by 1.15 eV.
            event.energy = isBackground(engine_)
                               ? anywhere(engine_) / perChannel
                               : (line(engine_) + blur(engine_)) / perChannel + shift;
            // Events off the mesh are drawn again, so that count is the number on it. The
            // Lorentzian wings lose some this way and the flat part practically none, which makes
            // the background's share slightly greater than asked for.
            if (event.energy > profile.mesh.front() && event.energy < profile.mesh.back())
                events.push_back(event);
        }
        return events;
    }

    // All lengths are in channels: averages within 30, shifts scanned up to 20 in steps of 1,
    // widths from 0.5 up. The Gaussian starts at 2 eV, which is 4 channels, whatever sigma the
    // events were drawn with. The status starts at -1, so one left unset counts as a failure.
    int fit(const std::vector<EventData>& events, bool fitWidth, int background,
            double maxWidthChange = 10) {
        int status = -1;
        qorgain::fitEvents(events, static_cast<int>(events.size()), profile, 2 / perChannel,
                           fitWidth, background, 30, 1, 10, 1e-3, 1, 20, 1e-4, 1, 0.5,
                           maxWidthChange, 1e-3, results, status);
        return status;
    }

    CalProfile profile;
    FitResults results;

private:
    // Drawn on from group to group, so that each group of a simulation is a new sample.
    std::mt19937_64 engine_;
};

// Sums for a mean and a standard deviation; both are NaN while nothing has been added.
struct Moments {
    double sum = 0, squares = 0;
    int count = 0;
    void add(double value) {
        sum += value;
        squares += value * value;
        ++count;
    }
    double mean() const { return sum / count; }
    double deviation() const { return std::sqrt(squares / count - mean() * mean()); }
};

}  // namespace

// A pull is the fitted value less the true one, in units of its reported error. Over many groups
// pulls average 0 if the fit is unbiased and scatter by 1 if the errors have the right size.
TEST(FitEvents, GivesUnbiasedShiftsAndHonestErrors) {
    const struct {
        const char* name;
        int events;
        double shift, sigma, share;
        bool fitWidth;
        int background, groups;
    } cases[] = {
        {"line alone", 250, 2.3, 2, 0, false, qorgain::noBackground, 400},
        {"few events", 60, -4.6, 2, 0, false, qorgain::noBackground, 400},
        {"with background", 250, 2.3, 2, 0.2, false, qorgain::constantBackground, 400},
        {"broadened", 400, -1.2, 3, 0.1, true, qorgain::constantBackground, 100},
    };
    for (const auto& [name, count, shift, sigma, share, fitWidth, background, groups] : cases) {
        // A new simulation for each case keeps its events independent of the cases before it.
        Simulation simulation(7);
        Moments shiftPull, widthPull, chiSquareRatio;
        for (int i = 0; i < groups; ++i) {
            FitResults& results = simulation.results;
            ASSERT_EQ(
                simulation.fit(simulation.group(count, shift, sigma, share), fitWidth, background),
                0)
                << name;
            qorgain::resetUncertainties(results);
            // The trial values must be there before the two sigmas are read off them.
            ASSERT_TRUE(qorgain::constructShiftArray(results, 0.5, 3));
            qorgain::computeLikelihoodShift(results);
            qorgain::computeChi2ShiftUncertainty(results);
            shiftPull.add((results.shift - shift) / results.shiftSigmaLikelihood);
            if (background != qorgain::noBackground)  // else a lone event in the wings rules it
                chiSquareRatio.add(results.shiftSigmaChiSquare / results.shiftSigmaLikelihood);
            if (!fitWidth) continue;
            ASSERT_TRUE(qorgain::constructWidthArray(results, 1, 3));
            qorgain::computeLikelihoodWidth(results);
            // The fitted width is in channels, so the true 3 eV of the broadened case count as 6.
            widthPull.add((results.width - sigma / Simulation::perChannel) /
                          results.widthSigmaLikelihood);
        }
        // Three standard deviations of a mean and of a deviation over so many groups.
        const double ofMean = 3 / std::sqrt(groups), ofDeviation = ofMean / std::sqrt(2);
        // For 400 groups the mean may be off by 0.15 and the deviation by 0.11; for 100 groups by
        // 0.3 and 0.21.
        EXPECT_NEAR(shiftPull.mean(), 0, ofMean) << name;
        EXPECT_NEAR(shiftPull.deviation(), 1, ofDeviation) << name;
        // Cases without background add no ratio, and the mean of none is NaN, which would fail.
        if (chiSquareRatio.count > 0) {
            EXPECT_NEAR(chiSquareRatio.mean(), 1, 0.1) << name;
        }
        if (!fitWidth) continue;
        EXPECT_NEAR(widthPull.mean(), 0, ofMean) << name;
        EXPECT_NEAR(widthPull.deviation(), 1, ofDeviation) << name;
    }
}

// The events have a sigma of 12 channels, but the fit starts at 4 and may change it by 2, so it
// stops at 6. The shift still gets its error there; the width gets none.
TEST(FitEvents, GivesNoErrorForAWidthAtItsLimit) {
    Simulation simulation(1);
    ASSERT_EQ(simulation.fit(simulation.group(400, 0, 6, 0), true, qorgain::constantBackground, 2),
              0);
    EXPECT_NEAR(simulation.results.width, 2 / Simulation::perChannel + 2, 1e-3);
    EXPECT_TRUE(qorgain::constructShiftArray(simulation.results, 0.5, 3));
    EXPECT_FALSE(qorgain::constructWidthArray(simulation.results, 1, 3));
}

// With a share of 1 all events are flat background. The fit should then report failure, though
// chance may make one group in a hundred look like a line.
TEST(FitEvents, FindsNoLineInMereBackground) {
    Simulation simulation(3);
    int found = 0;
    for (int i = 0; i < 100; ++i)
        found +=
            simulation.fit(simulation.group(250, 0, 2, 1), false, qorgain::constantBackground) == 0;
    EXPECT_LE(found, 1);
}

TEST(FitEvents, DoesntMindWhereWholeNumbersLieInTheirBins) {
    // Bins of four channels, each with four whole numbers, whose mean isn't the bin's middle.
    Simulation simulation(5);
    std::vector<double> mesh(41);
    // The bin around 11708 reaches from 11706 to 11710. Of the whole numbers it holds four, 11706
    // to 11709 or 11707 to 11710, with a mean half a channel off the middle.
    for (int i = 0; i < 41; ++i) mesh[i] = simulation.profile.mesh[0] + 4 * i;
    qorgain::constructCalibrationProfile(mesh.data(), 41, Simulation::perChannel, doublet(), false,
                                         2 / Simulation::perChannel, simulation.profile);
    // So many events keep the random error well below that half channel, which the tolerance of
    // 0.1 would reveal.
    std::vector<EventData> events = simulation.group(40000, 3, 2, 0);
    for (EventData& event : events) event.energy = std::round(event.energy);
    ASSERT_EQ(simulation.fit(events, false, qorgain::noBackground), 0);
    EXPECT_NEAR(simulation.results.shift, 3, 0.1);
}

TEST(FitEvents, ReportsWhatItCantFit) {
    Simulation simulation(1);
    const FitResults& results = simulation.results;
    const double place = simulation.profile.average;
    // Offsets are in channels from the profile's average. Those of 55 and 28 exceed the greatest
    // shift of 20 but are still on the mesh, so their averages exist. The last two events are 90
    // apart, too far for one window of radius 30, and the upper one is expected to give the
    // average.
    const struct {
        const char* name;
        std::vector<double> energies;
        double average;
    } cases[] = {
        {"too few events", {place}, place},
        {"no event on the mesh", {place - 1000, place + 1000, place + 1000}, NAN},
        {"farther than the search goes", std::vector<double>(50, place + 55), place + 55},
        {"barely farther", std::vector<double>(50, place + 28), place + 28},
        {"two events far apart", {place - 50, place + 40}, place + 40},
    };
    for (const auto& [name, energies, average] : cases) {
        std::vector<EventData> events(energies.size());
        for (size_t i = 0; i < events.size(); ++i) events[i].energy = energies[i];
        EXPECT_NE(simulation.fit(events, false, qorgain::noBackground), 0) << name;
        EXPECT_TRUE(std::isnan(results.shift) && std::isnan(results.fittedProfile[0])) << name;
        // This matcher takes NaN as equal to NaN, which a plain comparison would not.
        EXPECT_THAT(results.averageUnbinned, testing::NanSensitiveDoubleNear(average, 1e-6))
            << name;
        // Events off the mesh count here too.
        EXPECT_EQ(results.eventCount, static_cast<int>(energies.size())) << name;
        EXPECT_FALSE(qorgain::constructShiftArray(simulation.results, 0.5, 3)) << name;
    }
}

// Both shifts are less than one scan step from the limit of 20, where a maximum has little room on
// its outer side.
TEST(FitEvents, FindsAShiftCloseToTheGreatest) {
    Simulation simulation(1);
    for (const double shift : {19.6, -19.6}) {
        ASSERT_EQ(simulation.fit(simulation.group(4000, shift, 2, 0), false, qorgain::noBackground),
                  0);
        EXPECT_NEAR(simulation.results.shift, shift, 0.3);
    }
}

TEST(FitEvents, KeepsEachPixelsOwnMesh) {
    Simulation simulation(1);
    const std::vector<EventData> events = simulation.group(200, 0, 2, 0);
    ASSERT_EQ(simulation.fit(events, false, qorgain::noBackground), 0);
    CalProfile shorter;
    // The shorter mesh is points 20 to 119 of the first one, and a sigma of 4 channels is the same
    // 2 eV as before.
    qorgain::constructCalibrationProfile(simulation.profile.mesh.data() + 20, 100,
                                         Simulation::perChannel, doublet(), false, 4, shorter);
    simulation.profile = shorter;
    ASSERT_EQ(simulation.fit(events, false, qorgain::noBackground), 0);
    const FitResults& results = simulation.results;
    EXPECT_EQ(results.mesh[0], shorter.mesh[0]);
    // Index 100 is the first behind the shorter mesh. The first fit had used it, so a value left
    // over from there would show.
    EXPECT_TRUE(std::isnan(results.mesh[100]) && std::isnan(results.spectrum[100]) &&
                std::isnan(results.fittedProfile[100]));
}
