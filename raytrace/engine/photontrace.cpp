/*
 * Carries one photon past the external objects to the foils and on to the results plane, writing
 * its events into the path. Position and direction are those after the last interaction at a foil,
 * while currentRow() is the row that the next event takes. An event that ends the photon leaves
 * the row where it is, so numInteractions ends up as the index of the last event. Where
 * enterTelescope() or hasRoom() returns false, that event is already recorded and the caller must
 * stop.
 */
#include "photontrace.h"

#include <algorithm>
#include <cmath>

#include "libqorgen_1.0/qorrandom.h"
#include "libqorlog_1.0/report.h"

using model::applyVMQTransform, model::CartesianCoord, model::getZPlaneIntercept;
using qorlog::logDebug;

namespace engine {

PhotonTrace::PhotonTrace(const TraceSetup& setup, const Photon& photon,
                         const SurfacesAtEnergy& surfaces, PhotonPath& path)
    : setup_(setup),
      telescope_(setup.telescope),
      surfaces_(surfaces),
      photon_(photon),
      path_(path),
      position_(photon.position),
      direction_(photon.direction) {
    // The path may still hold an earlier photon. Row 0 takes the start with the code 0, 0, 0, and
    // the first event goes to row 1.
    path_ = {};
    record({0, 0, 0}, position_);
    ++currentRow();
}

// Writes into the current row without moving on, so a second call before the next ++currentRow()
// overwrites it. direction_ must still be the one in which the photon arrives.
void PhotonTrace::record(const PathCode& code, const CartesianCoord& point, int object) {
    const int row = currentRow();
    path_.pathCode[row] = code;
    path_.pathCoords[row] = point;
    path_.pathDirs[row] = direction_;
    path_.pathVMQObjectID[row] = object;
    if (qorlog::get_debug())
        logDebug() << "event " << row << ": " << code[0] << " " << code[1] << " " << code[2]
                   << ", object " << object << ", " << point << ", " << direction_ << std::endl;
}

bool PhotonTrace::hasRoom() {
    // With 20 rows, row 18 is the last that passes here. Row 19 stays free for the event that ends
    // the path, be it this one or the arrival at the results plane.
    if (currentRow() < PhotonPath::maxNumInteractions - 1) return true;
    record({pathcode::givenUp, 9, 9}, position_);
    path_.pathErrorFlag[currentRow()] = 998;
    return false;
}

// --- Around the foils ---------------------------------------------------------------------------

bool PhotonTrace::passExternalObjects(const model::ExternalObjectsStructure& objects,
                                      const model::vector1Ddbl& transProb, int kind,
                                      const model::PolarPosition& place,
                                      const CartesianCoord& point) {
    const auto& [radius, azimuth] = place;
    int part = 0;
    const auto holdsPhoton = [&](int i) {
        return objects.m_radMin[i] <= radius && radius <= objects.m_radMax[i] &&
               model::isInArc(azimuth, objects.m_azimMinRad[i],
                              objects.m_azimMaxRad[i] - objects.m_azimMinRad[i], model::fullTurn);
    };
    while (part < objects.m_numExtObjectParts && !holdsPhoton(part)) ++part;
    // Beside the parts the photon goes on without an event or a random number. Where parts
    // overlap, only the first one found counts.
    if (part == objects.m_numExtObjectParts) return true;
    if (!hasRoom()) return false;
    // Twice the thickness squares the share that passes: 0.5 becomes 0.25. The test for 0 keeps an
    // opaque part opaque even if the number drawn is 0, and takes no number for it.
    const double transmission = std::pow(transProb[part], photon_.slantPower);
    const bool passes = transmission != 0 && qorgen::getRandom() <= transmission;
    record({passes ? pathcode::transmitted : pathcode::ended, kind, 1}, point);
    if (passes) ++currentRow();
    return passes;
}

/// Whether a photon that enters inside the inner housing hits it, or the object in there, before it
/// has left the telescope.
bool PhotonTrace::hitsCentralRegion() const {
    const model::GenTelescope& general = telescope_.m_general;
    const auto& housings = telescope_.m_housings;
    const bool hasObject = general.m_numcentralextobjectparts > 0;
    const bool isShifted = std::any_of(housings.begin(), housings.end(), [](const auto& housing) {
        return housing.m_xShift != 0 || housing.m_yShift != 0;
    });
    if (!hasObject && !isShifted) return false;

    // Distances count from the housing's own, perhaps shifted, axis, and touching the limit is a
    // hit, as at the inner housing's edge in enterTelescope().
    const auto isOutside = [&](const model::HousingGeometry& housing, double z) {
        const CartesianCoord point = getZPlaneIntercept(position_, direction_, z);
        return std::hypot(point.x - housing.m_xShift, point.y - housing.m_yShift) >=
               general.m_centralextobjectradius;
    };
    if (setup_.hasPrecollimator && hasObject &&
        isOutside(housings[model::PCOL], general.m_centralextobjectz))
        return true;
    for (int part = setup_.hasPrecollimator ? model::PCOL : model::PRIMARY;
         part <= model::SECONDARY; ++part)
        if (isOutside(housings[part], housings[part].m_zLower)) return true;
    return false;
}

bool PhotonTrace::enterTelescope() {
    if (!passExternalObjects(telescope_.m_topExtObjects, surfaces_.topTransProb,
                             pathcode::topExternalObject, {photon_.radius, photon_.azimuth},
                             position_))
        return false;

    const model::GenTelescope& general = telescope_.m_general;
    if (photon_.radius <= general.m_innerhousingradius) {
        if (photon_.radius == general.m_innerhousingradius || hitsCentralRegion())
            record({pathcode::ended, pathcode::innerHousing, 2}, {});
        else
            reachResultsPlane();
        return false;
    }
    // The radius of the start says nothing about a slanted photon further down, so the outer limit
    // is applied at the first level.
    const CartesianCoord atTop =
        getZPlaneIntercept(position_, direction_, telescope_.m_zLevels.at(0));
    if (std::hypot(atTop.x, atTop.y) < general.m_outerhousingradius) return true;
    record({pathcode::givenUp, 98, 9}, position_);
    return false;
}

bool PhotonTrace::passBottomExternalObjects() {
    const model::ExternalObjectsStructure& objects = telescope_.m_bottomExtObjects;
    if (objects.m_numExtObjectParts == 0) return true;
    // photon_ still holds radius and azimuth of the start. Reflections may have moved the photon
    // since, so both are worked out anew.
    const CartesianCoord point = getZPlaneIntercept(position_, direction_, objects.m_zcoord);
    return passExternalObjects(objects, surfaces_.bottomTransProb, pathcode::bottomExternalObject,
                               model::getRadiusAndAzimuth(point.x, point.y), point);
}

void PhotonTrace::reachResultsPlane() {
    path_.finalPhotonPos = getZPlaneIntercept(position_, direction_, setup_.resultsPlaneZ);
    path_.finalPhotonDir = direction_;
    path_.resultsPlaneImpact = true;
    record({pathcode::ended, pathcode::resultsPlane, 1}, path_.finalPhotonPos, -1);
}

// --- At the foils -------------------------------------------------------------------------------

PhotonTrace::LocalPhoton PhotonTrace::inFrameOf(int object) const {
    const model::Transforms& transforms = telescope_.m_transforms;
    if (!transforms.m_doTransforms) return {position_, direction_};
    const model::Transform& inwards = transforms.m_inverse[object];
    return {applyVMQTransform(inwards, position_), applyVMQTransform(inwards, direction_)};
}

FoilResult PhotonTrace::meetFoil(int object, const ObjectImpact& impact, const LocalPhoton& local) {
    const model::VMQObject& foil = telescope_.m_objects[object];
    const FoilResult result =
        interactWithFoil(foil, impact, local.direction, surfaces_, setup_.scattering, angles_);
    // tImpact was measured in the foil's frame but is used along the untransformed line. That
    // holds only while the transforms keep lengths.
    const CartesianCoord point = model::pointAlong(position_, direction_, impact.tImpact);
    // The codes for blade, primary and secondary must follow the numbering of the parts. Adding 1
    // to the face turns FRONT_FACE = 1 into frontSide = 2.
    record({result.event, pathcode::blade + foil.m_part, impact.firstFace + 1}, point, object);
    if (result.outsideTable) path_.pathErrorFlag[currentRow()] = outsideSurfaceTable;
    if (result.event == pathcode::ended) return result;
    // The move comes after record(), which needs the old direction. A transmitted photon keeps its
    // direction, so only a reflected one is turned back from the foil's frame.
    position_ = point;
    if (result.event != pathcode::transmitted)
        direction_ =
            telescope_.m_transforms.m_doTransforms
                ? applyVMQTransform(telescope_.m_transforms.m_forward[object], result.direction)
                : result.direction;
    return result;
}

}  // namespace engine
