#pragma once

#include <vector>

#include "badpixels.h"

namespace vmqbpfunc {

/// A row of a BADPIX extension.
struct Row {
    int rawx, rawy, amplifier, type, extent, flags;
};

/// A map's pixels, where neighbours along RAWY with the same flags share a row.
std::vector<Row> rowsOf(const BadPixelMap map, int amplifier);

}  // namespace vmqbpfunc
