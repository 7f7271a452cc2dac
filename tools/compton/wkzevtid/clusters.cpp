/*
 * Merges neighbouring signals of a layer into one hit. mergeAdjacentSignals sorts the good signals
 * by layer, and mergeLayer takes one linked cluster after another out of them. For each cluster
 * the strongest members are tried as its middle; if the shape fits, the middle receives the total
 * energy and the others point to it through mergedInto. A cluster that is too large or of no known
 * shape completes the occurrence, and the loops stop at that. A single cluster overall ends the
 * occurrence with one hit.
 */
#include "clusters.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "jvdwkzevtid.h"
#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"
#include "qorgen.h"

using qorlog::debugLine;
using qorlog::fail;

namespace wkzevtidlib {
namespace {

using Members = std::vector<int>;  // indices of signals

// Indexed by ClusterShape, so the names must keep the order of that enum.
constexpr const char* shapeNames[] = {"INVALID", "SINGLE", "DOUBLE", "LINE",
                                      "ELBOW",   "TEE",    "CROSS",  "SQUARE"};
// A middle with a neighbour on each of its four sides, the CROSS, is the largest shape known.
constexpr std::size_t largestCluster = 5;

/// Takes a cluster out of the open signals: the first of them and all that are linked to it.
Members takeCluster(const RowSignals& signals, double distance, Members& open) {
    // The open signals must not be empty.
    Members cluster{open.front()};
    open.erase(open.begin());
    // The cluster grows while it is walked through, so links are followed onward: with A next to B
    // and B next to C, C joins although it is too far from A.
    for (std::size_t i = 0; i < cluster.size(); ++i) {
        // Copied rather than referenced, because push_back below may move the vector's storage.
        const int member = cluster[i];
        debugLine("Testing other signals for adjacency to signal ", member, " (", i,
                  " within cluster)");
        debugLine("readout_id_rmap = ", signals[member].readout);
        // The test also moves the signal: what leaves the open ones enters the cluster in the same
        // call, so a signal belongs to one cluster only.
        std::erase_if(open, [&](int candidate) {
            const bool isAdjacent = pixelsAdjacent(signals, member, candidate, distance);
            debugLine("Adjacency test result ", isAdjacent);
            if (isAdjacent) cluster.push_back(candidate);
            return isAdjacent;
        });
    }
    return cluster;
}

/// The shape of a cluster whose middle is that member; INVALID when others aren't all next to it.
ClusterShape shapeAround(const RowSignals& signals, const Members& cluster, int middle) {
    const Signal& centre = signals[middle];
    int sumX = 0, sumY = 0;
    for (const int member : cluster) {
        const Signal& signal = signals[member];
        sumX += signal.rawx;
        sumY += signal.rawy;
        // Steps in x and y are added up, so a diagonal neighbour counts 2 and is refused, as is a
        // signal with the same coordinates as the middle.
        if (member != middle &&
            std::abs(signal.rawx - centre.rawx) + std::abs(signal.rawy - centre.rawy) != 1)
            return INVALID;
    }
    // From here on the others are direct neighbours of the middle, so the size nearly settles the
    // shape. The default stands for five, since mergeCluster refuses more.
    switch (cluster.size()) {
        case 1:
            return SINGLE;
        case 2:
            return DOUBLE;
        case 3:
            // Around a middle at (5,5), the neighbours (4,5) and (6,5) give sums of 15 and 15, a
            // LINE. With (6,5) and (5,6) both sums are 16 instead of 15, an ELBOW.
            return sumX == 3 * centre.rawx || sumY == 3 * centre.rawy ? LINE : ELBOW;
        case 4:
            return TEE;
        default:
            return CROSS;
    }
}

// Four pixels in a block of two by two. shapeAround can't find this shape, as the pixel diagonal
// to the middle makes it return INVALID.
bool isSquare(const RowSignals& signals, const Members& cluster) {
    if (cluster.size() != 4) return false;
    const auto extent = [&](int Signal::* coordinate) {
        // The projection only guides the comparison: low and high are members, not coordinates,
        // and have to be looked up again.
        const auto [low, high] =
            std::ranges::minmax(cluster, {}, [&](int i) { return signals[i].*coordinate; });
        return signals[high].*coordinate - signals[low].*coordinate;
    };
    return extent(&Signal::rawx) <= 1 && extent(&Signal::rawy) <= 1;
}

/// The members with the highest energy; none when all are negative.
Members strongest(const RowSignals& signals, const Members& cluster) {
    // Starting from 0 leaves no candidates when the energies are all negative. classify then
    // returns INVALID, even for a single signal.
    double highest = 0;
    for (const int member : cluster) highest = std::max(highest, signals[member].epi);
    Members result;
    std::ranges::copy_if(cluster, std::back_inserter(result),
                         [&](int member) { return signals[member].epi == highest; });
    return result;
}

// The middle stays -1 when the shape is INVALID and must not be used as an index then.
struct Classified {
    ClusterShape shape = INVALID;
    int middle = -1;
};

// With equal energies the first candidate that fits wins. In a line with 20, 20 and 5, the end
// with 20 fails because the other end is two pixels away; the middle with 20 then gives LINE.
Classified classify(const RowSignals& signals, const Members& cluster, const Members& candidates) {
    for (const int candidate : candidates) {
        const ClusterShape shape = shapeAround(signals, cluster, candidate);
        if (shape != INVALID) return {shape, candidate};
        if (isSquare(signals, cluster)) return {SQUARE, candidate};
    }
    return {};
}

/// These shapes have no middle: any of the strongest members may stand for them.
int drawMiddle(const RowSignals& signals, const Members& candidates, ClusterShape shape,
               char& isRandom) {
    const int last = static_cast<int>(candidates.size()) - 1;
    // Drawn for a lone candidate as well. Moving the call behind the return could change the later
    // draws of a run with the same seed.
    const int chosen = candidates[qorgen::getRandomInt(0, last)];
    if (last == 0) return chosen;
    isRandom = 1;
    debugLine("Randomly choosing central signal of ", shapeNames[shape], " signal");
    for (const int candidate : candidates)
        debugLine("Possible central signal: readout_id_rmap = ", signals[candidate].readout);
    debugLine("Selected signal: readout_id_rmap = ", signals[chosen].readout);
    return chosen;
}

void mergeInto(int middle, const Members& cluster, const Camera& camera, RowSignals& signals) {
    double energy = 0;
    for (const int member : cluster) energy += signals[member].epi;
    debugLine("Cluster has total EPI of ", energy);
    // The middle is cleared like the others and gets its values after the loop, so the sum has to
    // be complete before.
    for (const int member : cluster) {
        Signal& signal = signals[member];
        signal.mergedInto = middle;
        signal.hit = member == middle;
        signal.energy = signal.variance = 0;
        debugLine("Merging signal number ", member, " of row...");
        debugLine("... ", member, signal.hit ? " is" : " is not", " the max element");
    }
    constexpr const char* materials[] = {"Si", "CdTe bottom", "CdTe side"};
    Signal& centre = signals[middle];
    centre.energy = energy;
    // The variance is looked up for the total energy in the middle's layer type, not added up from
    // the members.
    centre.variance = camera.lines.variances.at(centre.layerType).at(energy);
    debugLine("", materials[centre.layerType], " variance (res^2) = ", centre.variance);
    debugLine("Done merging cluster; final EPI = ", centre.energy);
}

void mergeCluster(const Members& cluster, const Camera& camera, Occurrence& occurrence) {
    // Has to come before the classification, where shapeAround takes five members for granted.
    if (cluster.size() > largestCluster) {
        debugLine("Finished: cluster with more than 5 signals (RECO_CLUSTER_TOO_MANY_SIGNALS)");
        finishWithoutEvent(occurrence, RECO_CLUSTER_TOO_MANY_SIGNALS);
        return;
    }
    const Members candidates = strongest(occurrence.signals, cluster);
    auto [shape, middle] = classify(occurrence.signals, cluster, candidates);
    // A later cluster of the occurrence overwrites the shape, whereas merge1_0 stays set once a
    // cluster was no SINGLE, even if its shape was INVALID.
    occurrence.trace.clstrshape = shape;
    if (shape != SINGLE) occurrence.trace.merge1_0 = 1;
    if (shape == INVALID) {
        debugLine("Finished: Cluster shape is bad (RECO_CLUSTER_WRONG_SHAPE)");
        finishWithoutEvent(occurrence, RECO_CLUSTER_WRONG_SHAPE);
        return;
    }
    // The other shapes have one possible middle, which classify has found.
    if (shape == DOUBLE || shape == SQUARE)
        middle = drawMiddle(occurrence.signals, candidates, shape, occurrence.trace.rand1_0);
    debugLine("Cluster has valid shape: shape = ", shapeNames[shape]);
    debugLine("Cluster central signal has readout_id_rmap = ", occurrence.signals[middle].readout);
    mergeInto(middle, cluster, camera, occurrence.signals);
}

/// Merges the clusters of a layer, whose good signals are given. Returns how many there were.
int mergeLayer(const Par& par, const Camera& camera, Members open, Occurrence& occurrence) {
    int count = 0;
    while (!open.empty() && !occurrence.complete) {
        const Members cluster = takeCluster(occurrence.signals, par.d10, open);
        // The count goes up inside the log call. Removing that line would also change the result,
        // by which the caller recognizes a lone cluster.
        debugLine("Processing cluster ", count++, " with ", cluster.size(), " elements");
        mergeCluster(cluster, camera, occurrence);
    }
    return count;
}

/// The good signals of each layer that has some.
std::map<int, Members> goodSignals(const RowSignals& signals) {
    // The map yields the layers in ascending order, which fixes the order of random draws and
    // which bad cluster is met first.
    std::map<int, Members> layers;
    for (int i = 0; i < signals.size(); ++i)
        if (signals[i].good) layers[signals[i].layer].push_back(i);
    return layers;
}

}  // namespace

bool pixelsAdjacent(const RowSignals& signals, int j, int k, double distance) {
    // Squares are compared, so no root is needed, and the margin below applies to square
    // millimetres.
    const Vector way = signals[k].position - signals[j].position;
    const double squared = dot(way, way);
    debugLine("j = ", j, "; k = ", k, "; dsq = ", squared, "; d1sq = ", distance * distance);
    constexpr double rounding = 1e-12;  // neighbours may lie at just this distance
    return distance * distance + rounding >= squared;
}

void mergeAdjacentSignals(const Par& par, const Camera& camera, Occurrence& occurrence) {
    // Earlier steps may have decided the occurrence; calling this afterwards is an error of the
    // program, not of the data.
    if (occurrence.complete)
        fail<std::logic_error>("reco_complete is true at start of mergeAdjacentSignals");
    int clusters = 0;
    for (const auto& [layer, members] : goodSignals(occurrence.signals)) {
        debugLine("Processing layer ", layer, " with ", members.size(), " good signals");
        clusters += mergeLayer(par, camera, members, occurrence);
        if (occurrence.complete) break;
    }
    // Recorded before the return, so the trace also shows how far the merging got in an occurrence
    // that was refused.
    if (par.writetrace)
        occurrence.trace.sigarray1_0.record(occurrence.signals.all(), &Signal::mergedInto);
    // Each merged cluster leaves one hit, so the number of clusters is the number of hits. With no
    // good signals it is 0 and nothing is decided here.
    if (occurrence.complete || clusters != 1) return;
    debugLine("Finished: one hit remaining after step 1_0 (RECO_ONE_HIT_REMAINING_1_0)");
    finishWithOneHit(occurrence, RECO_ONE_HIT_REMAINING_1_0);
}

}  // namespace wkzevtidlib
