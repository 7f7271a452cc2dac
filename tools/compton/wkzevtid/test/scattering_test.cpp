/*
 * Checks the steps that judge the possible orders of the hits: scattering angles and their errors,
 * the energy of an escaping photon, the tests that rule orders out, and the tie-breaking among the
 * rest. The simple functions get hand-made points and trials. The later tests build an Occurrence
 * from deposits, run performFGProbTests or set its results by hand, and pass the same object to
 * performTieBreaking, which reads the trials and writes the best order, output and trace into it.
 */
#include "scattering.h"

#include <gmock/gmock.h>

#include <cmath>

#include "libqorgen_1.0/qorrandom.h"
#include "sequencetests.h"
#include "testphotons.h"
#include "tiebreaking.h"

using testing::HasSubstr;
using testing::ThrowsMessage;
using namespace wkzevtidlib;

TEST(ScatteringAngle, HasAnErrorFromThePositions) {
    const Vector none{}, all{0.1, 0.1, 0.1}, alongX{0.1, 0, 0};
    const Vector a{0, 0, 0}, b{0, 0, 1}, c{1, 0, 1}, straight{0, 0, 2};
    EXPECT_EQ(computeCosThetaG(a, b, c), 0);
    // At a right angle between legs of length 1, moving the middle point changes the cosine by dx
    // - dz, so two errors of 0.1 add up to 0.1 * sqrt(2).
    EXPECT_NEAR(computeDeltaCosThetaG_analytic(a, b, c, none, all, none), 0.1 * std::sqrt(2),
                1e-15);
    // On a straight line the cosine is at its maximum and its first derivative is 0. The corner
    // method moves the points by a finite step and still finds an error.
    EXPECT_EQ(computeDeltaCosThetaG_analytic(a, b, straight, alongX, alongX, alongX), 0);
    EXPECT_GT(computeDeltaCosThetaG_corner(a, b, straight, alongX, alongX, alongX), 0);
    EXPECT_EQ(computeDeltaCosThetaG_corner(a, b, c, none, none, none), 0);
    // Three equal points have no direction; the result is this fixed number, not NaN.
    EXPECT_EQ(computeDeltaCosThetaG_corner(a, a, a, none, none, none), -9.999e11);
}

TEST(PositionErrors, DependOnWhereALayersDepthRuns) {
    const auto geometry = testCamera().geometry;
    // The depth error belongs to z in layers of types 0 and 1, to x in 200 and 221, and to y in
    // 211 and 230. The layer after a start such as 200 is still accepted, but 202 is not.
    const struct {
        int layer, type;
        Vector errors;
    } cases[] = {
        {3, 0, {1, 1, 0.3}},   {105, 1, {1, 1, 0.4}}, {200, 2, {0.4, 1, 1}},
        {221, 2, {0.4, 1, 1}}, {211, 2, {1, 0.4, 1}}, {230, 2, {1, 0.4, 1}},
    };
    for (const auto& [layer, type, errors] : cases)
        EXPECT_EQ(camCoordErrors(layer, type, geometry), errors) << layer;
    EXPECT_THAT([&] { camCoordErrors(202, 2, geometry); },
                ThrowsMessage<std::runtime_error>(HasSubstr("Bad layer number")));
    EXPECT_THAT([&] { camCoordErrors(300, -1, geometry); },
                ThrowsMessage<std::runtime_error>(HasSubstr("Bad layer type")));
}

