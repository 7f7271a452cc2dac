#pragma once

#include "counts.h"
#include "eventrow.h"
#include "keywords.h"
#include "parameters.h"

namespace vendasklib {

/// Whether an event can be processed. If not, the reasons are logged and counted, and the one that
/// matters is flagged.
bool acceptEvent(EventRow& row, const Params& par, Stage start, const Keywords& keywords,
                 Counts& counts);

}  // namespace vendasklib
