/// The orders in which a photon may have met its hits.
#pragma once

#include <array>
#include <span>
#include <string>

#include "signals.h"

namespace wkzevtidlib {

/// The hits by the order in which the photon met them. Only as many count as there are hits.
using Permutation = std::array<int, maxHits>;
constexpr int maxPermutations = 24;

/// All orders of m hits, 2 to 4, in lexicographic order. Results refer to them by their index.
std::span<const Permutation> selectPermArray(int m);

/// The chosen order, as the sequence-probability table has it.
struct SeqInfo {
    std::array<int, maxHits> layerClass = {-1, -1, -1, -1};  ///< hundreds of the layer numbers
    std::string sequence;  ///< "C" a scattering, "P" the absorption at the end, "E" an escape
};
void fillSeqInfo(const RowSignals& signals, const Hits& hits, const Permutation& order, bool escape,
                 SeqInfo& sequence);

/// The hits and the order of an occurrence with one hit. Throws when more signals are hits.
Hits singleHit(const RowSignals& signals);
inline constexpr Permutation singleOrder = {};

/// Logs the hits in their chosen order, with the way from each to the next.
void prSeq(const RowSignals& signals, const Hits& hits);

}  // namespace wkzevtidlib