TEST(EscapeEnergy, FollowsFromTheLastAngle) {
    Trial trial;
    trial.positions = {{{0, 0, 0}, {0, 0, 1}, {1, 0, 1}}};
    trial.energy = {300, 200, 100};
    trial.variance = {30, 20, 10};
    trial.layerTypes = {0, 0, 1, -1};
    Trial straight = trial;
    straight.positions[2] = {0, 0, 2};
    // The trials are worked through in order. The straight one has no solution and ends the
    // calculation, so the third stays as it was although it equals the first.
    std::vector<Trial> trials{trial, straight, trial};
    EXPECT_FALSE(computeEscapeEnergy(trials, 3, testCamera().lines));
    // The second hit took 200 - 100 = 100 keV at a right angle, which leaves about 181.5 keV. The
    // last hit accounts for 100 of these, so about 81.5 keV escaped.
    const double left = 0.5 * (std::sqrt(10000 + 400 * electronRestEnergy) - 100);
    EXPECT_NEAR(trials[0].escapeEnergy, left - 100, 1e-9);
    EXPECT_NEAR(trials[0].energy[0], left + 200, 1e-9);
    EXPECT_NEAR(trials[0].energy[2], left, 1e-9);
    EXPECT_NEAR(trials[0].variance[2], 2 + 0.02 * left, 1e-9);
    // The last hit's old variance 10 is replaced in the total: 30 - 10 + 2 + 0.02 * left.
    EXPECT_NEAR(trials[0].error[0], std::sqrt(22 + 0.02 * left), 1e-9);
    for (const int untouched : {1, 2}) {
        EXPECT_EQ(trials[untouched].escapeEnergy, 0);
        EXPECT_EQ(trials[untouched].energy, trial.energy);
    }
}

namespace {
wkzprobseq::DataType sequencesOfThree(double probability) {
    // The digits of the code in base 3 are the layer types, so that 15 stands for 1, 2, 0 and the
    // 27 codes cover each combination once.
    wkzprobseq::DataType table;
    for (int code = 0; code < 27; ++code)
        wkzprobseq::add({3, {code / 9, code / 3 % 3, code % 3, 0, 3}, probability, code, ""},
                        table);
    return table;
}
const std::vector<Deposit> threeHits{{{210, 5, 5}, 300}, {{100, 3, 3}, 250}, {{0, 3, 3}, 400}};
}  // namespace

TEST(SequenceTests, AgreeWithTheFormulas) {
    // Expected values from the same formulas in numpy, for the order of the hits as they are
    Par par = testParameters();
    // The two cosines after the second hit differ by 1.35, far more than their errors, so b must
    // be wide for this order to pass.
    par.b = 100;
    par.paraoffset0 = 0.5;
    par.paraoffset1 = 0.25;
    par.weight1 = 2;
    par.weight3 = 3;
    par.writetrace = true;
    Camera camera = testCamera();
    camera.sequences = sequencesOfThree(0.125);
    Occurrence occurrence = mergedOccurrence(threeHits);
    performFGProbTests(par, camera, occurrence, [] { FAIL() << "no escape is needed"; });
    ASSERT_FALSE(occurrence.complete);
    const Trial& trial = occurrence.trials[0];
    EXPECT_NEAR(trial.f[0], 1081700.3216, 1e-4);
    EXPECT_NEAR(trial.fError[0], 11659.887500484734, 1e-6);
    EXPECT_NEAR(trial.f[1], 392250.268, 1e-4);
    EXPECT_NEAR(trial.cosThetaG[1], -0.8439861218537097, 1e-12);
    EXPECT_NEAR(trial.cosThetaGError[1], 0.027071909692871945, 1e-12);
    // Of 950 keV the first hit leaves 650 and the second 400: 1 - 511 * (1/400 - 1/650) is about
    // 0.5087.
    EXPECT_NEAR(trial.cosThetaK[1], 0.508654876923077, 1e-12);
    EXPECT_NEAR(trial.cosThetaKError[1], 0.006740015823454531, 1e-12);

    occurrence.hits.best = 0;
    performTieBreaking(par, camera, occurrence);
    // The energies give the cosine 1 - 511 * (1/650 - 1/950), about 0.7517, or 41.26 degrees. The
    // positions give 32.44 degrees, and OFFAXIS is the difference, 8.82.
    EXPECT_NEAR(occurrence.output.compton_th.value, 41.25854967868437, 1e-5);
    EXPECT_NEAR(occurrence.output.offaxis.value, 8.822018297980158, 1e-5);
    EXPECT_NEAR(occurrence.output.delcompton[0], -1.3526409987767867, 1e-6);

    // Without a best order the scores of all 6 orders are computed and traced.
    occurrence.hits.best = -1;
    performTieBreaking(par, camera, occurrence);
    const TestColumns& trace = occurrence.trace.tests;
    EXPECT_NEAR(trace.fom.values[0], -7.7540745221561735, 1e-5);
    // This has the opposite sign of cosThetaG[1], because the photon comes down to the first hit
    // but goes straight up from the second. The source at the finite distance distz explains the
    // small remaining difference.
    EXPECT_NEAR(trace.cos_theta_g_0.values[0], 0.8439861145591455, 1e-6);
    EXPECT_NEAR(trace.delta_cos_theta_g_0.values[0], 0.02404905899927897, 1e-7);
    EXPECT_NEAR(trace.delta_cos_theta_k_0.values[0], 0.004456693196251071, 1e-7);
    EXPECT_NEAR(trace.delta_g_0.values[0], 0.009960072125336145, 1e-7);
    EXPECT_EQ(trace.fom.count, 6);

    par.corners = true;
    occurrence = mergedOccurrence(threeHits);
    performFGProbTests(par, camera, occurrence, [] {});
    EXPECT_NEAR(occurrence.trials[0].cosThetaGError[1], 0.07346898153896597, 1e-12);
}

