#pragma once

#include "spectrum.h"
#include "tablefile.h"

namespace zirvo {

/// As a file that readSpectrum reads.
Table spectrumTable(const RawSpectrum& spectrum);

}  // namespace zirvo
