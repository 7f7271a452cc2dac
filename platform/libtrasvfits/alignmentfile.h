/// Alignment files: keywords in the primary header.
///
///     ALIGNM11 to ALIGNM33   the rotation matrix from the satellite to the focal plane, row by row
///     ROLLSIGN, ROLLOFF      as in ALIGN; when absent, -1 and 0
#pragma once

#include "pointing.h"

#pragma GCC visibility push(default)
extern "C" {

/// Null on failure, which is told through the parameter library's error hook. In place of a name,
/// in any letter case, NONE and STANDARD give an alignment without a turn, with roll sign 1 and -1.
ALIGN* readAlign(const char* name);
}
#pragma GCC visibility pop
