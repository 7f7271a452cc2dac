#pragma once

#include "definitionkeywords.h"
#include "teldef.h"

namespace trasvfits {

/// TRTYPE as definitions write it.
const char* stepTypeName(int type);
/// The type of the step from a system to the next.
int readStepType(qorfits::FilePtr file, const TELDEF2& teldef, int system);
/// The step of that type. file must be at its primary HDU, and is so again afterwards. The segments
/// of the lower system are filled in.
void readStep(qorfits::FilePtr file, TELDEF2& teldef, int system);

}  // namespace trasvfits
