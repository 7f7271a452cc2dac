#pragma once

#include "description.h"

namespace model {

/// The steps as one, the first in the list taken first.
Transform composeTransforms(const std::vector<Transform>& steps);
Transform invert(const Transform& transform);

/// Where each object stands. Segments turn about the point of the axis at pivotZ.
void setupVMQTransform(const std::vector<VMQObject>& objects, double pivotZ,
                       const Misalignment& misalign, Transforms& transforms);

}  // namespace model
