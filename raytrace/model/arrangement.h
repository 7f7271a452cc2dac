#pragma once

#include "telescope.h"

namespace model {

/// Throws where the TDF lacks a number of the foil's shape or place, or has one that can't be.
void requireSound(const VMQObject& foil);

/// Finds out how the objects are arranged: the grid of sectors and shells, the z levels, the
/// obstructions' intervals. Throws unless shells count from the inside and sectors by rising
/// azimuth, both without gaps.
void arrange(bool hasPrecollimator, int numSegments, Telescope& telescope);

}  // namespace model
