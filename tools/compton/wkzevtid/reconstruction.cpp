/*
 * Keeps the state of one occurrence and closes its reconstruction. An occurrence starts with
 * reset() and ends in one of the finish functions, which set a status bit, fill the output row or
 * make it null, and set complete. The two endings with an event share the same row builder and
 * differ in where the hits and their order come from.
 */
#include "reconstruction.h"

#include "jvdwkzevtid.h"
#include "libqorlog_1.0/report.h"

using qorlog::debugLine;
using qorlog::fail;

namespace wkzevtidlib {

// counts stays untouched because it adds up over the whole run. The trace is cleared on request
// only.
void Occurrence::reset(bool withTrace) {
    signals.clear();
    hits = {};
    trials.clear();
    escape = false;
    output = {};
    if (withTrace) trace.reset();
    complete = false;
}

// For hits of 100, 50 and 30 keV in this order and 20 keV escaped, position 0 gives 200 and
// position 1 gives 100. A position equal to hits.count gives the escape energy alone. That energy
// adds nothing to the variance.
EnergySum energyFrom(int position, const Hits& hits, const Permutation& order,
                     double escapeEnergy) {
    EnergySum sum{escapeEnergy, 0};
    for (int i = position; i < hits.count; ++i) {
        const Hits::Hit& hit = hits.hits[order[i]];
        sum.energy += hit.energy;
        sum.variance += hit.error * hit.error;
    }
    return sum;
}

// The count rises with each call, even if the bit is already set, so a bit must be set once per
// occurrence for the totals of prReco() to hold.
void setRecoStatusBit(Occurrence& occurrence, RecoStatus bit) {
    occurrence.output.reco_status[bit] = 1;
    ++occurrence.counts[bit];
    debugLine("Set bit ", int{bit}, " in RECO_STATUS");
}

// A fresh row isn't enough for this: pi, seq_hits and camera start as not null. The flags alone
// change, the values stay.
void setOutputRowNull(OutputRowData& row) {
    row.pi.null = row.ene_total.null = row.seq_hits.null = row.compton_th.null = 1;
    row.compton_ph.null = row.distance0.null = row.offaxis.null = row.likelihood.null = 1;
    row.mattype.null = 1;
    for (auto& coordinate : row.camera) coordinate.null = 1;
}

void setNumHits(const Hits& hits, double escapeEnergy, OutputRowData& row) {
    if (hits.count < 1 || hits.count > maxHits)
        fail<std::logic_error>("Invalid number of hits (" + std::to_string(hits.count) +
                               ") sent to setNumHits()");
    // Three hits with an escape energy give 0, 0, 1, 0, 1: one flag for the number of hits, and
    // the last for the escape.
    row.numhits = {};
    row.numhits[hits.count - 1] = 1;
    row.numhits[maxHits] = escapeEnergy > 0;
}

namespace {
// Sums over the good signals, not over the hits.
double totalEnergy(const RowSignals& signals, double escapeEnergy) {
    double energy = 0;
    for (int i = 0; i < signals.size(); ++i) {
        if (!signals[i].good) continue;
        energy += signals[i].energy;
        if (signals[i].energy > 0)
            debugLine("signal index i: ", i, "; add to EPITOT: ", signals[i].energy);
    }
    debugLine("add to EPITOT (escape): ", escapeEnergy);
    return energy + escapeEnergy;
}
}  // namespace

void buildOutputRowFirstHit(const RowSignals& signals, const Hits& hits, const Permutation& order,
                            double escapeEnergy, OutputRowData& row) {
    // The order gives the index of a hit, and that hit the index of its signal.
    const Signal& first = signals[hits.hits[order[0]].signal];
    setNumHits(hits, escapeEnergy, row);
    row.mattype = hits.count > 1 ? 3 : jvdwkzevtid::WKZLayerIsSi(first.layer) ? 1 : 2;

    const double energy = totalEnergy(signals, escapeEnergy);
    // The null flag is handed over along with the value, as this call bypasses the assignment of
    // Nullable that would clear it.
    jvdwkzevtid::convertEPIToPI("WKZ", energy, row.pi.value, row.pi.null);
    debugLine("EPI -> PI  : ", energy, " -> ", row.pi.value);
    row.ene_total = static_cast<float>(energy);
    for (int axis = 0; axis < 3; ++axis)
        row.camera[axis] = static_cast<float>(first.position[axis]);
}

void finishWithoutEvent(Occurrence& occurrence, RecoStatus reason) {
    setRecoStatusBit(occurrence, reason);
    setOutputRowNull(occurrence.output);
    occurrence.complete = true;
}

void finishWithOneHit(Occurrence& occurrence, RecoStatus reason) {
    setRecoStatusBit(occurrence, reason);
    // These hits are local: occurrence.hits keeps what the earlier steps left there.
    const Hits hits = singleHit(occurrence.signals);
    fillSeqInfo(occurrence.signals, hits, singleOrder, false, occurrence.sequence);
    buildOutputRowFirstHit(occurrence.signals, hits, singleOrder, 0, occurrence.output);
    occurrence.complete = true;
}

void finishWithSequence(Occurrence& occurrence, int best, RecoStatus reason) {
    // best is an index into the permutations for this number of hits and into trials alike, so
    // both must be in the same order.
    const Permutation& order = selectPermArray(occurrence.hits.count)[best];
    occurrence.hits.best = best;
    fillSeqInfo(occurrence.signals, occurrence.hits, order, occurrence.escape, occurrence.sequence);
    buildOutputRowFirstHit(occurrence.signals, occurrence.hits, order,
                           occurrence.trials[best].escapeEnergy, occurrence.output);
    setRecoStatusBit(occurrence, reason);
    occurrence.complete = true;
}

}  // namespace wkzevtidlib
