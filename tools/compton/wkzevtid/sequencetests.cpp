/*
 * Tries every order of the hits against an energy test, an angle test and a probability threshold,
 * and sorts out those that fail. performFGProbTests creates a SequenceTests for one occurrence,
 * and run fills one Trial per order and makes a first pass. If no order of three or four hits
 * survives, addEscape changes the trial energies and a second pass follows. Trial k belongs to
 * order k of selectPermArray throughout, and each test considers what the one before has left.
 * When several orders survive, the occurrence stays open and its trials carry the results onward.
 */
#include "sequencetests.h"

#include <algorithm>
#include <cmath>

#include "field.h"
#include "libqorlog_1.0/report.h"
#include "scattering.h"

using qorlog::debugLine;

namespace wkzevtidlib {
namespace {

constexpr const char* outcome(bool passes) { return passes ? "  PASSES" : "  FAILS"; }

double square(double x) { return x * x; }

// Keeps references to its arguments, writeTraceRow included, so they have to outlive it. Results
// go straight into the occurrence.
class SequenceTests {
public:
    // selectPermArray throws unless there are 2 to 4 hits.
    SequenceTests(const Par& par, const Camera& camera, Occurrence& occurrence,
                  const std::function<void()>& writeTraceRow)
        : par_(par),
          camera_(camera),
          occurrence_(occurrence),
          writeTraceRow_(writeTraceRow),
          trials_(occurrence.trials),
          m_(occurrence.hits.count),
          orders_(selectPermArray(m_)) {}

    void run() {
        prepareTrials();
        // The result of the second pass isn't needed: with occurrence_.escape set, endOrEscape
        // ends the occurrence instead of asking for another try. addEscape returns false when it
        // has already ended the occurrence itself.
        if (!isDecided() && addEscape()) isDecided();
    }

private:
    /// One pass of all tests. False when every order failed and an escape may be the reason.
    bool isDecided() {
        testEnergies();
        // The angle test needs a hit with a neighbour on either side, so two hits go without it.
        if (m_ > 2) return isDecidedByAngles();
        // With two hits a failure is final, as nothing on this path returns false.
        const long possible = count(&Trial::goodF);
        if (possible == 0) return endWithout(RECO_ALL_BAD_F_M_EQ_2, "all F tests failed with m=2");
        if (possible == 1)
            return endWith(&Trial::goodF, RECO_ONE_SEQUENCE_REMAINING_F,
                           "one two-hit sequence remaining after F tests");
        return isDecidedByProbabilities();
    }

    // One order left after the F test isn't accepted yet; it still has to pass the G test.
    bool isDecidedByAngles() {
        if (count(&Trial::goodF) == 0)
            return endOrEscape(RECO_ALL_BAD_F_M_GT_2, "all tests failed in escape iteration",
                               RECO_GOTO_ESCAPE_CALC_VIA_F_FAILURE);
        testAngles();
        const long possible = count(&Trial::goodG);
        if (possible == 0)
            return endOrEscape(RECO_ALL_BAD_G, "all G tests failed after escape calc",
                               RECO_GOTO_ESCAPE_CALC_VIA_G_FAILURE);
        if (possible == 1)
            return endWith(&Trial::goodG, RECO_ONE_SEQUENCE_REMAINING_G,
                           "one sequence remaining after G tests");
        return isDecidedByProbabilities();
    }

    // Returning true with several likely orders means only that no second pass is wanted. No
    // finish function has been called then.
    bool isDecidedByProbabilities() {
        testProbabilities();
        const long likely = count(&Trial::goodProbability);
        if (likely > 1) return true;  // left to the tie-breaking
        if (likely == 1)
            return endWith(&Trial::goodProbability, RECO_ONE_SEQUENCE_REMAINING_PROBSEQ,
                           "one sequence remaining after rejecting for low probability");
        if (m_ == 2)
            return endWithout(RECO_ALL_LOW_PROB_M_EQ_2,
                              "all sequences have low probability with m=2");
        return endOrEscape(RECO_ALL_LOW_PROB_M_GT_2,
                           "all sequences have low probability with m=3 in escape iteration",
                           RECO_GOTO_ESCAPE_CALC_VIA_PROBSEQ_FAILURE);
    }

    // The member pointer serves as projection, so the same function counts goodF, goodG and
    // goodProbability.
    long count(bool Trial::* test) const { return std::ranges::count(trials_, true, test); }

    // These return whether the occurrence is decided.

