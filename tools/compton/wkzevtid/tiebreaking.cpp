/*
 * Picks one order of an event's hits by a figure of merit and derives the event's scattering angle
 * from the first hit of that order. scoreOrders makes one Score per permutation, with the same
 * index as in selectPermArray and occurrence.trials. chooseBest runs just when hits.best is still
 * negative. The output row is then filled from the entry at hits.best, so that index must be set
 * by then, either before the call or by finishWithSequence.
 */
#include "tiebreaking.h"

#include <algorithm>
#include <cmath>

#include "arithmetic/angles.h"
#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"
#include "scattering.h"

using qorlog::debugLine;
using qorlog::fail;

namespace wkzevtidlib {
namespace {

/// An order of the hits, and its scattering at the first of them.
struct Score {
    bool isScored = false;
    double merit = -999;  // what the trace shows for an order that isn't scored
    double cosThetaG = 0, cosThetaGError = 0, cosThetaK = 0, cosThetaKError = 0;
    double g = 0, gError = 0;
    double thetaK = 0, thetaG = 0;  // radians
};

// A cosine beyond 1 in size gives NaN here, unlike in angle. It reaches gError and no merit.
double sine(double cosine) { return std::sqrt(1 - cosine * cosine); }

/// A cosine of energies can be out of range or no number, one of positions is so by rounding.
double angle(double cosine) { return std::acos(cosine >= -1 ? std::min(cosine, 1.0) : -1); }

// Needs an order of at least two hits, because the scattered photon's direction is the line from
// the first to the second. The angle is found twice, from the positions with the source on the z
// axis at distz, and from the energies before and after the first scattering.
void measureFirstHit(const Par& par, const Camera& camera, const Occurrence& occurrence,
                     const Permutation& order, double escapeEnergy, Score& score) {
    const Hits& hits = occurrence.hits;
    const Hits::Hit &firstHit = hits.hits[order[0]], &secondHit = hits.hits[order[1]];
    const Signal& first = occurrence.signals[firstHit.signal];
    const Signal& second = occurrence.signals[secondHit.signal];
    const Vector source{0, 0, par.distz};
    const auto uncertainty =
        par.corners ? computeDeltaCosThetaG_corner : computeDeltaCosThetaG_analytic;
    score.cosThetaG = computeCosThetaG(source, first.position, second.position);
    score.cosThetaGError =
        uncertainty(source, first.position, second.position, Vector{},
                    camCoordErrors(first.layer, first.layerType, camera.geometry),
                    camCoordErrors(second.layer, second.layerType, camera.geometry));

    const double before = energyFrom(0, hits, order, escapeEnergy).energy;
    const EnergySum after = energyFrom(1, hits, order, escapeEnergy);
    score.cosThetaK = cosThetaK(before, after.energy);
    // The first hit's error goes in squared, the error of the energy after it as the root of a
    // variance. Both are plain numbers, so a mix-up would go unnoticed.
    score.cosThetaKError = cosThetaKError(firstHit.error * firstHit.error, before, after.energy,
                                          std::sqrt(after.variance));
    score.g = score.cosThetaG - score.cosThetaK;
    // Only the trace shows this. It is the difference of the angles' errors, no quadratic sum.
    score.gError =
        score.cosThetaGError * sine(score.cosThetaG) - score.cosThetaKError * sine(score.cosThetaK);
    score.thetaK = angle(score.cosThetaK);
    score.thetaG = angle(score.cosThetaG);
}

// A term gives its full weight at no difference, nothing at a difference of one scale, and a
// negative amount beyond. With weight 2 and scale 10, a difference of 5 adds 1 and one of 20 takes
// away 2. The first term's difference is in radians, and so paraoffset0 is measured against
// radians.
double figureOfMerit(const Par& par, int m, const Trial& trial, const Score& score) {
    const auto term = [](double weight, double difference, double scale) {
        return weight * (1 - std::abs(difference) / scale);
    };
    double merit = term(par.weight0, score.thetaK - score.thetaG, par.paraoffset0);
    // The second hit's term needs a third hit, and the third hit's term a fourth.
    if (m > 2) merit += term(par.weight1, trial.g[1], par.paraoffset1);
    if (m > 3) merit += term(par.weight2, trial.g[2], par.paraoffset2);
    return merit + par.weight3 * trial.probability;
}

std::vector<Score> scoreOrders(const Par& par, const Camera& camera, const Occurrence& occurrence) {
    const int m = occurrence.hits.count;
    const auto orders = selectPermArray(m);
    std::vector<Score> scores(orders.size());
    debugLine("Calculate FOM for each sequence; nperm = ", orders.size());
    for (int k = 0; k < static_cast<int>(orders.size()); ++k) {
        const Trial& trial = occurrence.trials[k];
        Score& score = scores[k];
        debugLine("k, m, test_f, test_g = ", k, ", ", m, ", ", trial.goodF, ", ", trial.goodG);
        // An order already chosen is scored even if it fails its test, because the output is taken
        // from its score. A negative best matches no k. Orders of two hits are judged by goodF,
        // longer ones by goodG.
        if (k != occurrence.hits.best && !(m == 2 ? trial.goodF : trial.goodG)) continue;
        measureFirstHit(par, camera, occurrence, orders[k], trial.escapeEnergy, score);
        score.merit = figureOfMerit(par, m, trial, score);
        score.isScored = true;
        debugLine("cos_theta_g, cos_theta_k: ", score.cosThetaG, " ", score.cosThetaK);
        debugLine("theta_g, theta_k: ", score.thetaG, " ", score.thetaK);
        debugLine("delta-theta: ", score.thetaK - score.thetaG);
        debugLine("--FOM: ", k, "    ", score.merit);
    }
    return scores;
}

// Collects the indices that share the highest merit so far. Merits of 0.4, 0.7, NaN and 0.7 leave
// first 0, then 1, then 1 and 3, and the draw is between those two. isRandom is set on a tie and
// otherwise left as it was.
int chooseBest(const std::vector<Score>& scores, char& isRandom) {
    std::vector<int> best;
    for (int k = 0; k < static_cast<int>(scores.size()); ++k) {
        // NaN has to be left out here: as the first entry it would stay, since no comparison with
        // it is true.
        if (!scores[k].isScored || std::isnan(scores[k].merit)) continue;
        if (!best.empty() && scores[k].merit > scores[best[0]].merit) best.clear();
        if (best.empty() || scores[k].merit == scores[best[0]].merit) best.push_back(k);
    }
    if (best.empty()) fail<std::logic_error>("all FOM values are invalid; something wrong....");
    const int last = static_cast<int>(best.size()) - 1;
    // The draw is made for a single candidate too, so it uses the generator whether or not there
    // is a tie.
    const int chosen = best[qorgen::getRandomInt(0, last)];
    if (last > 0) {
        isRandom = 1;
        debugLine("More than one sequence has the best FOM value");
        debugLine("Randomly selected sequence ", chosen, " from list of ", best.size(),
                  " sequences");
    }
    return chosen;
}

// Orders that weren't scored are recorded as well, with a merit of -999 and zeros elsewhere, so
// positions in the columns stay those of the permutations.
void traceScores(const std::vector<Score>& scores, TestColumns& tests) {
    tests.fom.record(scores, &Score::merit);
    tests.cos_theta_g_0.record(scores, &Score::cosThetaG);
    tests.delta_cos_theta_g_0.record(scores, &Score::cosThetaGError);
    tests.cos_theta_k_0.record(scores, &Score::cosThetaK);
    tests.delta_cos_theta_k_0.record(scores, &Score::cosThetaKError);
    tests.g_0.record(scores, &Score::g);
    tests.delta_g_0.record(scores, &Score::gError);
}

}  // namespace

void performTieBreaking(const Par& par, const Camera& camera, Occurrence& occurrence) {
    const std::vector<Score> scores = scoreOrders(par, camera, occurrence);
    if (occurrence.hits.best < 0) {
        const int best = chooseBest(scores, occurrence.trace.rand_fom);
        debugLine("Tie-breaking selected sequence k = ", best, " with FOM = ", scores[best].merit);
        debugLine("--TIEBREAK_SEQ: ", best);
        finishWithSequence(occurrence, best, RECO_ONE_SEQUENCE_REMAINING_TIE_BREAK);
        debugLine(
            "Finished: one sequence remaining after tie break "
            "(RECO_ONE_SEQUENCE_REMAINING_TIE_BREAK)");
        if (par.writetrace) traceScores(scores, occurrence.trace.tests);
    }
    // This entry has been scored in both cases: scoreOrders doesn't skip an order chosen
    // beforehand, and chooseBest takes none without a score.
    const Score& score = scores[occurrence.hits.best];
    const Trial& trial = occurrence.trials[occurrence.hits.best];
    OutputRowData& row = occurrence.output;
    // The sign is kept: the value is positive when the energies give a wider angle than the
    // positions.
    row.offaxis = static_cast<float>(angles::degrees(score.thetaK - score.thetaG));
    row.compton_th = static_cast<float>(angles::degrees(score.thetaK));
    row.delcompton = {static_cast<float>(trial.g[1]), static_cast<float>(trial.g[2])};
}

}  // namespace wkzevtidlib
