#pragma once

#include "telescope.h"

/// Finds out how the objects are arranged: the grid of sectors and shells, the z levels, the
/// obstructions' intervals. Throws unless shells count from the inside
/// and sectors by rising azimuth.
void arrange(bool hasPrecollimator, int numSegments, Telescope& telescope);
