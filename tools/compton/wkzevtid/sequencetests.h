/// Which orders of the hits agree with the laws of Compton scattering and are likely.
#pragma once

#include <functional>

#include "reconstruction.h"

namespace wkzevtidlib {

/// Estimates for each order of m hits, 3 or 4, the energy that left the camera after the last one,
/// and adds it to the order's energies. Returns false at the first order whose photon goes straight
/// on where it scattered last, which tells nothing of its energy; the orders from there on stay as
/// they are.
bool computeEscapeEnergy(std::span<Trial> trials, int m, const jvdwkzevtid::fluor::DataType& lines);

/// Tests all orders of the 2 to 4 hits; where they all fail, once more with an escape energy.
/// Decides the occurrence when one order remains or none. Otherwise trials holds what
/// performTieBreaking needs. writeTraceRow is called where the second try begins.
void performFGProbTests(const Par& par, const Camera& camera, Occurrence& occurrence,
                        const std::function<void()>& writeTraceRow);

}  // namespace wkzevtidlib
