/// Photons through the telescopes of testtelescope.h.
#pragma once

#include <functional>

#include "model/telescopesetup.h"
#include "raytracer.h"
#include "testdata/testtelescope.h"

class TracedTelescope {
public:
    /// The tables are those at 1 keV. change may set the treatments, all "none" otherwise.
    explicit TracedTelescope(const TestTelescope& plan,
                             const std::function<void(model::Param&)>& change = {});

    /// The path of a photon that starts at the top of the telescope, from a source at the given
    /// off-axis and roll angle (radians). The generator must have been seeded.
    engine::PhotonPath trace(double x, double y, double offaxis = 0, double roll = 0);
    engine::PhotonPath trace(const model::CartesianCoord& position,
                             const model::DirectionVector& direction);

    model::Telescope telescope;
    model::Scattering scattering;
    model::ReflectTransGrids grids;
    model::RemappedReflectTransGrids surfaces;
    double slantPower = 1;
    bool fastMode = false;  ///< of the two traces, the one for the fast mode
};

engine::PathCode lastEvent(const engine::PhotonPath& path);
