/// What both ways to trace a photon have in common.
#pragma once

#include "candidates.h"
#include "foilinteraction.h"
#include "model/geometry.h"
#include "raytracer.h"

namespace engine {

/// What all traces of a run share.
struct TraceSetup {
    const model::Telescope& telescope;
    const model::Scattering& scattering;
    double resultsPlaneZ;
    bool hasPrecollimator;
    CandidateFinder finder;
};

/// A photon on its way. Events that end it return false.
class PhotonTrace {
protected:
    PhotonTrace(const TraceSetup& setup, const Photon& photon, const SurfacesAtEnergy& surfaces,
                PhotonPath& path);

    /// Past the external objects on top, to the foils. A photon that gets through the central hole
    /// is on the results plane.
    bool enterTelescope();
    bool passBottomExternalObjects();
    void reachResultsPlane();

    /// Gives the photon up when its path has no room for one more event after the next.
    bool hasRoom();
    void record(const PathCode& code, const model::CartesianCoord& point, int object = 0);
    int& currentRow() const { return path_.numInteractions; }

    /// The photon as an object sees it.
    struct LocalPhoton {
        model::CartesianCoord position;
        model::DirectionVector direction;
    };
    LocalPhoton inFrameOf(int object) const;
    /// The photon meets a foil; what the foil does with it becomes the next event.
    FoilResult meetFoil(int object, const ObjectImpact& impact, const LocalPhoton& local);

    const TraceSetup& setup_;
    const model::Telescope& telescope_;
    const SurfacesAtEnergy& surfaces_;
    const Photon& photon_;
    PhotonPath& path_;
    model::CartesianCoord position_;
    model::DirectionVector direction_;
    GrazingAngles angles_;

private:
    bool passExternalObjects(const model::ExternalObjectsStructure& objects,
                             const model::vector1Ddbl& transProb, int kind,
                             const model::PolarPosition& place, const model::CartesianCoord& point);
    bool hitsCentralRegion() const;
};

}  // namespace engine
