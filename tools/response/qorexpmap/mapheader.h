/// The instrument map: the image INSTMAP, the first extension of its file, says which pixels are
/// part of the detector; its keywords tell how the detector's coordinates lie in each other.
#pragma once

#include <string>

#include "instruments.h"
#include "keywordvalues.h"

namespace qorexpmap {

/// Reads the keywords and derives the geometry from them.
void readInstrumentMap(const std::string& file, const Instrument& instrument,
                       KeywordValues& values);

}  // namespace qorexpmap
