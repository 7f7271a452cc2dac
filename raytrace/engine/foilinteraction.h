#pragma once

#include "impact.h"
#include "model/scattering.h"
#include "photonpath.h"
#include "surfacesatenergy.h"

namespace engine {

/// What a foil does with a photon.
struct FoilResult {
    int event = 0;                     ///< as in pathcode
    bool outsideTable = false;         ///< it ends for want of a reflectivity at its grazing angle
    bool alongSurface = false;         ///< scattering left it no angle to the surface
    model::DirectionVector direction;  ///< after a reflection, in the foil's frame
};

/// The last grazing angle at a foil, and what scattering added to it.
struct GrazingAngles {
    double incident = 0, scattered = 0;
};

/// Decides with one random number, and one more for the angle when the photon scatters. Direction
/// and impact are in the foil's frame.
FoilResult interactWithFoil(const model::VMQObject& foil, const ObjectImpact& impact,
                            const model::DirectionVector& direction,
                            const SurfacesAtEnergy& surfaces, const model::Scattering& scattering,
                            GrazingAngles& angles);

/// The direction after a reflection from the grazing angle with the sine sinIncident to that with
/// sinReflected, in the plane of direction and normal.
model::DirectionVector getReflectionDirection(const model::DirectionVector& direction,
                                              const model::DirectionVector& normal,
                                              double sinIncident, double sinReflected);

}  // namespace engine