    bool endWithout(RecoStatus reason, const char* text) {
        finishWithoutEvent(occurrence_, reason);
        debugLine("Finished: ", text, " (", recoStatusName(reason), ")");
        return true;
    }

    bool endWith(bool Trial::* test, RecoStatus reason, const char* text) {
        // Called only when exactly one trial passes, so the search finds it. Its position is the
        // index k of the order.
        const auto found = std::ranges::find(trials_, true, test);
        const int best = static_cast<int>(found - trials_.begin());
        finishWithSequence(occurrence_, best, reason);
        debugLine("Finished: ", text, " (", recoStatusName(reason), "); k = ", best);
        return true;
    }

    bool endOrEscape(RecoStatus reason, const char* text, RecoStatus route) {
        // In the first pass this leads on to the second; in the second it ends the occurrence, so
        // there are never more than two.
        if (occurrence_.escape) return endWithout(reason, text);
        debugLine("Perform escape iteration (", recoStatusName(route), ")");
        if (par_.writetrace) {
            // The row has to be written before the columns are cleared, or the results of the
            // first pass would be lost. Clearing them keeps old angles out of the second row if
            // that pass ends after the F test.
            writeTraceRow_();
            occurrence_.trace.tests = {};
        }
        setRecoStatusBit(occurrence_, route);
        return false;
    }

    void prepareTrials();
    bool addEscape();
    void testEnergies();
    void testEnergies(Trial& trial, int k) const;
    void testAngles();
    void testAngle(Trial& trial, int k, int j) const;
    void testProbabilities();

    // position is a place on the path, not an index among the hits. With three hits, order 1 is
    // {0,2,1}, so hitAt(1, 1) is hits.hits[2].
    const Hits::Hit& hitAt(int k, int position) const {
        return occurrence_.hits.hits[orders_[k][position]];
    }
    void traceEnergies();
    void traceAngles();
    void traceProbabilities();
    /// Copies a value of each position in each order into a column of the trace.
    template <typename Value, typename Target>
    void trace(Trial::PerHit<Value> Trial::* value, Target& target) const {
        // Values are packed by the number of hits, not by maxHits: place j of order k lands at k *
        // m_ + j. With three hits, order 2 starts at 6.
        auto next = target.begin();
        for (const Trial& trial : trials_)
            for (int j = 0; j < m_; ++j)
                *next++ = static_cast<typename Target::value_type>((trial.*value)[j]);
    }
    void trace(Trial::PerHit<double> Trial::* value, TestColumns::PositionList& list) const {
        trace(value, list.values);
        list.count = static_cast<long long>(trials_.size()) * m_;
    }

