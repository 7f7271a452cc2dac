#pragma once

#include "teldef.h"

namespace venquor {

/// Appends the steps from system low up to system high, which is below SKY. segment is that of the
/// lowest system. Throws for a step that has different transforms for different events.
void appendSteps(COMBOXFORM& combo, const TELDEF& teldef, int low, int high, int segment);

/// How a position that counts a system's image pixels from 1 becomes one in its coordinates.
XFORM2D fromImage(const COORDDEF& system);
XFORM2D toImage(const COORDDEF& system);

}  // namespace venquor
