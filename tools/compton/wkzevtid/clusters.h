/// The first merging step: signals next to each other in a layer come from one hit.
#pragma once

#include "reconstruction.h"

namespace wkzevtidlib {

/// The codes of CLSTRSHAPE.
enum ClusterShape { INVALID, SINGLE, DOUBLE, LINE, ELBOW, TEE, CROSS, SQUARE };

/// Whether the signals j and k lie within a distance, mm.
bool pixelsAdjacent(const RowSignals& signals, int j, int k, double distance);

/// Merges each cluster of signals into its strongest one. Decides the occurrence when a cluster is
/// too large, when it has no known shape with the strongest signal in its middle, or when one hit
/// remains.
void mergeAdjacentSignals(const Par& par, const Camera& camera, Occurrence& occurrence);

}  // namespace wkzevtidlib