    const Par& par_;
    const Camera& camera_;
    Occurrence& occurrence_;
    const std::function<void()>& writeTraceRow_;
    std::vector<Trial>& trials_;
    // Has to stay declared before orders_, whose initialiser uses it; members are initialised in
    // the order of their declaration.
    const int m_;
    const std::span<const Permutation> orders_;
};

// Lays out positions, errors and energies by place on the path, so the tests can use j and j + 1
// directly. They read energy[j] as the photon's energy on reaching place j and energy[j + 1] as
// what it has afterwards.
void SequenceTests::prepareTrials() {
    // Replaces whatever trials an earlier occurrence has left, flags included.
    trials_.assign(orders_.size(), {});
    for (std::size_t k = 0; k < orders_.size(); ++k) {
        Trial& trial = trials_[k];
        for (int j = 0; j < m_; ++j) {
            const Signal& signal = occurrence_.signals[hitAt(static_cast<int>(k), j).signal];
            trial.positions[j] = signal.position;
            trial.positionErrors[j] =
                camCoordErrors(signal.layer, signal.layerType, camera_.geometry);
            trial.layerTypes[j] = signal.layerType;
            const auto [energy, variance] = energyFrom(j, occurrence_.hits, orders_[k], 0);
            trial.energy[j] = energy;
            trial.variance[j] = variance;
            trial.error[j] = std::sqrt(variance);
            debugLine("ee[", k, "][", j, "] = ", energy, ";  var_ee[", k, "][", j,
                      "] = ", variance);
        }
    }
}

void SequenceTests::testEnergies() {
    debugLine("                k   j     cos(theta_k)           F                 delta-F");
    for (std::size_t k = 0; k < trials_.size(); ++k) testEnergies(trials_[k], static_cast<int>(k));
    debugLine("After F test: m = ", m_, "; n_perm = ", trials_.size());
    if (par_.writetrace) traceEnergies();
}

void SequenceTests::testEnergies(Trial& trial, int k) const {
    // Set anew because the second pass works on the same trials, which have failed before.
    trial.goodF = true;
    // The last place is the absorption and has no scattering angle, so two hits are tested at j =
    // 0 only.
    for (int j = 0; j < m_ - 1; ++j) {
        const Hits::Hit& hit = hitAt(k, j);
        // With 100 keV after a deposit of 30 keV, f is 20000 + 6000 - 511 * 30 = 10670 and the
        // scattering is possible. With 50 keV after it, f is 5000 + 3000 - 15330 = -7330, which
        // passes only if the error makes up for it.
        const double after = trial.energy[j + 1];
        // Not negative where the cosine of the scattering angle isn't below -1
        const double f =
            2 * after * after + 2 * after * hit.energy - electronRestEnergy * hit.energy;
        // Error propagation with the two derivatives of f: 4 * after + 2 * hit.energy by the
        // energy afterwards, and 2 * after - electronRestEnergy by the deposit.
        const double error = std::sqrt(square(trial.error[j + 1] * (4 * after + 2 * hit.energy)) +
                                       square(hit.error * (2 * after - electronRestEnergy)));
        // A negative escape energy fails the order whatever f is. Otherwise f may fall below 0 by
        // up to par_.a times its error.
        const bool passes = trial.escapeEnergy >= 0 && f + par_.a * error >= 0;
        trial.f[j] = f;
        trial.fError[j] = error;
        trial.passesF[j] = passes;
        trial.goodF = trial.goodF && passes;
        debugLine(occurrence_.escape ? "--FTEST_ESC: " : "--FTEST:     ", Field{k, 4}, Field{j, 4},
                  Field{cosThetaK(trial.energy[j], after), 20, 12}, Field{f, 20, 12},
                  Field{error, 20, 12}, outcome(passes));
    }
    debugLine("F test with k = ", k, outcome(trial.goodF));
}

void SequenceTests::testAngles() {
    debugLine(
        "                k  j+1    cos(theta_k)        cos(theta_g)               G                "
        " delta-G");
    for (std::size_t index = 0; index < trials_.size(); ++index) {
        Trial& trial = trials_[index];
        const int k = static_cast<int>(index);
        // An order that failed the F test can't become good again here, and its angles aren't
        // computed.
        trial.goodG = trial.goodF;
        if (!trial.goodF) {
            debugLine("G test with k = ", k, " FAILS  (since F test failed)");
            debugLine(occurrence_.escape ? "--GTEST_ESC_SKIP: " : "--GTEST_SKIP: ", k);
            continue;
        }
        // The angle needs the hits before and after, so three hits are tested at j = 1 and four at
        // j = 1 and 2.
        for (int j = 1; j < m_ - 1; ++j) {
            testAngle(trial, k, j);
            trial.goodG = trial.goodG && trial.passesG[j];
        }
        debugLine("G test with k = ", k, outcome(trial.goodG));
    }
    if (par_.writetrace) traceAngles();
}

// Compares the scattering angle at place j found in two ways: from the positions of three
// successive hits, and from the photon's energies before and after.
void SequenceTests::testAngle(Trial& trial, int k, int j) const {
    // Only short names for the two arrays; std::tie makes references and copies nothing.
    const auto& [at, error] = std::tie(trial.positions, trial.positionErrors);
    const double before = trial.energy[j], after = trial.energy[j + 1];
    const auto uncertainty =
        par_.corners ? computeDeltaCosThetaG_corner : computeDeltaCosThetaG_analytic;
    trial.cosThetaG[j] = computeCosThetaG(at[j - 1], at[j], at[j + 1]);
    trial.cosThetaGError[j] =
        uncertainty(at[j - 1], at[j], at[j + 1], error[j - 1], error[j], error[j + 1]);
    trial.cosThetaK[j] = cosThetaK(before, after);
    // The difference of the variances is the share of place j itself; the error of the energy
    // afterwards is passed separately.
    trial.cosThetaKError[j] = cosThetaKError(trial.variance[j] - trial.variance[j + 1], before,
                                             after, trial.error[j + 1]);
    const double g = trial.cosThetaG[j] - trial.cosThetaK[j];
    const double gError = std::hypot(trial.cosThetaGError[j], trial.cosThetaKError[j]);
    trial.g[j] = g;
    trial.gError[j] = gError;
    // With par_.b = 3 and an error of 0.05 the limit is 0.15, so a difference of 0.12 passes and
    // 0.16 fails. The comparison is strict, so an error of 0 fails even where g is 0, and so does
    // a NaN.
    trial.passesG[j] = std::abs(g) < par_.b * gError;
    debugLine(occurrence_.escape ? "--GTEST_ESC: " : "--GTEST:     ", Field{k, 4}, Field{j, 4},
              Field{trial.cosThetaK[j], 20, 12}, Field{trial.cosThetaG[j], 20, 12},
              Field{g, 20, 12}, Field{gError, 20, 12}, outcome(trial.passesG[j]));
}

void SequenceTests::testProbabilities() {
    const double threshold = m_ == 2   ? par_.probaccept2
                             : m_ == 3 ? par_.probaccept3
                                       : par_.probaccept4;
    for (std::size_t k = 0; k < trials_.size(); ++k) {
        Trial& trial = trials_[k];
        // Looked up before the check below, so that the trace has a probability for failed orders
        // too.
        trial.probability =
            wkzprobseq::lookupProbability(trial.layerTypes, occurrence_.escape, camera_.sequences);
        // testAngles doesn't run for two hits, so goodF takes the place of goodG there. A skipped
        // order keeps goodProbability as it is; a second pass begins only when it was true for
        // none.
        if (!(m_ == 2 ? trial.goodF : trial.goodG)) continue;
        trial.goodProbability = trial.probability > threshold;
        debugLine("--PROBSEQ: ", Field{k, 4}, "   ", Field{trial.probability, 20, 15},
                  trial.goodProbability ? "  ACCEPT" : "  REJECT");
    }
    if (par_.writetrace) traceProbabilities();
}

/// Makes the trials ready for the second pass.
bool SequenceTests::addEscape() {
    // Must be set before the second pass: endOrEscape, the probability lookup, the log labels and
    // the trace all depend on it.
    occurrence_.escape = true;
    debugLine("Second round");
    // On failure some trials may already have an escape energy and others not. Ending the
    // occurrence keeps such a mixture out of the tests.
    if (!computeEscapeEnergy(trials_, m_, camera_.lines)) {
        endWithout(RECO_SINGULARITY_IN_ESCAPE_CALC, "singularity in escape energy calculation");
        return false;
    }
    setRecoStatusBit(occurrence_, RECO_PERFORM_ESCAPE_CALC);
    return true;
}

// The first trace step of each pass, so it also fills the general columns of the row.
void SequenceTests::traceEnergies() {
    ExtraOutputRowData& row = occurrence_.trace;
    row.numsignal = occurrence_.signals.size();
    row.numperm = static_cast<int>(trials_.size());
    row.escape_flag = occurrence_.escape;
    trace(&Trial::energy, row.tests.e);
    trace(&Trial::error, row.tests.delta_e);
    // The F test leaves the last place of each order untouched. It is copied all the same, so that
    // f lines up with the energies.
    trace(&Trial::f, row.tests.f);
    trace(&Trial::fError, row.tests.delta_f);
    trace(&Trial::passesF, row.tests.check_f);
    // One value per order here, indexed by k alone, unlike the columns above.
    std::ranges::transform(trials_, row.tests.test_f.begin(), &Trial::goodF);
}

// The first and last place have no G test, but are copied to keep the same layout as the energy
// columns.
void SequenceTests::traceAngles() {
    TestColumns& tests = occurrence_.trace.tests;
    trace(&Trial::g, tests.g);
    trace(&Trial::gError, tests.delta_g);
    trace(&Trial::cosThetaG, tests.cos_theta_g);
    trace(&Trial::cosThetaGError, tests.delta_cos_theta_g);
    trace(&Trial::cosThetaK, tests.cos_theta_k);
    trace(&Trial::cosThetaKError, tests.delta_cos_theta_k);
    trace(&Trial::passesG, tests.check_g);
    std::ranges::transform(trials_, tests.test_g.begin(), &Trial::goodG);
}

void SequenceTests::traceProbabilities() {
    TestColumns& tests = occurrence_.trace.tests;
    std::ranges::transform(trials_, tests.test_prob.begin(), &Trial::goodProbability);
    tests.prob.record(trials_, &Trial::probability);
}

}  // namespace

void performFGProbTests(const Par& par, const Camera& camera, Occurrence& occurrence,
                        const std::function<void()>& writeTraceRow) {
    SequenceTests(par, camera, occurrence, writeTraceRow).run();
}

}  // namespace wkzevtidlib
