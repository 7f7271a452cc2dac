/*
 * Reduces the signals of an occurrence to at most one hit position for a side of a layer.
 * separateSignalsByLayer sorts the signals into Layers, and checkLayerHits then judges each layer
 * and fills the side and layer columns of OccurrenceResult. It also writes positions, energy and
 * validity back into Layers, which the classification and the calibration table are given
 * afterwards, so both calls need the same object, in that order. A layer must have good signals on
 * both sides, then pass the energy cut, then give one position a side; the first stage that fails
 * ends it.
 */
#include "layerhits.h"

#include <cmath>
#include <cstdlib>

#include "libqorlog_1.0/report.h"

using qorlog::debugLine;

namespace jvdevtidlib {

void SideSignals::clear() {
    good.clear();
    nulls = belowThreshold = hitPosition = 0;
}

// valid starts as true and only findHit changes it, after the energy cut. A layer that is empty or
// was turned down earlier therefore still has it true, and readers must look at count() too.
void LayerHits::clear() {
    bottom.clear();
    top.clear();
    valid = true;
    hitEnergy = 0;
}

void separateSignalsByLayer(const jvdwkzevtid::SFFRowData& row,
                            const jvdwkzevtid::remap::DataType& channels,
                            const jvdwkzevtid::badpix::ThresholdTable& thresholds, Layers& layers) {
    // Good signals are appended and the counters incremented, so what the previous occurrence left
    // has to go first.
    for (LayerHits& layer : layers) layer.clear();
    for (long long i = 0; i < row.signalCount(); ++i) {
        const int readout = row.m_readout_id_rmap.values[i];
        const std::optional<double> energy = row.energy(i);
        const auto& channel = channels[readout];
        debugLine("Signal: ", i);
        debugLine("READOUT_ID_RMAP: ", readout);
        debugLine("EPI: ", energy.value_or(NAN));
        debugLine("RAWX,RAWY,LAYER: ", channel.rawx, ", ", channel.rawy, ", ", channel.layer);
        // Must come before layers is indexed with it. Layers 0 to 4 pass.
        if (channel.layer < 0 || channel.layer >= layerCount) continue;

        // A channel belongs to one side, and a positive RAWX marks the bottom. RAWX 5 gives bottom
        // position 5; with RAWX 0 and RAWY 7 the signal goes to the top at position 7.
        const bool isBottom = channel.rawx > 0;
        const int position = isBottom ? channel.rawx : channel.rawy;
        SideSignals& side = isBottom ? layers[channel.layer].bottom : layers[channel.layer].top;
        const double threshold = thresholds[readout];
        debugLine(isBottom ? "Is bottom-side signal" : "Is top-side signal");
        debugLine(isBottom ? "RAWX, EPI, threshold: " : "RAWY, EPI, threshold: ", position, ", ",
                  energy.value_or(NAN), ", ", threshold);
        // Bad signals are counted, not dropped, so that count() tells a layer with only bad
        // signals from an empty one.
        if (!energy) {
            ++side.nulls;
            debugLine("EPI is NULL; set bad status");
        } else if (threshold > *energy) {
            ++side.belowThreshold;
            debugLine("EPI below threshold; set bad status");
        } else {
            // An energy equal to the threshold gets here and is good.
            side.good.push_back({position, *energy});
        }
    }
}

namespace {

/// A layer's place in an occurrence, as debug messages name it.
struct Place {
    long long occurrence;
    int layer;
};

/// Why a side has no good signals.
SideQuality judgeBadSide(const SideSignals& side, const char* name, const Place& place) {
    const auto say = [&](const char* before, const char* after) {
        debugLine("Occurrence ", place.occurrence, ": (layer ", place.layer, ") ", before, name,
                  after);
    };
    // The caller has found good empty, so count() is nulls plus belowThreshold, and each test
    // relies on the ones before it. Two nulls and one signal below threshold give allBad; two
    // nulls alone fall through to allNull.
    if (side.count() == 0) {
        say("no signals on ", " side");
        return emptySide;
    }
    if (side.nulls == 0) {
        say("all ", "-side signals below threshold");
        return allBelowThreshold;
    }
    if (side.belowThreshold != 0) {
        say("all ", "-side signals are NULL or below threshold");
        return allBad;
    }
    say("all ", "-side signals are NULL");
    return allNull;
}

// Adds up charge that was shared between strips. Null signals and those below threshold add
// nothing.
double totalEnergy(const SideSignals& side) {
    double total = 0;
    for (const GoodSignal& signal : side.good) total += signal.energy;
    return total;
}

/// Whether the layer's energies fit each other.
bool passesEnergyCut(const Place& place, const EnergyCuts& cuts, OccurrenceResult& result) {
    using qormission::spline::evaluate;
    // findHit must have stored both sums in result before this.
    const double top = result.epitop[place.layer], bottom = result.epibot[place.layer];
    double lowest = 0, highest = 0;
    if (evaluate(cuts.lower, place.layer, bottom, lowest) != 0 ||
        evaluate(cuts.upper, place.layer, bottom, highest) != 0) {
        debugLine("Occurrence ", place.occurrence, ": bottom-side EPI for layer ", place.layer,
                  " out-of-range of energy cut; rejecting occurrence; bottom-side EPI = ", bottom);
        // Leaves before setEpicut, so EPICUT stays null for this layer and RunCounts counts it as
        // such.
        return false;
    }
    // The limits themselves pass. With a range of 18 to 22, a top-side energy of 17 is belowCut,
    // 23 is aboveCut, and 18 and 22 are cutPassed.
    const EnergyCut cut = lowest > top ? belowCut : top > highest ? aboveCut : cutPassed;
    result.setEpicut(place.layer, cut);
    if (cut != cutPassed)
        debugLine("Occurrence ", place.occurrence, ": top-side EPI ",
                  cut == belowCut ? "lower" : "higher", " than energy cut limit");
    return cut == cutPassed;
}

/// Finds the strip that was hit. A photon leaves its charge in one strip or in two neighbours.
bool locateHit(SideSignals& side, const char* name, const char* axis, const Place& place) {
    const auto reject = [&](const char* reason) {
        debugLine("Occurrence ", place.occurrence, ": Invalid hit - ", name, " side of layer ",
                  place.layer, reason);
        return false;
    };
    if (side.good.size() > 2) return reject(" has more than two signals");
    // front() and back() need at least one good signal, which checkLayer makes sure of. With one
    // signal both are the same.
    const GoodSignal &first = side.good.front(), &last = side.good.back();
    if (side.good.size() == 1) {
        debugLine(axis, " side has valid hit: 1 signal");
        side.hitPosition = first.position;
        return true;
    }
    // Strips 63 and 64 pass. Strips 63 and 65 do not, nor do two signals from the same strip,
    // whose difference is 0.
    if (std::abs(first.position - last.position) != 1)
        return reject(" has two, non-adjacent signals");
    // The stronger signal gives the position: energies 12 on strip 63 and 20 on strip 64 give 64.
    // If they are equal, the first one stays.
    const bool takesLast = last.energy > first.energy;
    debugLine(axis, " side has valid hit: 2 adjacent signals");
    debugLine("Take position from ", takesLast ? "2nd" : "1st", " signal of hit (based on EPI)");
    side.hitPosition = takesLast ? last.position : first.position;
    return true;
}

/// The layer has good signals on both sides.
HitValidity findHit(const Place& place, const EnergyCuts& cuts, LayerHits& hits,
                    OccurrenceResult& result) {
    const int layer = place.layer, top = topSide(layer), bottom = bottomSide(layer);
    // Stored ahead of the cut, which reads them from result, so the table shows the energies of a
    // layer that fails it as well.
    result.epitop[layer] = result.sigepi[top] = totalEnergy(hits.top);
    result.epibot[layer] = result.sigepi[bottom] = totalEnergy(hits.bottom);
    if (!passesEnergyCut(place, cuts, result)) return noValidHit;

    const bool isSilicon = layer != cdteLayer;
    // Both sides measured the same hit, so the energy of one is taken and not their sum.
    hits.hitEnergy = isSilicon ? result.epitop[layer] : result.epibot[layer];
    debugLine(isSilicon ? "Hit EPI from top side (Y)" : "Hit EPI from bottom side (X)");
    debugLine("EPI: ", hits.hitEnergy);

    // Both sides are located before the results are combined. Joining the calls with && would skip
    // the top side after a bad bottom side and leave its SIGPOS at 0.
    const bool bottomIsValid = locateHit(hits.bottom, "bottom", "X", place);
    const bool topIsValid = locateHit(hits.top, "top", "Y", place);
    hits.valid = bottomIsValid && topIsValid;
    result.signal[bottom] = static_cast<int>(hits.bottom.good.size());
    result.signal[top] = static_cast<int>(hits.top.good.size());
    result.sigpos[bottom] = hits.bottom.hitPosition;
    result.sigpos[top] = hits.top.hitPosition;
    debugLine(hits.valid ? "Layer has valid hit" : "Layer has invalid hit");
    return hits.valid ? validHit : noValidHit;
}

HitValidity checkLayer(const Place& place, const EnergyCuts& cuts, LayerHits& hits,
                       OccurrenceResult& result) {
    const int layer = place.layer;
    // Returns before the sides are judged, so emptySide is reported only where the other side has
    // signals.
    if (hits.count() == 0) {
        result.setEpicut(layer, emptyLayer);
        return noSignals;
    }
    // Each side is judged on its own before the return below, so a layer that is bad on both sides
    // reports both reasons.
    if (hits.bottom.good.empty())
        result.goodbad[bottomSide(layer)] = judgeBadSide(hits.bottom, "bottom", place);
    if (hits.top.good.empty())
        result.goodbad[topSide(layer)] = judgeBadSide(hits.top, "top", place);
    if (hits.bottom.good.empty() || hits.top.good.empty()) {
        result.setEpicut(layer, noGoodSide);
        return noValidHit;
    }
    return findHit(place, cuts, hits, result);
}

}  // namespace

// result must be freshly initialized, because a layer that is turned down early leaves its
// remaining columns as they were.
void checkLayerHits(long long occurrence, const EnergyCuts& cuts, Layers& layers,
                    OccurrenceResult& result) {
    debugLine("Check for valid hits in each layer");
    for (int layer = 0; layer < layerCount; ++layer) {
        LayerHits& hits = layers[layer];
        debugLine("Layer: ", layer);
        debugLine("Num signal X: ", hits.bottom.count());
        debugLine("Num signal Y: ", hits.top.count());
        result.validhits[layer] = checkLayer({occurrence, layer}, cuts, hits, result);
    }
}

}  // namespace jvdevtidlib
