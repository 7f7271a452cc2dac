/*
 * Finds how far a photon can fly before it meets a housing wall or a side wall of its sector. Both
 * searches solve for t, the distance along the line, and give infinity when they find no wall
 * ahead, so the results can be compared without a special case. Housings are treated as cylinders
 * with shifted axes, and sector walls as half planes that start at the telescope's axis.
 */
#include "walls.h"

#include <algorithm>
#include <cmath>

#include "impact.h"
#include "model/geometry.h"

using model::CartesianCoord;

namespace engine {

HousingImpact interceptHousings(const model::Telescope& telescope, const CartesianCoord& position,
                                const model::DirectionVector& direction) {
    for (const int part : {model::PRIMARY, model::SECONDARY}) {
        const model::HousingGeometry& housing = telescope.m_housings[part];
        // A photon below the part's lower end has left it behind.
        if (housing.m_zLower > position.z) continue;
        const CartesianCoord start{position.x - housing.m_xShift, position.y - housing.m_yShift,
                                   position.z};
        const CartesianCoord exit = model::getZPlaneIntercept(start, direction, housing.m_zLower);
        const double exitSq = exit.x * exit.x + exit.y * exit.y;
        // The radius at the part's lower plane tells which wall the line meets: at or beyond the
        // outer radius the outer one, at or within the inner radius the inner one, and between
        // them none.
        const bool isOuterWall = exitSq >= housing.m_rOuterSq;
        if (!isOuterWall && exitSq > housing.m_rInnerSq) continue;
        const double radiusSq = isOuterWall ? housing.m_rOuterSq : housing.m_rInnerSq;
        const double t =
            firstCrossing(direction.x * direction.x + direction.y * direction.y,
                          start.x * direction.x + start.y * direction.y,
                          start.x * start.x + start.y * start.y - radiusSq, start.z, direction.z);
        const double z = start.z + t * direction.z;
        // A crossing behind the photon or above m_zUpper is not on this wall, so the search goes
        // on with the next part.
        if (t >= 0 && housing.m_zLower <= z && z <= housing.m_zUpper) return {t, isOuterWall};
    }
    return {};
}

double getSectorWallIntercept(const model::VMQObject& object, const CartesianCoord& position,
                              const model::DirectionVector& direction) {
    double nearest = nowhere;
    for (const int side : {0, 1}) {
        // signbit also catches -0.0, so a side at angle zero can be marked as open, which a test
        // for less than zero would miss.
        if (std::signbit(object.m_angles[side])) continue;
        const double wallX = std::cos(object.m_angles[side]);
        const double wallY = std::sin(object.m_angles[side]);
        const double towards = direction.x * wallY - direction.y * wallX;
        if (towards == 0) continue;  // the path is parallel to the wall
        // Solves for the point where x * wallY equals y * wallX. For a wall at angle 0, position.y
        // = 2 and direction.y = -0.5, towards is 0.5 and t is 4.
        const double t = (position.y * wallX - position.x * wallY) / towards;
        const CartesianCoord point = model::pointAlong(position, direction, t);
        // The wall stands on one side of the telescope's axis only.
        if (t > 0 && point.x * wallX + point.y * wallY > 0) nearest = std::min(nearest, t);
    }
    return nearest;
}

}  // namespace engine
