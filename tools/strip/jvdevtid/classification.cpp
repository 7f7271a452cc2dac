/*
 * Decides whether the hits of an occurrence make an event, and gives the event its place, energy
 * and category. classifyEvent gathers the layers whose validhits entry, set beforehand in the
 * result, marks a valid hit. One hit is taken as it stands, while a pair goes on to
 * classifyTwoHits for further tests. Each path ends in either setEvent or failReconstruction,
 * which fill in the result.
 */
#include "classification.h"

#include <algorithm>
#include <string>

#include "libqorlog_1.0/report.h"
#include "occurrencefiles/recoflags.h"

using qorlog::debugLine;

namespace jvdevtidlib {
namespace {

void failReconstruction(EventCategory category, long long occurrence, const char* reason,
                        OccurrenceResult& result) {
    debugLine("Occurrence ", occurrence, ": reconstruction failed - ", reason);
    result.evtcat = category;
    setResultNull(result);
    occurrencefiles::setRecoFailed(result.recoStatus.data());
}

// The place comes from hits alone, X from its bottom side and Y from its top side. The energy is
// passed separately because an event of two hits has more than this layer received.
void setEvent(int category, int layer, const LayerHits& hits, double energy,
              OccurrenceResult& result) {
    result.evtcat = category;
    result.layer = layer;
    result.rawx = hits.bottom.hitPosition;
    result.rawy = hits.top.hitPosition;
    result.eneTotal = energy;
    jvdwkzevtid::convertEPIToPI("JVD", energy, result.pi, result.piNull);
    debugLine("RAWX, RAWY, LAYER: ", result.rawx, ", ", result.rawy, ", ", layer);
    debugLine("Event category: ", category);
}

void classifyTwoHits(long long occurrence, const Layers& layers, int first, int second,
                     const jvdwkzevtid::fluor::DataType& lines, OccurrenceResult& result) {
    debugLine("Valid event with 2 hits");
    debugLine("Hits in layers ", first, " and ", second);
    // The caller gives the layers in ascending order, so testing the second is enough as long as
    // cdteLayer is the highest index.
    if (second != cdteLayer)
        return failReconstruction(bothInSilicon, occurrence, "2 hits, both in a Si layer", result);
    debugLine("One hit in CdTe layer");
    const double energy1 = layers[first].hitEnergy, energy2 = layers[second].hitEnergy;
    std::string line;
    // Only the energy left in silicon is compared with the lines; the CdTe energy has no part in
    // this test.
    if (!jvdwkzevtid::fluor::hasMatch("Si", energy1, lines, line))
        return failReconstruction(energyTestFailed, occurrence,
                                  "2 hits (1 Si, 1 CdTe), but energy test fails", result);
    debugLine("Occurrence ", occurrence, ": reconstruction successful - 2-hit event");
    debugLine("Energy test passes => valid event");
    // The event is placed at the CdTe hit but has the energy of both. Its category tells the
    // silicon layer: a first of 2 gives firstTwoHits + 2.
    setEvent(firstTwoHits + first, second, layers[second], energy1 + energy2, result);
    debugLine("EPI1, EPI2, EPI(total), PI: ", energy1, ", ", energy2, ", ", result.eneTotal, ", ",
              result.pi);
}

}  // namespace

void classifyEvent(long long occurrence, const Layers& layers,
                   const jvdwkzevtid::fluor::DataType& lines, OccurrenceResult& result) {
    // The array has room for a hit in every layer, because the limit of two is tested only after
    // it is filled.
    int hits = 0, hitLayers[layerCount];
    for (int layer = 0; layer < layerCount; ++layer)
        if (result.validhits[layer] == validHit) hitLayers[hits++] = layer;
    const auto isInvalid = [](const LayerHits& layer) { return !layer.valid; };

    // The number of hits is judged before the layers, so an occurrence with three hits is reported
    // as such even if a layer is invalid too.
    if (hits == 0) return failReconstruction(noHits, occurrence, "no valid hits", result);
    if (hits > 2) return failReconstruction(tooManyHits, occurrence, "more than 2 hits", result);
    // An invalid layer spoils the occurrence even when it isn't one of those that were hit.
    if (std::ranges::any_of(layers, isInvalid))
        return failReconstruction(invalidHit, occurrence, "1 or 2 hits, but invalid layer", result);
    if (hits == 2)
        return classifyTwoHits(occurrence, layers, hitLayers[0], hitLayers[1], lines, result);

    const int layer = hitLayers[0];
    debugLine("Occurrence ", occurrence, ": reconstruction successful - single valid hit");
    debugLine("Hit in layer ", layer);
    setEvent(oneHit, layer, layers[layer], layers[layer].hitEnergy, result);
    debugLine("EPI, PI: ", result.eneTotal, ", ", result.pi);
}

}  // namespace jvdevtidlib
