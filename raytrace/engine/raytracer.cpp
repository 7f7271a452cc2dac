#include "raytracer.h"

#include <algorithm>

#include "photontrace.h"

RayTracer::RayTracer(const Telescope& telescope, const Scattering& scattering,
                     double resultsPlaneZ) {
    const bool hasPrecollimator = std::any_of(
        telescope.m_objects.begin(), telescope.m_objects.end(), [](const VMQObject& object) {
            return object.m_objectType == FOIL && object.m_part == PCOL;
        });
    setup_.reset(new TraceSetup{telescope, scattering, resultsPlaneZ, hasPrecollimator,
                                CandidateFinder(telescope)});
}

RayTracer::~RayTracer() = default;
