#pragma once

#include <array>

#include "model/vectors.h"

namespace engine {

/// What happened to a photon: its event, what it met, and on which side.
using PathCode = std::array<int, 3>;

namespace pathcode {

// Events.
inline constexpr int ended = 1;  ///< absorbed, stopped, or on the results plane
inline constexpr int reflected = 2;
inline constexpr int scattered = 3;  ///< reflected, and scattered by it
inline constexpr int transmitted = 4;
inline constexpr int givenUp = 9;

// What a photon meets.
inline constexpr int resultsPlane = 1;
inline constexpr int innerHousing = 2;
inline constexpr int outerHousing = 3;
inline constexpr int sideWall = 4;
inline constexpr int blade = 5;
inline constexpr int primary = 6;
inline constexpr int secondary = 7;
inline constexpr int obstruction = 8;
inline constexpr int topExternalObject = 9;
inline constexpr int bottomExternalObject = 10;

// Sides of foils; 3 is the top edge and 4 the bottom edge.
inline constexpr int backSide = 1;
inline constexpr int frontSide = 2;

}  // namespace pathcode

/// The error flag of a photon that ends at a foil, as the surface table lacks its grazing angle.
inline constexpr int outsideSurfaceTable = 999;

/// The path of one photon. Row 0 is its start; the others, up to and including numInteractions, are
/// its events. Further rows mean nothing.
struct PhotonPath {
    static constexpr int maxNumInteractions = 20;
    template <typename T>
    using Rows = std::array<T, maxNumInteractions>;

    int numInteractions = 0;
    Rows<model::CartesianCoord> pathCoords{};
    Rows<model::DirectionVector> pathDirs{};  ///< in which the photon arrives
    Rows<PathCode> pathCode{};
    Rows<int> pathVMQObjectID{};  ///< -1 where it isn't an object of the telescope
    /// 1 when the photon started inside a foil, 998 when there were too many events,
    /// outsideSurfaceTable, or 0.
    Rows<int> pathErrorFlag{};
    /// The last grazing angle at a foil, and what scattering added to it.
    Rows<double> pathIncidentAngle{}, pathScatteredAngle{};

    bool resultsPlaneImpact = false;
    // Where and how it reached the results plane.
    model::CartesianCoord finalPhotonPos{-1e30, -1e30, -1e30};
    model::DirectionVector finalPhotonDir;
};

}  // namespace engine
