/// The choice between orders of the hits that all pass the tests.
#pragma once

#include "reconstruction.h"

namespace wkzevtidlib {

/// Chooses the order with the best figure of merit, at random among equals, unless the tests have
/// left only one; gives the event its scattering angle and how far that misses the source.
void performTieBreaking(const Par& par, const Camera& camera, Occurrence& occurrence);

}  // namespace wkzevtidlib
