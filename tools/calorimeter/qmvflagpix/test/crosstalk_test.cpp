/*
 * Tests findCrosstalk on small groups of events made by hand, without any files. One test covers
 * the ranking of electrical cross-talk by pulse height, the other the energies and delays of
 * recoil cross-talk.
 */
#include "crosstalk.h"

#include <cmath>

#include <gmock/gmock.h>

using namespace qmvflagpix;
using testing::ElementsAre;

namespace {

CrosstalkRules electricalRules() {
    CrosstalkRules rules;
    rules.electrical = true;
    rules.electricalWindow = 1;
    rules.neighbourDistance = 1;
    return rules;
}

}  // namespace

TEST(Crosstalk, RanksElectricalEventsByPulseHeight) {
    // Events 0.125 s apart that differ only in time and pulse height, so the height alone decides
    // their rank.
    const auto group = [](const std::vector<long long>& phas) {
        std::vector<GroupEvent> events;
        for (size_t i = 0; i < phas.size(); ++i) events.push_back({0.125 * i, 0, 0, 0, phas[i], 0});
        return events;
    };
    // The tens of a multiplicity are the size of the group and the units the rank, 0 for a prime
    // event. Of 50, 70 and 60 the last ranks next after 70 and gets 31. A delay is the event's
    // time less that of the first prime one: the 60 behind two equal ones gets 0.25 - 0.
    const struct {
        const char* what;
        std::vector<long long> phas;
        std::vector<int> multiplicities;
        std::vector<double> delays;  ///< NaN for prime events
    } cases[] = {
        {"the greatest is prime", {50, 70, 60}, {32, 30, 31}, {-0.125, NAN, 0.125}},
        {"equal ones are all prime", {70, 70, 60}, {30, 30, 32}, {NAN, NAN, 0.25}},
        {"none above 0", {-5, 0, -2}, {32, 30, 31}, {-0.125, NAN, 0.125}},
        {"alone", {70}, {0}, {NAN}},
    };
    for (const auto& [what, phas, multiplicities, delays] : cases) {
        const std::vector<Crosstalk> found = findCrosstalk(group(phas), electricalRules());
        for (size_t i = 0; i < phas.size(); ++i) {
            EXPECT_EQ(found[i].multiplicity, multiplicities[i]) << what << i;
            EXPECT_THAT(found[i].electricalDelay, testing::NanSensitiveDoubleEq(delays[i]))
                << what << i;
        }
    }
    // Shifting the last two by a second leaves 1.125 s between 70 and 80, more than the window of
    // 1, so two groups of two are expected.
    std::vector<GroupEvent> pairs = group({50, 70, 80, 60});
    pairs[2].time += 1;
    pairs[3].time += 1;
    std::vector<int> multiplicities;
    for (const Crosstalk& found : findCrosstalk(pairs, electricalRules()))
        multiplicities.push_back(found.multiplicity);
    EXPECT_THAT(multiplicities, ElementsAre(21, 20, 20, 21));
    // In a group of ten the last event is still flagged, but its expected multiplicity is 0.
    const std::vector<Crosstalk> many =
        findCrosstalk(group(std::vector(10, 70LL)), electricalRules());
    EXPECT_TRUE(many[9].electrical);
    EXPECT_EQ(many[9].multiplicity, 0);
}

TEST(Crosstalk, MatchesRecoilEnergies) {
    CrosstalkRules rules;
    rules.recoil = true;
    rules.recoilWindow = 1;
    rules.kalow = 100;
    rules.kahigh = 200;
    rules.kbeta = 300;
    // The energies that match are 100, which is kalow itself, and 250, between kahigh and kbeta.
    // kahigh and kbeta themselves don't match, nor does NaN.
    const struct {
        double epi;
        bool matched;
    } cases[] = {{100, true}, {101, false}, {200, false}, {250, true}, {300, false}, {NAN, false}};
    for (const auto& [epi, matched] : cases) {
        // Two events of the calibration pixel around one of another pixel; the last partner counts.
        const std::vector<Crosstalk> found = findCrosstalk(
            {{0, 12, 0, 0, 0, 50}, {0.25, 3, 0, 0, 0, epi}, {0.375, 12, 0, 0, 0, 150}}, rules);
        EXPECT_TRUE(found[1].recoil) << epi;
        EXPECT_EQ(found[1].energyMatched, matched) << epi;
        // The delay is 0.25 - 0.375, counted from the later partner; the earlier one would give
        // 0.25.
        EXPECT_THAT(found[1].recoilDelay, testing::NanSensitiveDoubleEq(matched ? -0.125 : NAN));
        EXPECT_TRUE(found[0].energyMatched);
        // An event of pixel 12 gets no delay, even with an energy that matches.
        EXPECT_TRUE(std::isnan(found[0].recoilDelay));
        // Its 150 lies between kalow and kahigh.
        EXPECT_FALSE(found[2].energyMatched);
    }
}
