/// The walls between which the foils stand.
#pragma once

#include <limits>

#include "model/telescope.h"

namespace engine {

inline constexpr double nowhere = std::numeric_limits<double>::infinity();

struct HousingImpact {
    double t = nowhere;  ///< distance along the photon's line
    bool isOuterWall = false;
};
/// The first wall of the mirrors' housings ahead. The pre-collimator's stops no photon.
HousingImpact interceptHousings(const model::Telescope& telescope,
                                const model::CartesianCoord& position,
                                const model::DirectionVector& direction);

/// Distance to the first side wall ahead of the object's sector, in the frame where the sector
/// stands as designed. Sides that photons can cross have no wall.
double getSectorWallIntercept(const model::VMQObject& object, const model::CartesianCoord& position,
                              const model::DirectionVector& direction);

}  // namespace engine
