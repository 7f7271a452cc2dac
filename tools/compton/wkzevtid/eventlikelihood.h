#pragma once

#include "reconstruction.h"
#include "wkzprobfov.h"

namespace wkzevtidlib {

/// Gives an event of several hits, whose order is chosen, the direction and distance from the first
/// to the second one and the likelihood of coming from the field of view.
void getProbFOV(wkzprobfov::DataType& table, Occurrence& occurrence);

}  // namespace wkzevtidlib
