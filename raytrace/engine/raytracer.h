/// Follows photons through the telescope. Many threads may do so at once.
///
///     engine::RayTracer tracer(telescope, scattering, param.m_resultsplanez);
///     const engine::SurfacesAtEnergy surfaces(grids, remappedGrids, energyIndex, scatteringRow);
///     tracer.raytraceOnePhoton({position, direction, radius, azimuth}, surfaces, path);
#pragma once

#include <memory>

#include "model/scattering.h"
#include "model/telescope.h"
#include "photonpath.h"
#include "surfacesatenergy.h"

namespace engine {

/// A photon above the telescope.
struct Photon {
    model::CartesianCoord position;
    model::DirectionVector direction;
    double radius = 0, azimuth = 0;  ///< of the position
    /// The way through an external object as a multiple of its thickness.
    double slantPower = 1;
};

struct TraceSetup;

class RayTracer {
public:
    /// Telescope and profiles must outlive the tracer.
    RayTracer(const model::Telescope& telescope, const model::Scattering& scattering,
              double resultsPlaneZ);
    ~RayTracer();

    /// Follows the photon until something stops it or it reaches the results plane. Each random
    /// decision takes one number of the generator, in the order of the path.
    void raytraceOnePhoton(const Photon& photon, const SurfacesAtEnergy& surfaces,
                           PhotonPath& path) const;
    /// Follows it among the blades and primary mirrors only, without grazing angles. Only photons
    /// through the central hole reach the results plane.
    void raytracePhotonFast(const Photon& photon, const SurfacesAtEnergy& surfaces,
                            PhotonPath& path) const;

private:
    std::unique_ptr<const TraceSetup> setup_;
};

}  // namespace engine
