/*
 * Follows one photon by searching each stretch between two levels for the nearest object in its
 * way. passLevels() takes a box around the stretch, has the finder name the objects that touch it
 * and computes the true impacts. Before an object counts, meet() checks that no housing or sector
 * wall comes first. A foil may then send the photon on, and the search starts again from its new
 * position; once the levels are passed, the objects at the bottom and the results plane follow.
 */
#include <algorithm>

#include "photontrace.h"
#include "raytracer.h"
#include "walls.h"

namespace engine {
namespace {

/// Goes from one of the telescope's levels to the next and looks for what the photon meets between
/// them.
class FullTrace : public PhotonTrace {
public:
    FullTrace(const TraceSetup& setup, const Photon& photon, const SurfacesAtEnergy& surfaces,
              PhotonPath& path)
        : PhotonTrace(setup, photon, surfaces, path) {}

    void run() {
        if (!enterTelescope()) return;
        if (passLevels() && passBottomExternalObjects()) reachResultsPlane();
    }

private:
    struct Encounter {
        int object = -1;
        ObjectImpact impact;
        LocalPhoton local;
    };

    // Returns true when the photon has passed the last level, and false when it has ended or the
    // path has no room for another event. Levels must fall in height, as the search for the next
    // one only moves forward.
    bool passLevels() {
        const model::vector1Ddbl& levels = telescope_.m_zLevels;
        double searched = 0;  // how far the photon goes without meeting anything
        size_t level = 1;
        while (hasRoom()) {
            while (level < levels.size() && levels[level] >= position_.z) ++level;
            if (level >= levels.size()) return true;
            // A photon on its way up comes to no further level.
            const double next = direction_.z < 0
                                    ? model::distanceToZPlane(position_, direction_, levels[level])
                                    : 1e30;
            // The finder compares boxes, but the impact is computed for the whole object and may
            // lie past the level. If the level is at 100 and the impact at 180, the second search
            // up to 180 also finds an object at 150.
            Encounter nearest = findNearest(searched, next);
            // A foil that begins above the level may be met far below it, behind others.
            if (nearest.object >= 0 && nearest.impact.tImpact > next)
                nearest = findNearest(searched, nearest.impact.tImpact);
            if (nearest.object < 0) {
                // The photon itself doesn't move, so the next stretch begins where this one ended.
                searched = next;
                ++level;
                continue;
            }
            // Distances count from the photon's position, which is a new one after an encounter.
            searched = 0;
            if (!meet(nearest)) return false;
        }
        return false;
    }

    Encounter findNearest(double from, double to) {
        const PhotonBoundingBox box = getPhotonBoundingBox(position_, direction_, from, to);
        Encounter nearest;
        setup_.finder.visitCandidates(box, leftObject_, [&](int object) {
            const LocalPhoton local = inFrameOf(object);
            const ObjectImpact impact = getPhotonObjectImpactCoords(
                telescope_.m_objects[object], local.position, local.direction);
            if (impact.firstFace == NO_FACE) return;
            // At equal distances the object visited first stays, and the finder visits
            // obstructions before foils.
            if (nearest.object < 0 || impact.tImpact < nearest.impact.tImpact)
                nearest = {object, impact, local};
        });
        return nearest;
    }

    /// Returns whether the photon goes on.
    bool meet(const Encounter& nearest) {
        const auto& [object, impact, local] = nearest;
        const model::VMQObject& target = telescope_.m_objects[object];
        // This comes before anything is recorded, since a photon stopped by a wall never reaches
        // the object.
        if (hitsWall(object, impact.tImpact)) return false;
        const model::CartesianCoord point =
            model::pointAlong(position_, direction_, impact.tImpact);
        path_.pathErrorFlag[currentRow()] = impact.startedInside;
        if (target.m_objectType == model::OBSTRUCTION) {
            record({pathcode::ended, pathcode::obstruction, 1}, point, object);
            recordAngles();
            return false;
        }
        // The photon met an edge of the foil but neither of its sides, so there is no way through
        // the material to compute and it ends here.
        if (impact.flatFaceImpact) {
            record({pathcode::ended, pathcode::blade + target.m_part, impact.firstFace + 1}, point,
                   object);
            return false;
        }
        return passFoil(nearest);
    }

    bool passFoil(const Encounter& nearest) {
        const auto& [object, impact, local] = nearest;
        const FoilResult result = meetFoil(object, impact, local);
        // This return comes before recordAngles(), so the row gets no angles from here.
        if (result.outsideTable) return false;
        if (result.alongSurface) {
            // The last event that counts is the one before.
            record({pathcode::givenUp, 99, 9}, position_, object);
            --currentRow();
            return false;
        }
        // The angles belong to the row of this event and must be written before the row advances.
        recordAngles();
        if (result.event == pathcode::ended) return false;
        ++currentRow();
        leftObject_ = object;
        return true;
    }

    /// Whether a wall stops the photon on its way to an object.
    bool hitsWall(int object, double distance) {
        const HousingImpact housing = interceptHousings(telescope_, position_, direction_);
        const double sideWall = sideWallDistance(object);
        // An object at the same distance as a wall still counts as met.
        if (distance <= housing.t && distance <= sideWall) return false;
        // The nearer wall gives the kind, and the side wall wins a tie. With the object at 50, the
        // side wall at 40 and the housing at 60, the photon ends on the side wall at 40.
        const int kind = sideWall <= housing.t ? pathcode::sideWall
                         : housing.isOuterWall ? pathcode::outerHousing
                                               : pathcode::innerHousing;
        record({pathcode::ended, kind, 6},
               model::pointAlong(position_, direction_, std::min(sideWall, housing.t)), -1);
        recordAngles();
        return true;
    }

    double sideWallDistance(int object) const {
        const model::VMQObject& target = telescope_.m_objects[object];
        const model::Transforms& transforms = telescope_.m_transforms;
        // Sector walls are placed with their foil. For a misaligned foil the photon is brought
        // into the foil's own frame first; obstructions are measured without a transformation.
        if (!transforms.m_doTransforms || target.m_objectType == model::OBSTRUCTION)
            return getSectorWallIntercept(target, position_, direction_);
        const model::Transform& inwards = transforms.m_inversePlacement[object];
        return getSectorWallIntercept(target, model::applyVMQTransform(inwards, position_),
                                      model::applyVMQTransform(inwards, direction_));
    }

    void recordAngles() {
        path_.pathIncidentAngle[currentRow()] = angles_.incident;
        path_.pathScatteredAngle[currentRow()] = angles_.scattered;
    }

    int leftObject_ = -1;  ///< the photon can't meet it again at once
};

}  // namespace

void RayTracer::raytraceOnePhoton(const Photon& photon, const SurfacesAtEnergy& surfaces,
                                  PhotonPath& path) const {
    FullTrace(*setup_, photon, surfaces, path).run();
}

}  // namespace engine
