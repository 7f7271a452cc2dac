/*
 * Checks which signals mergeFluorAndScatter joins and that no energy is lost on the way. The first
 * test compares the mergedInto entries with a table, and the energy and variance of the remaining
 * hits with the sums before the merging. The second repeats two ties many times and counts how
 * often the first signal of the pair wins.
 */
#include "merging.h"

#include <gmock/gmock.h>

#include "libqorgen_1.0/qorrandom.h"
#include "testphotons.h"

using testing::ElementsAreArray;
using namespace wkzevtidlib;

TEST(Merging, GivesFluorescenceAndElectronsToTheirHits) {
    const struct {
        const char* name;
        std::vector<Deposit> signals;
        // One entry per signal, its own index where it stays a hit. In the case with two steps
        // signal 0 keeps 1, although signal 1 itself ends up in 2.
        std::vector<int> mergedInto;
        // The default has the value 0 and stands for an occurrence that isn't ended by the
        // merging.
        RecoStatus outcome = {};
    } cases[] = {
        {"within a CdTe layer, just near enough",
         {{{100, 1, 1}, 27}, {{100, 3, 1}, 50}, {{0, 5, 5}, 50}},
         {1, 1, 2}},
        {"too far", {{{100, 1, 1}, 27}, {{100, 4, 1}, 50}, {{0, 5, 5}, 50}}, {0, 1, 2}},
        {"no line", {{{100, 1, 1}, 25}, {{100, 3, 1}, 50}, {{0, 5, 5}, 50}}, {0, 1, 2}},
        {"the weaker of two lines",
         {{{100, 1, 1}, 28}, {{100, 3, 1}, 27}, {{0, 5, 5}, 50}},
         {0, 0, 2}},
        {"two possible partners in a layer",
         {{{100, 1, 1}, 50}, {{100, 3, 1}, 27}, {{100, 5, 1}, 50}},
         {0, 1, 2}},
        {"the nearer partner in the other layer",
         {{{101, 1, 2}, 27}, {{100, 1, 2}, 50}, {{100, 1, 3}, 50}},
         {1, 1, 2}},
        {"two equally near ones",
         {{{101, 1, 2}, 27}, {{100, 1, 1}, 50}, {{100, 1, 3}, 50}},
         {0, 1, 2}},
        {"silicon next to CdTe", {{{4, 1, 1}, 23}, {{100, 1, 1}, 50}, {{0, 5, 5}, 50}}, {1, 1, 2}},
        {"silicon and a deeper CdTe layer",
         {{{4, 1, 1}, 23}, {{101, 1, 1}, 50}, {{0, 5, 5}, 50}},
         {0, 1, 2}},
        {"linked silicon layers",
         {{{0, 1, 1}, 20}, {{1, 1, 1}, 30}, {{2, 1, 1}, 40}, {{0, 5, 5}, 50}},
         {2, 2, 2, 3}},
        {"silicon with negative energies",
         {{{0, 1, 1}, -2}, {{1, 1, 1}, -1}, {{0, 5, 5}, 50}},
         {1, 1, 2}},
        {"two steps: what was merged first keeps its entry",
         {{{101, 1, 1}, 27}, {{101, 3, 1}, 0.5}, {{100, 3, 1}, 50}, {{0, 5, 5}, 50}},
         {1, 2, 2, 3}},
        {"five hits",
         {{{0, 1, 1}, 50}, {{0, 1, 3}, 50}, {{0, 1, 5}, 50}, {{0, 3, 1}, 50}, {{0, 3, 3}, 50}},
         {0, 1, 2, 3, 4},
         RECO_TOO_MANY_HITS},
    };
    Par par = testParameters();
    // Pixels 1 and 3 of a layer are then just at the limit, while 1 and 4, at 9.6 mm, are beyond
    // it.
    par.d1a1a = 6.4;  // two pixels
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        Occurrence occurrence = mergedOccurrence(test.signals);
        double energy = 0, variance = 0, mergedEnergy = 0, mergedVariance = 0;
        // Summed after mergedOccurrence but before the step under test, so only that step can
        // cause a difference.
        for (const Signal& signal : occurrence.signals.all()) {
            energy += signal.energy;
            variance += signal.variance;
        }
        mergeFluorAndScatter(par, testCamera(), occurrence);
        EXPECT_EQ(occurrence.complete, test.outcome != 0);
        // Cases without an outcome look at entry 0, which has to be unset.
        EXPECT_EQ(occurrence.output.reco_status[test.outcome], test.outcome != 0);
        std::vector<int> mergedInto;
        for (int i = 0; i < occurrence.signals.size(); ++i) {
            const Signal& signal = occurrence.signals[i];
            mergedInto.push_back(signal.mergedInto);
            EXPECT_EQ(signal.hit, signal.mergedInto == i);
            // Only hits count here, so the sums agree only if a merged signal has handed over all
            // it had.
            mergedEnergy += signal.hit ? signal.energy : 0;
            mergedVariance += signal.hit ? signal.variance : 0;
        }
        EXPECT_THAT(mergedInto, ElementsAreArray(test.mergedInto));
        EXPECT_DOUBLE_EQ(mergedEnergy, energy);
        EXPECT_DOUBLE_EQ(mergedVariance, variance);
    }
}

TEST(Merging, DrawsAmongEquals) {
    // The third signal lies far from the pair and remains a hit, so two hits are left whichever of
    // the pair wins.
    const std::vector<Deposit> lines{{{100, 1, 1}, 27}, {{100, 3, 1}, 27}, {{0, 5, 5}, 50}};
    const std::vector<Deposit> silicon{{{0, 1, 1}, 27}, {{1, 1, 1}, 27}, {{0, 5, 5}, 50}};
    for (const auto& signals : {lines, silicon}) {
        // A fixed seed for each pair makes its 50 draws repeatable.
        qorgen::seedRandom(7);
        int first = 0;
        for (int i = 0; i < 50; ++i) {
            Occurrence occurrence = mergedOccurrence(signals);
            mergeFluorAndScatter(testParameters(), testCamera(), occurrence);
            EXPECT_EQ(countHits(occurrence.signals), 2);
            // The flag is expected for the silicon pair in layers 0 and 1, and not for the two
            // lines in layer 100.
            EXPECT_EQ(occurrence.trace.rand1a_3, signals[0].pixel.layer == 0);
            first += occurrence.signals[0].hit;
        }
        // An even draw gives 25 of 50 on average with a standard deviation of about 3.5, so these
        // limits are more than four deviations away. They catch a choice that nearly always falls
        // on the same signal.
        EXPECT_GT(first, 10);
        EXPECT_LT(first, 40);
    }
}
