#pragma once

#include "badpixels.h"

namespace vmqbpfunc {

/// The pixel of a map is good again.
void remove(BadPixel*& pixel);

[[noreturn]] void refuseAmplifier(const char* routine, int amplifier);

}  // namespace vmqbpfunc
