/*
 * Builds a telescope from a test plan and sends single photons through it. The constructor writes
 * the plan's files into a scratch folder, reads them back into the public members and remaps the
 * reflection tables to one energy. Each trace reads those members, slantPower and fastMode anew,
 * so a test may change them between two photons.
 */
#include "tracedtelescope.h"

#include "model/geometry.h"
#include "model/surfacetables.h"
#include "testing/scratchfolder.h"

using engine::PhotonPath;

TracedTelescope::TracedTelescope(const TestTelescope& plan,
                                 const std::function<void(model::Param&)>& change) {
    const ScratchFolder folder;
    writeTelescope(folder.path(), plan);
    model::Param param;
    param.m_mirrorfile = folder / "telescope.fits[MIRROR]";
    param.m_obstructfile = plan.obstructions.empty() ? "NONE" : folder / "obstructions.fits[1]";
    param.m_frontreffile = folder / "front.fits[1]";
    param.m_backreffile = folder / "back.fits[1]";
    param.m_pcolreffile = folder / "blades.fits[1]";
    param.m_doPcolRefl = !plan.blades.empty();
    param.m_telescop = "QORVAN";
    param.m_instrume = "XRT1";
    param.m_transmode = param.m_scattermode = "none";
    // Runs after the defaults, so that it can override them, and before anything reads param.
    if (change) change(param);

    model::Photons photons;
    photons.m_minPhotonEnergy = photons.m_maxPhotonEnergy = 1;
    telescope = model::vmqSetup(param, scattering, {});
    const model::SurfaceProperties properties =
        model::readReflectTrans(param, photons, telescope, grids);
    if (!properties.m_shellGroup.empty())
        model::setSurfaceGroups(properties.m_shellGroup, telescope);
    // The single energy, 1 keV, gets index 0, which trace relies on.
    model::remapReflectTrans(grids, {1}, param.m_doPcolRefl, properties.m_doThickTransmission,
                             surfaces);
}

PhotonPath TracedTelescope::trace(double x, double y, double offaxis, double roll) {
    const model::DirectionVector source = model::getDirectionFromAngles(offaxis, roll);
    // The direction is turned round because the photon flies away from the source.
    return trace({x, y, telescope.m_zLevels[0]}, {-source.x, -source.y, -source.z});
}

PhotonPath TracedTelescope::trace(const model::CartesianCoord& position,
                                  const model::DirectionVector& direction) {
    engine::RayTracer tracer(telescope, scattering, 0);
    const engine::SurfacesAtEnergy atEnergy(grids, surfaces, 0);
    const auto [radius, azimuth] = model::getRadiusAndAzimuth(position.x, position.y);
    const engine::Photon photon{position, direction, radius, azimuth, slantPower};
    PhotonPath path;
    if (fastMode)
        tracer.raytracePhotonFast(photon, atEnergy, path);
    else
        tracer.raytraceOnePhoton(photon, atEnergy, path);
    return path;
}

// numInteractions serves as the index, so the path needs an entry there; without interactions that
// is the first one.
engine::PathCode lastEvent(const PhotonPath& path) { return path.pathCode[path.numInteractions]; }
