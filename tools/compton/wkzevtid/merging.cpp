/*
 * Merges hits that stem from one interaction: first fluorescence within a CdTe layer, between CdTe
 * layers and between CdTe and silicon, then scattering between silicon layers. The three
 * fluorescence steps share one list of pairs; each marks its candidates anew, drops the
 * conflicting ones and merges the rest. The silicon step works with linked groups instead. Hits
 * merged by one step are gone for the next, so the order of the steps affects the result. An
 * occurrence is finished once a step leaves one hit, or when a silicon group or the number of
 * remaining hits is too large.
 */
#include "merging.h"

#include <algorithm>

#include "jvdwkzevtid.h"
#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"

using qorlog::debugLine;

namespace wkzevtidlib {
namespace {

using jvdwkzevtid::WKZLayerIsCdTe, jvdwkzevtid::WKZLayerIsSi;

/// Two hits, and how they are to be merged.
struct Pair {
    int number;  // for the log
    // Indices of signals, the first below the second.
    int first, second;
    // Computed once for the three steps; merge changes energies but moves no signal.
    double distance;
    int source = -1, destination = -1;  ///< -1 unless the pair is a candidate

    // Source and destination are set and cleared together, so testing one is enough.
    bool isCandidate() const { return source >= 0; }
    bool isCandidateWith(int signal) const { return source == signal || destination == signal; }
    void mergeFirst(bool isFirst) {
        source = isFirst ? first : second;
        destination = isFirst ? second : first;
    }
    /// Because of a conflict of that signal.
    void drop(int signal) {
        // The log names the partner of the conflicting signal, so it has to be written before both
        // are cleared.
        if (source == signal)
            debugLine("  ... remove merging with destination signal ", destination);
        else
            debugLine("  ... remove merging source signal ", source);
        source = destination = -1;
    }
};
using Pairs = std::vector<Pair>;

Pairs pairsOfHits(const RowSignals& signals) {
    Pairs pairs;
    // Counts the pairs of signals that are no hits too. With three signals, the pair 1 and 2 has
    // the number 2 even if signal 0 is no hit and its pairs are missing.
    int number = 0;
    for (int i = 0; i < signals.size(); ++i)
        for (int j = i + 1; j < signals.size(); ++j, ++number)
            if (signals[i].hit && signals[j].hit)
                pairs.push_back({number, i, j, signalDistance(signals[i], signals[j])});
    return pairs;
}

// The variances add up like the energies, and the position of the destination stays. Signals
// merged into the source earlier still name the source in mergedInto.
void merge(RowSignals& signals, int source, int destination) {
    Signal &from = signals[source], &to = signals[destination];
    to.energy += from.energy;
    to.variance += from.variance;
    from.energy = from.variance = 0;
    from.hit = false;
    from.mergedInto = to.mergedInto;
}

bool isFluorescence(const Camera& camera, std::initializer_list<const char*> materials,
                    double energy) {
    // Required by hasMatch; only its yes or no is used here.
    std::string line;
    return std::ranges::any_of(materials, [&](const char* material) {
        return jvdwkzevtid::fluor::hasMatch(material, energy, camera.lines, line);
    });
}

/// A pair of which one signal may be fluorescence of CdTe becomes a candidate; if both may be, the
/// weaker one is the source.
void chooseCdTeSource(const Camera& camera, const RowSignals& signals, Pair& pair) {
    // If both match with energies of 23 and 27, the 23 is merged into the 27. If only the 27
    // matches, it is the source although it is stronger.
    const double first = signals[pair.first].energy, second = signals[pair.second].energy;
    const bool firstMatches = isFluorescence(camera, {"CdTe btm", "CdTe side"}, first);
    const bool secondMatches = isFluorescence(camera, {"CdTe btm", "CdTe side"}, second);
    debugLine("fluorj = ", firstMatches, "; energy = ", first);
    debugLine("fluork = ", secondMatches, "; energy = ", second);
    if (!firstMatches && !secondMatches) {
        debugLine("Neither signal is fluorescent");
    } else if (firstMatches != secondMatches) {
        pair.mergeFirst(firstMatches);
        debugLine("Only signal ", pair.source, " is fluorescent; merge into signal ",
                  pair.destination);
    } else if (first != second) {
        pair.mergeFirst(first < second);
        debugLine("Both signals could be fluorescence; merge into higher energy signal: ",
                  pair.destination);
    } else {
        // A random number is drawn in this case alone, so the choice between equals doesn't favour
        // the lower index.
        pair.mergeFirst(qorgen::getRandomInt(0, 1) == 1);
        debugLine("Both signals could be fluorescence and have same energy");
        debugLine("  randomly choose to merge into signal ", pair.destination);
    }
}

/// A pair of silicon and a CdTe layer next to it becomes a candidate when the silicon signal may be
/// fluorescence.
void chooseSiliconSource(const Camera& camera, const RowSignals& signals, Pair& pair) {
    // Relies on mayMerge having let through only pairs with a silicon signal: if the first isn't
    // silicon, the second is taken for it. The CdTe signal's energy plays no part.
    const bool isFirst = WKZLayerIsSi(signals[pair.first].layer);
    if (!isFluorescence(camera, {"Si"}, signals[isFirst ? pair.first : pair.second].energy)) return;
    pair.mergeFirst(isFirst);
    debugLine("Signal ", pair.source, " is fluorescent; merge into signal ", pair.destination);
}

/// Within a layer, a signal that could merge in several ways doesn't merge at all.
void dropAmbiguous(int signalCount, Pairs& pairs) {
    // Drops made for one signal count for the next. With the candidates 0-1, 1-2 and 2-3, signal 1
    // removes the first two; signal 2 then has only 2-3 left, which stays.
    for (int signal = 0; signal < signalCount; ++signal) {
        const auto isIts = [signal](const Pair& pair) { return pair.isCandidateWith(signal); };
        if (std::ranges::count_if(pairs, isIts) < 2) continue;
        debugLine("Signal ", signal, " could merge with multiple signals:");
        for (Pair& pair : pairs)
            if (isIts(pair)) pair.drop(signal);
    }
}

/// Between layers the nearest partner counts. A signal that has several at one distance merges with
/// none of them. Leaves the pairs sorted by distance.
void dropEquallyNear(int signalCount, Pairs& pairs) {
    // Brings the nearest pair to the front for find_if below and for mergeCandidates. Pairs at
    // equal distance keep their order, so the result is reproducible.
    std::ranges::stable_sort(pairs, {}, &Pair::distance);
    for (int signal = 0; signal < signalCount; ++signal) {
        const auto isIts = [signal](const Pair& pair) { return pair.isCandidateWith(signal); };
        const auto nearest = std::ranges::find_if(pairs, isIts);
        if (nearest == pairs.end()) continue;
        // Only exactly equal distances are a conflict. With partners at 1.0, 1.0 and 1.5, the
        // first two are dropped and the one at 1.5 remains a candidate.
        const auto isAsNear = [isIts, distance = nearest->distance](const Pair& pair) {
            return isIts(pair) && pair.distance == distance;
        };
        if (std::ranges::count_if(pairs, isAsNear) < 2) continue;
        debugLine("Signal ", signal, " can merge with multiple signals: ");
        for (Pair& pair : pairs)
            if (isAsNear(pair)) pair.drop(signal);
    }
}

/// Merges the candidates in their order, no signal more than once. Returns whether there were any.
bool mergeCandidates(const Pairs& pairs, RowSignals& signals) {
    // Indexed by signal, so there may be no more than maxSignals of them.
    std::array<bool, maxSignals> merged{};
    bool any = false;
    for (const Pair& pair : pairs) {
        // Destinations are barred as well as sources, which prevents chains: after 0 has gone into
        // 1, the pair 1-2 is skipped. Among sorted pairs the nearer one therefore wins.
        if (!pair.isCandidate() || merged[pair.source] || merged[pair.destination]) continue;
        merge(signals, pair.source, pair.destination);
        any = merged[pair.source] = merged[pair.destination] = true;
    }
    return any;
}

void endStep(const Par& par, const char* name, RecoStatus oneHit,
             SignalList ExtraOutputRowData::* list, Occurrence& occurrence) {
    // Recorded before the hits are counted, so the trace has this step even if it is the last.
    if (par.writetrace)
        (occurrence.trace.*list).record(occurrence.signals.all(), &Signal::mergedInto);
    if (countHits(occurrence.signals) != 1) return;
    debugLine("Finished: one hit remaining after ", name, " (", recoStatusName(oneHit), ")");
    finishWithOneHit(occurrence, oneHit);
}

/// One of the steps that merge fluorescence.
struct FluorescenceStep {
    // What differs between the steps; mergeFluorescence holds what they have in common. The
    // functions are called in the order mayMerge, chooseSource, dropConflicts.
    const char *name, *title;
    double distance;  ///< of pairs that may be merged, mm
    bool (*mayMerge)(const Camera& camera, int firstLayer, int secondLayer);
    void (*chooseSource)(const Camera& camera, const RowSignals& signals, Pair& pair);
    void (*dropConflicts)(int signalCount, Pairs& pairs);
    RecoStatus oneHit;
    SignalList ExtraOutputRowData::* list;
    // Points to the trace flag that tells whether the step merged anything.
    char ExtraOutputRowData::* merged;
};

void findCandidates(const FluorescenceStep& step, const Camera& camera, const RowSignals& signals,
                    Pairs& pairs) {
    for (Pair& pair : pairs) {
        // The list still carries the candidates of the step before; without the reset they would
        // be merged again.
        pair.source = pair.destination = -1;
        const Signal &first = signals[pair.first], &second = signals[pair.second];
        // The pairs were formed from the hits before the first step, and some of these may have
        // been merged since.
        if (!first.hit || !second.hit || !step.mayMerge(camera, first.layer, second.layer))
            continue;
        debugLine("", step.name, ":  pair loop, i = ", pair.number, "  signals ", pair.first, " & ",
                  pair.second);
        debugLine("layer[", pair.first, "] = ", first.layer);
        debugLine("layer[", pair.second, "] = ", second.layer);
        debugLine("distance = ", pair.distance);
        debugLine("distance check = ", step.distance);
        if (pair.distance <= step.distance) step.chooseSource(camera, signals, pair);
    }
}

void mergeFluorescence(const FluorescenceStep& step, const Par& par, const Camera& camera,
                       Pairs& pairs, Occurrence& occurrence) {
    debugLine("Starting substep ", step.name, " - Fluorescence ", step.title);
    findCandidates(step, camera, occurrence.signals, pairs);
    // Conflicts can be judged only when the candidates are complete, and must be gone before
    // merging begins.
    step.dropConflicts(occurrence.signals.size(), pairs);
    occurrence.trace.*step.merged = mergeCandidates(pairs, occurrence.signals);
    endStep(par, step.name, step.oneHit, step.list, occurrence);
}

// The camera isn't needed here, but the signature has to fit FluorescenceStep::mayMerge.
bool isWithinCdTeLayer(const Camera&, int first, int second) {
    return first == second && WKZLayerIsCdTe(first);
}

bool isBetweenCdTeLayers(const Camera&, int first, int second) {
    return first != second && WKZLayerIsCdTe(first) && WKZLayerIsCdTe(second);
}

// Which layers adjoin the silicon is read from the geometry of the remapping file. Either signal
// of the pair may be the silicon one.
bool isSiliconNextToCdTe(const Camera& camera, int first, int second) {
    const auto isNextToSilicon = [&camera](int layer) {
        return std::ranges::count(camera.geometry.layers, layer) > 0;
    };
    return (WKZLayerIsSi(first) && isNextToSilicon(second)) ||
           (WKZLayerIsSi(second) && isNextToSilicon(first));
}

/// Takes a group out of the open signals: the first of them and all that are linked to it by short
/// ways between different layers.
std::vector<int> takeGroup(const RowSignals& signals, double distance, std::vector<int>& open) {
    debugLine("Form group starting with signal ", open.front());
    std::vector<int> group{open.front()};
    open.erase(open.begin());
    // The group grows during the loop, so its new members are searched for partners too.
    for (std::size_t i = 0; i < group.size(); ++i) {
        // Refers to the signals, not to the group, so it stays valid when push_back enlarges the
        // group.
        const Signal& member = signals[group[i]];
        std::erase_if(open, [&](int candidate) {
            const Signal& other = signals[candidate];
            // Two signals of one layer aren't linked directly but can still share a group through
            // a third one in another layer.
            if (other.layer == member.layer || signalDistance(member, other) > distance)
                return false;
            debugLine("Adding signal to group: ", candidate);
            group.push_back(candidate);
            return true;
        });
    }
    return group;
}

/// Merges a group into its strongest signal, or one of them.
void mergeGroup(const std::vector<int>& group, RowSignals& signals, char& isRandom) {
    const auto energy = [&signals](int signal) { return signals[signal].energy; };
    // max returns the signal, not its energy, so the energy is looked up once more. The group must
    // not be empty.
    const double highest = energy(std::ranges::max(group, {}, energy));
    debugLine("Max EPI in group: ", highest);
    std::vector<int> candidates;
    std::ranges::copy_if(group, std::back_inserter(candidates),
                         [&](int signal) { return energy(signal) == highest; });
    const int last = static_cast<int>(candidates.size()) - 1;
    if (last > 0) {
        isRandom = 1;
        debugLine("More than one signal with max(EPI); selecting random destination");
    }
    // Chosen before merging starts, because merge changes the energies that the choice is based
    // on.
    const int destination = candidates[qorgen::getRandomInt(0, last)];
    debugLine("Merge group into signal: ", destination);
    for (const int signal : group)
        if (signal != destination) merge(signals, signal, destination);
}

void mergeSiliconGroups(const Par& par, Occurrence& occurrence) {
    debugLine("Starting substep 1a-3 - electron scattering Si-Si");
    constexpr std::size_t largestGroup = 3;
    RowSignals& signals = occurrence.signals;
    std::vector<int> open;
    // Only what is still a hit after the fluorescence steps takes part.
    for (int i = 0; i < signals.size(); ++i)
        if (signals[i].hit && WKZLayerIsSi(signals[i].layer)) open.push_back(i);
    debugLine("Number of Si-layer signals to check: ", open.size());
    while (!open.empty()) {
        const std::vector<int> group = takeGroup(signals, par.d1a3, open);
        debugLine("Group has nsignal = ", group.size());
        // A lone signal stays a hit as it is and doesn't set merge1a_3.
        if (group.size() == 1) continue;
        if (group.size() > largestGroup) {
            debugLine("Si-Si group has more than 3 signals; nsignals: ", group.size());
            finishWithoutEvent(occurrence, RECO_SI_SI_GROUP_TOO_LARGE);
            // Groups handled before this one stay merged, but the number of hits and the trace of
            // this step aren't recorded.
            return;
        }
        mergeGroup(group, signals, occurrence.trace.rand1a_3);
        occurrence.trace.merge1a_3 = 1;
    }
    occurrence.trace.m = countHits(signals);
    endStep(par, "1a-3", RECO_ONE_HIT_REMAINING_1A_3, &ExtraOutputRowData::sigarray1a_3,
            occurrence);
    // After endStep has finished an occurrence with one hit, this returns, so that outcome isn't
    // replaced.
    if (countHits(signals) <= maxHits) return;
    debugLine("Finished: more than 4 hits after merging (RECO_TOO_MANY_HITS)");
    finishWithoutEvent(occurrence, RECO_TOO_MANY_HITS);
}

}  // namespace

void mergeFluorAndScatter(const Par& par, const Camera& camera, Occurrence& occurrence) {
    using Row = ExtraOutputRowData;
    // The steps run in the order of this table. The first drops conflicting pairs whatever their
    // distance; the other two let the nearest partner decide.
    const FluorescenceStep steps[] = {
        {"1a-1a", "CdTe-CdTe (same layer)", par.d1a1a, isWithinCdTeLayer, chooseCdTeSource,
         dropAmbiguous, RECO_ONE_HIT_REMAINING_1A_1A, &Row::sigarray1a_1a, &Row::merge1a_1a},
        {"1a-1b", "CdTe-CdTe (different layers)", par.d1a1b, isBetweenCdTeLayers, chooseCdTeSource,
         dropEquallyNear, RECO_ONE_HIT_REMAINING_1A_1B, &Row::sigarray1a_1b, &Row::merge1a_1b},
        {"1a-2", "CdTe-Si", par.d1a2, isSiliconNextToCdTe, chooseSiliconSource, dropEquallyNear,
         RECO_ONE_HIT_REMAINING_1A_2, &Row::sigarray1a_2, &Row::merge1a_2},
    };
    // Formed once; the later steps reuse the list in the order the earlier ones left it.
    Pairs pairs = pairsOfHits(occurrence.signals);
    for (const FluorescenceStep& step : steps) {
        mergeFluorescence(step, par, camera, pairs, occurrence);
        if (occurrence.complete) return;
    }
    mergeSiliconGroups(par, occurrence);
}

}  // namespace wkzevtidlib
