/// Follows photons through the telescope, one at a time.
///
///     RayTracer tracer(telescope, scattering, param.m_resultsplanez, param.m_fastMode);
///     const SurfacesAtEnergy surfaces(grids, remappedGrids, energyIndex, scatteringRow);
///     tracer.raytraceOnePhoton({position, direction, radius, azimuth, slantPower}, surfaces,
///     path);
#pragma once

#include <memory>

#include "photonpath.h"
#include "reflecttransgrids.h"
#include "scattering.h"
#include "telescope.h"

/// A photon above the telescope.
struct Photon {
    CartesianCoord position;
    DirectionVector direction;
    double radius = 0, azimuth = 0;  ///< of the position
    /// The way through an external object as a multiple of its thickness.
    double slantPower = 1;
};

/// The surface tables at one energy of the remapped ones, which must outlive this.
struct SurfacesAtEnergy {
    /// scatteringRow is the row of the scattering tables that serves the energy.
    SurfacesAtEnergy(const ReflectTransGrids& grids, const RemappedReflectTransGrids& remapped,
                     size_t energy, int scatteringRow = 0);

    const vector1Ddbl &frontAngles, &backAngles;
    const vector2Ddbl &frontRefl, &frontTran, &backRefl;
    const vector1Ddbl &frontTauPermm, &roughTauPermm;
    const vector1Ddbl &topTransProb, &bottomTransProb;
    int energyIdx;
};

class RayTracer {
public:
    /// Telescope and profiles must outlive the tracer. fastMode looks for foils only in the shells
    /// next to the photon's, which finds all that it can meet unless it comes at a large angle.
    RayTracer(const Telescope& telescope, const Scattering& scattering, double resultsPlaneZ,
              bool fastMode);
    ~RayTracer();

    /// Follows the photon until something stops it or it reaches the results plane. Each random
    /// decision takes one number of the generator, in the order of the path.
    void raytraceOnePhoton(const Photon& photon, const SurfacesAtEnergy& surfaces,
                           PhotonPath& path);
    /// Follows it among the blades and primary mirrors only, without grazing angles. Only photons
    /// through the central hole reach the results plane.
    void raytracePhotonFast(const Photon& photon, const SurfacesAtEnergy& surfaces,
                            PhotonPath& path);

private:
    class Implementation;
    std::unique_ptr<Implementation> implementation_;
};
