#pragma once

#include "pointing.h"
#include "qorfits.h"

namespace trasvfits {

/// The alignment that the current header describes, as alignmentfile.h tells. Throws where it is no
/// rotation.
void readAlignmentKeywords(qorfits::FilePtr file, ALIGN* align);

}  // namespace trasvfits
