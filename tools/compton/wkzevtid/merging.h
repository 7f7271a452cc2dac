/// The second merging step: fluorescence that another layer or pixel absorbed, and electrons that
/// scattered from one silicon layer into the next, belong to the hit that they come from.
#pragma once

#include "reconstruction.h"

namespace wkzevtidlib {

/// Merges fluorescence within a CdTe layer, between CdTe layers and between CdTe and silicon, then
/// groups of silicon signals. Decides the occurrence when one hit remains, when a group is too
/// large or when more than 4 hits are left; otherwise these are 2 to 4.
void mergeFluorAndScatter(const Par& par, const Camera& camera, Occurrence& occurrence);

}  // namespace wkzevtidlib
