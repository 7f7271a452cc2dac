#pragma once

#include "attitudechoice.h"
#include "parameters.h"
#include "qorfits.h"
#include "route.h"

namespace tavrend {

/// Describes the converted coordinates in the event table's header: the nominal pointing and the
/// aberration, the columns, and in the history what they were made from. usesOrbit says whether the
/// orbit file was.
void writeResultKeywords(qorfits::FilePtr events, const Params& par, const TELDEF2& teldef,
                         const Route& route, const AttitudeChoice& attitudes, bool usesOrbit);

}  // namespace tavrend
