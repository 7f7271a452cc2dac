#pragma once

#include "libtrasvfits/teldef.h"

namespace venquor {

/// The numbers of the lowest system's segments. Those of a MULTISEG step are its table's rows.
struct Segments {
    int first, count;
};
Segments findSegments(const TELDEF& teldef);

/// Appends the steps from system low up to system high, which is below SKY. segment is that of the
/// lowest system. MULTISEG steps take the properties that it has, and their default ones for
/// others. Throws for a step without such a transform.
void appendSteps(COMBOXFORM& combo, const TELDEF& teldef, int low, int high, int segment);

/// How a position that counts a system's image pixels from 1 becomes one in its coordinates.
XFORM2D fromImage(const COORDDEF& system);
XFORM2D toImage(const COORDDEF& system);

}  // namespace venquor
