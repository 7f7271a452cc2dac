/*
 * Builds once the setup that all photons share, including whether the telescope has a
 * precollimator, and holds it as const.
 */
#include "raytracer.h"

#include <algorithm>

#include "photontrace.h"

namespace engine {

RayTracer::RayTracer(const model::Telescope& telescope, const model::Scattering& scattering,
                     double resultsPlaneZ) {
    const bool hasPrecollimator = std::any_of(
        telescope.m_objects.begin(), telescope.m_objects.end(), [](const model::VMQObject& object) {
            return object.m_objectType == model::FOIL && object.m_part == model::PCOL;
        });
    setup_.reset(new TraceSetup{telescope, scattering, resultsPlaneZ, hasPrecollimator,
                                CandidateFinder(telescope)});
}

// Stands here because unique_ptr needs the complete TraceSetup to delete it.
RayTracer::~RayTracer() = default;

}  // namespace engine
