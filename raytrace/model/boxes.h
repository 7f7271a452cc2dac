#pragma once

#include "telescope.h"

namespace model {

/// A foil's corners: at each edge, bottom first, the inner and the outer one at its start and then
/// at its end.
std::vector<CartesianCoord> foilCorners(const VMQObject& foil);
/// The box of a foil whose geometry and angles are set.
ObjectBoundingBox sectorBoundingBox(const VMQObject& foil);
ObjectBoundingBox pointListBoundingBox(const std::vector<CartesianCoord>& points);
std::vector<CartesianCoord> boxCorners(const ObjectBoundingBox& box);

/// Boxes the objects where they really stand, and widens the foils' radial limits by how far they
/// are from where they should.
void telescopeFrameBoxes(const Transforms& transforms, std::vector<VMQObject>& objects);

}  // namespace model
