/// Where a photon's line meets a single object. All functions work in the object's own frame.
#pragma once

#include "model/telescope.h"

namespace engine {

/// Faces of a foil. A photon from above meets the front of an obstruction.
enum faces_e { NO_FACE = -1, BACK_FACE = 0, FRONT_FACE = 1, TOP_FACE = 2, BOTTOM_FACE = 3 };

struct ObjectImpact {
    int firstFace = NO_FACE;
    double tImpact = 0;  ///< distance along the line
    model::CartesianCoord coordImpactStd;
    /// From the first to the second face that the line meets; -1 when there is no second one.
    double faceDistance = -1;
    bool startedInside = false;  ///< the photon came from within the foil's material
    /// An obstruction, or an edge of a foil with nothing behind it: no photon gets past.
    bool flatFaceImpact = false;
};

ObjectImpact getPhotonObjectImpactCoords(const model::VMQObject& object,
                                         const model::CartesianCoord& position,
                                         const model::DirectionVector& direction);

/// The direction away from the foil at a point of its front or back face.
model::DirectionVector getSurfaceNormal(const model::VMQObject& foil, int face,
                                        const model::CartesianCoord& point);

/// The first point ahead with a t^2 + 2 b t + c = 0 and z + t dz >= 0, as its t; -1 when there is
/// none. This is where a line starting at z meets a cylinder or the upper half of a cone.
double firstCrossing(double a, double b, double c, double z, double dz);

}  // namespace engine
