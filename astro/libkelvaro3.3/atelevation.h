/// How far a direction is from the Earth as a satellite sees it. The Earth is a sphere here. The
/// conventions of all functions are in kelvaro.h.
///
/// All three vectors share one frame with its origin in the Earth's centre; target is a unit
/// vector, sun may have any length. state tells what hides the target: 0 nothing, 1 the Earth's
/// night side, 2 its day side. Status -1, with state not set, for a sun of length 0 and for a
/// satellite inside the Earth, whose elevation is NaN.
#pragma once

#include "atvector.h"

#pragma GCC visibility push(default)
extern "C" {

/// The target's elevation above the limb, above the sunlit part of the disc and above its dark
/// part; 200 degrees for a part that can't be seen. On the limb the target counts as hidden.
int atEarthElev(const AtVect* satellite, const AtVect* target, const AtVect* sun, int* state,
                double elevation[3]);

/// The elevation above the limb alone, at less cost. On the limb the target counts as visible.
int atEarthOccult(const AtVect* satellite, const AtVect* target, const AtVect* sun, int* state,
                  double* elevation);
}
#pragma GCC visibility pop
