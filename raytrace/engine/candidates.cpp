/*
 * Turns a stretch of a photon's straight path into a box with its range of distances from the
 * axis, and sorts a telescope's objects once so that searches can skip those out of reach. The
 * constructor puts obstructions into one list, highest first, and foils into a list for each
 * m_part, smallest inner limit first. The header's templates rely on these orders to start with a
 * binary search and stop early; touches() makes the last check.
 */
#include "candidates.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "model/geometry.h"

using model::CartesianCoord;

namespace engine {

PhotonBoundingBox getPhotonBoundingBox(const CartesianCoord& position,
                                       const model::DirectionVector& direction, double from,
                                       double to) {
    const CartesianCoord start = model::pointAlong(position, direction, from);
    const CartesianCoord end = model::pointAlong(position, direction, to);
    PhotonBoundingBox box;
    std::tie(box.m_xMin, box.m_xMax) = std::minmax(start.x, end.x);
    std::tie(box.m_yMin, box.m_yMax) = std::minmax(start.y, end.y);
    std::tie(box.m_zMin, box.m_zMax) = std::minmax(start.z, end.z);

    const double startSq = start.x * start.x + start.y * start.y;
    const double endSq = end.x * end.x + end.y * end.y;
    double nearestSq = std::min(startSq, endSq);
    // On the way it may come closer to the axis than at both ends.
    const double acrossSq = direction.x * direction.x + direction.y * direction.y;
    // The distance from the axis is least where its derivative along the line is zero. From x =
    // -3, y = 4 with direction x = 0.6, y = 0 that is at 1.8 / 0.36 = 5, where the distance is 4.
    // A photon parallel to the axis gives 0 / 0, which fails both comparisons below, so the ends
    // decide.
    const double nearest = -(position.x * direction.x + position.y * direction.y) / acrossSq;
    if (from < nearest && nearest < to) {
        const double distance = position.x * direction.y - position.y * direction.x;
        nearestSq = distance * distance / acrossSq;
    }
    box.m_rMin = std::sqrt(nearestSq);
    box.m_rMax = std::sqrt(std::max(startSq, endSq));
    return box;
}

CandidateFinder::CandidateFinder(const model::Telescope& telescope) {
    for (size_t i = 0; i < telescope.m_objects.size(); ++i) {
        const model::VMQObject& object = telescope.m_objects[i];
        const Entry entry{{object.m_bboxTelescope, object.m_innerLimit, object.m_outerLimit},
                          static_cast<int>(i)};
        if (object.m_objectType == model::OBSTRUCTION) {
            obstructions_.push_back(entry);
            continue;
        }
        FoilList& list = foils_[object.m_part];
        list.foils.push_back(entry);
        // A search starts this far inside the path: with a width of 5 and a path that comes no
        // closer than 100, foils that begin below 95 end before it.
        list.greatestWidth =
            std::max(list.greatestWidth, object.m_outerLimit - object.m_innerLimit);
        list.zMin = std::min(list.zMin, entry.box.m_zMin);
        list.zMax = std::max(list.zMax, entry.box.m_zMax);
    }
    std::stable_sort(obstructions_.begin(), obstructions_.end(),
                     [](const Entry& a, const Entry& b) { return a.box.m_zMax > b.box.m_zMax; });
    for (FoilList& list : foils_)
        std::stable_sort(list.foils.begin(), list.foils.end(), [](const Entry& a, const Entry& b) {
            return a.box.m_rMin < b.box.m_rMin;
        });
}

// Boxes that share just an edge count as touching. Obstructions are checked with -1 as excluded,
// which equals no index.
bool CandidateFinder::touches(const Entry& entry, const PhotonBoundingBox& box, int excluded) {
    const PhotonBoundingBox& other = entry.box;
    return other.m_zMin <= box.m_zMax && box.m_zMin <= other.m_zMax && other.m_xMin <= box.m_xMax &&
           box.m_xMin <= other.m_xMax && other.m_yMin <= box.m_yMax && box.m_yMin <= other.m_yMax &&
           entry.object != excluded;
}

}  // namespace engine
