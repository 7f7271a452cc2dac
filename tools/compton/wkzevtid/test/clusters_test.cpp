/*
 * Checks how mergeAdjacentSignals treats groups of neighbouring pixels: the shape it reports, the
 * signal that collects the energy, and the groups it refuses. The first test runs a table of
 * single clusters, the second deals with layers, a bad signal and the distance limit, which it
 * also tries on pixelsAdjacent directly.
 */
#include "clusters.h"

#include <gmock/gmock.h>

#include "libqorgen_1.0/qorrandom.h"
#include "testphotons.h"

using namespace wkzevtidlib;

TEST(Clusters, HaveTheirStrongestSignalInTheMiddle) {
    const struct {
        const char* name;
        std::vector<Deposit> signals;
        ClusterShape shape;
        // Index of the signal that takes in the others, -1 where the cluster has to be refused.
        int middle;
        // 1 where two signals are equally strong and a draw decides.
        int isRandom = 0;
    } cases[] = {
        {"two", {{{0, 1, 1}, 20}, {{0, 1, 2}, 30}}, DOUBLE, 1},
        {"two equal ones", {{{0, 1, 1}, 30}, {{0, 1, 2}, 30}}, DOUBLE, 1, 1},
        {"line", {{{0, 1, 1}, 20}, {{0, 1, 2}, 30}, {{0, 1, 3}, 20}}, LINE, 1},
        {"line, strongest at its end",
         {{{0, 1, 1}, 30}, {{0, 1, 2}, 20}, {{0, 1, 3}, 20}},
         INVALID,
         -1},
        {"elbow", {{{0, 1, 1}, 20}, {{0, 1, 2}, 30}, {{0, 2, 2}, 20}}, ELBOW, 1},
        {"tee", {{{0, 1, 2}, 20}, {{0, 2, 2}, 30}, {{0, 3, 2}, 20}, {{0, 2, 3}, 20}}, TEE, 1},
        {"tee, strongest at an arm",
         {{{0, 1, 2}, 30}, {{0, 2, 2}, 20}, {{0, 3, 2}, 20}, {{0, 2, 3}, 20}},
         INVALID,
         -1},
        {"square", {{{0, 1, 1}, 20}, {{0, 1, 2}, 20}, {{0, 2, 1}, 30}, {{0, 2, 2}, 20}}, SQUARE, 2},
        {"cross",
         {{{0, 2, 2}, 30}, {{0, 1, 2}, 20}, {{0, 3, 2}, 20}, {{0, 2, 1}, 20}, {{0, 2, 3}, 20}},
         CROSS,
         0},
        {"negative energies", {{{0, 1, 1}, -1}, {{0, 1, 2}, -2}}, INVALID, -1},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        // Seeded for each case, so the draw doesn't depend on the cases before it.
        qorgen::seedRandom(2);  // draws the second of two
        Occurrence occurrence = screenedOccurrence(test.signals);
        mergeAdjacentSignals(testParameters(), testCamera(), occurrence);
        // Each case is a single cluster, so the occurrence ends here either way: with one hit or
        // refused.
        EXPECT_TRUE(occurrence.complete);
        EXPECT_EQ(occurrence.trace.clstrshape, test.shape);
        EXPECT_EQ(occurrence.trace.rand1_0, test.isRandom);
        if (test.middle < 0) {
            EXPECT_EQ(occurrence.output.reco_status[RECO_CLUSTER_WRONG_SHAPE], 1);
            continue;
        }
        EXPECT_EQ(occurrence.output.reco_status[RECO_ONE_HIT_REMAINING_1_0], 1);
        double energy = 0;
        for (const Deposit& signal : test.signals) energy += signal.energy;
        for (int i = 0; i < occurrence.signals.size(); ++i) {
            const Signal& signal = occurrence.signals[i];
            EXPECT_EQ(signal.mergedInto, test.middle);
            EXPECT_EQ(signal.hit, i == test.middle);
            EXPECT_EQ(signal.energy, i == test.middle ? energy : 0);
            // The variance is expected from the summed energy: 20 and 30 keV give 1 + 0.01 * 50 =
            // 1.5. Adding the same formula for each signal would give 2.5.
            EXPECT_DOUBLE_EQ(signal.variance, i == test.middle ? 1 + 0.01 * energy : 0);
        }
    }
}

TEST(Clusters, StayWithinTheirLayerAndDistance) {
    // A bad signal in between doesn't link its neighbours.
    Occurrence occurrence = screenedOccurrence(
        {{{0, 1, 1}, 20}, {{1, 1, 1}, 20}, {{0, 1, 2}, 90}, {{0, 1, 3}, 20}, {{0, 2, 4}, 20}});
    Signal& bad = occurrence.signals[2];
    // The same state in which screenSignals leaves a bad signal; all three fields have to agree.
    bad.good = bad.hit = false;
    bad.mergedInto = -1;
    Par par = testParameters();
    // With pixels 3.2 mm apart, diagonal neighbours are about 4.5 mm apart and the next but one
    // 6.4 mm, so this limit takes in the former only.
    par.d10 = 5;
    mergeAdjacentSignals(par, testCamera(), occurrence);
    EXPECT_EQ(occurrence.output.reco_status[RECO_CLUSTER_WRONG_SHAPE], 1);  // the diagonal pair

    // Puts signal 1, which is of another layer, 2 mm from signal 0. pixelsAdjacent accepts the
    // pair with a limit of exactly 2 and refuses it with one slightly smaller.
    occurrence.signals[1].position = occurrence.signals[0].position;
    occurrence.signals[1].position[2] += 2;
    EXPECT_TRUE(pixelsAdjacent(occurrence.signals, 0, 1, 2));
    EXPECT_FALSE(pixelsAdjacent(occurrence.signals, 0, 1, 2 * (1 - 1e-6)));
}