TEST(SequenceTests, RefuseAProbabilityAtTheLimit) {
    Par par = testParameters();
    par.b = 100;
    Camera camera = testCamera();
    camera.sequences = sequencesOfThree(0.125);
    // Each sequence has the probability 0.125, so either no order is refused for it or all are;
    // equality with the limit already refuses.
    for (const double limit : {0.124, 0.125}) {
        par.probaccept3 = limit;
        Occurrence occurrence = mergedOccurrence(threeHits);
        performFGProbTests(par, camera, occurrence, [] {});
        EXPECT_EQ(occurrence.complete, limit == 0.125);
    }
}

namespace {
/// Two hits whose orders both pass the tests.
Occurrence undecided(const std::vector<Deposit>& deposits) {
    Occurrence occurrence = mergedOccurrence(deposits);
    occurrence.trials.resize(2);
    for (Trial& trial : occurrence.trials) trial.goodF = true;
    return occurrence;
}
}  // namespace

TEST(TieBreaking, TakesTheBestOfLowScores) {
    Par par = testParameters();
    // The search for the maximum must not start from a fixed low score that these would fail to
    // exceed.
    par.paraoffset0 = 1e-6;  // all figures of merit are far below 0
    Occurrence occurrence = undecided({{{0, 3, 3}, 300}, {{2, 3, 4}, 280}});
    performTieBreaking(par, testCamera(), occurrence);
    EXPECT_EQ(occurrence.hits.best, 0);
    EXPECT_EQ(occurrence.output.reco_status[RECO_ONE_SEQUENCE_REMAINING_TIE_BREAK], 1);
}

TEST(TieBreaking, KnowsTheAngleOfHitsInLineWithTheSource) {
    Par par = testParameters();
    par.distz = 100;
    // Both legs are (2, 1, -100), so the true cosine is 1. Rounding lifts it above 1, where an
    // unlimited arc cosine would give NaN instead of the angle 0.
    Occurrence occurrence = undecided({{{0, 3, 3}, 300}, {{2, 3, 3}, 280}});
    const Vector first = occurrence.signals[0].position = {2, 1, 0};
    const Vector second = occurrence.signals[1].position = {4, 2, -100};
    ASSERT_GT(computeCosThetaG({0, 0, 100}, first, second), 1);  // by rounding
    occurrence.hits.best = 0;
    performTieBreaking(par, testCamera(), occurrence);
    EXPECT_EQ(occurrence.output.offaxis.value, occurrence.output.compton_th.value);
}

TEST(TieBreaking, DrawsAmongEquals) {
    Par par = testParameters();
    par.weight0 = 0;  // leaves only the probabilities, which are the same
    // The fixed seed makes the draws repeatable. About 25 of 50 should fall on each order, and the
    // limits below leave a wide margin.
    qorgen::seedRandom(7);
    int first = 0;
    for (int i = 0; i < 50; ++i) {
        Occurrence occurrence = undecided({{{0, 3, 3}, 300}, {{2, 3, 4}, 280}});
        performTieBreaking(par, testCamera(), occurrence);
        EXPECT_EQ(occurrence.trace.rand_fom, 1);
        first += occurrence.hits.best == 0;
    }
    EXPECT_GT(first, 10);
    EXPECT_LT(first, 40);
}
