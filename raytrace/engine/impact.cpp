/*
 * Computes where a photon's line first meets an object, on which face, and how far apart the two
 * faces are that it crosses. An obstruction is a flat polygon at one height; a foil has two curved
 * sides and two flat edges, which FoilIntercept combines into one impact. firstCrossing() solves
 * the equation for the sides, and getSurfaceNormal() uses the same description of them. Position
 * and direction must already be in the object's frame.
 */
#include "impact.h"

#include <algorithm>
#include <cmath>

#include "model/geometry.h"
#include "qormath.h"

using model::CartesianCoord, model::DirectionVector, model::pointAlong, model::VMQObject;

namespace engine {
namespace {

/// A foil's side, as far as it reaches: the points with steepness (x^2 + y^2) = (z - apex)^2 or,
/// for a cylinder, x^2 + y^2 = radiusSq.
struct SideFace {
    // A cylinder uses radiusSq and a cone uses steepness and apex, so this must be asked before
    // the others are read.
    bool isCylinder;
    double radiusSq, steepness, apex;
    double zMin, zMax;
};

SideFace sideFace(const VMQObject& foil, int face) {
    const auto& geometry = foil.m_geometry;
    const model::Slopes& slopes = foil.m_slopes;
    const bool isFront = face == FRONT_FACE;
    const double steepness = isFront ? slopes.m_innerSlopeSq : slopes.m_outerSlopeSq;
    return {foil.m_geometryType == model::CYLINDER || steepness == model::Slopes::noSlope,
            geometry[isFront ? 11 : 12],
            steepness,
            geometry[isFront ? 16 : 15],
            geometry[1],
            geometry[0]};
}

bool isInSector(const VMQObject& foil, const CartesianCoord& point) {
    const auto& [cosMiddle, sinMiddle, cosHalfWidth] = foil.m_sector;
    const double radius = std::sqrt(point.x * point.x + point.y * point.y);
    // This compares the cosine of the angle to the sector's middle with that of half its width,
    // scaled by the radius. For a half width of 30 degrees and a point at radius 10, 20 degrees
    // off the middle, it is 9.40 - 8.66 = 0.74, so the point is inside.
    const double inwards = point.x * cosMiddle + point.y * sinMiddle - radius * cosHalfWidth;
    // Only next to a side does it take the azimuth, which is dear.
    if (std::fabs(inwards) > 1e-6 * radius) return inwards > 0;
    const auto& angles = foil.m_angles;
    const double start = std::fabs(angles[0]), end = std::fabs(angles[1]);
    const double azimuth = model::getRadiusAndAzimuth(point.x, point.y).azimuth;
    // The start belongs to the sector and the end doesn't, so a point on the border of two
    // adjoining sectors is in just one.
    if (end <= model::fullTurn) return start <= azimuth && azimuth < end;
    if (start > model::fullTurn) return angles[4] <= azimuth && azimuth < angles[5];
    // The sector runs across azimuth 0. From 350 to 370 degrees, with angles[5] at 10, both 355
    // and 5 are inside.
    return azimuth < angles[5] || start <= azimuth;
}

/// A face that the photon's line meets.
struct FaceImpact {
    int face = NO_FACE;
    double t = 0;
    CartesianCoord point;
};

class FoilIntercept {
public:
    FoilIntercept(const VMQObject& foil, const CartesianCoord& position,
                  const DirectionVector& direction)
        : foil_(foil), position_(position), direction_(direction) {}

    // A photon crosses a foil through both sides, or through one side and an edge. The edges are
    // tried only if a side is missing, and the bottom only if the top isn't met.
    ObjectImpact find() {
        const FaceImpact front = meetSide(FRONT_FACE), back = meetSide(BACK_FACE);
        if (front.face != NO_FACE && back.face != NO_FACE) return throughBothSides(front, back);
        const FaceImpact& side = front.face != NO_FACE ? front : back;
        const auto& geometry = foil_.m_geometry;
        FaceImpact edge = meetEdge(TOP_FACE, geometry[0], geometry[11], geometry[12]);
        if (edge.face == NO_FACE)
            edge = meetEdge(BOTTOM_FACE, geometry[1], geometry[5], geometry[6]);
        if (side.face == NO_FACE || edge.face == NO_FACE) {
            ObjectImpact impact = at(side.face == NO_FACE ? edge : side);
            // Here at most one of the two was met, so this is true just for an edge without a
            // side.
            impact.flatFaceImpact = edge.face != NO_FACE;
            return impact;
        }
        ObjectImpact impact = at(side.t <= edge.t ? side : edge);
        // The way through the material: a side at 12 and an edge at 12.5 leave 0.5 to absorb the
        // photon.
        impact.faceDistance = std::fabs(side.t - edge.t);
        return impact;
    }

private:
    static ObjectImpact at(const FaceImpact& impact) {
        return {impact.face, impact.t, impact.point};
    }

    ObjectImpact throughBothSides(const FaceImpact& front, const FaceImpact& back) const {
        if (front.t == back.t) return {};
        ObjectImpact impact = at(front.t < back.t ? front : back);
        impact.faceDistance = std::fabs(back.t - front.t);
        // Outside one surface but not the other means between the two, in the material. Both calls
        // of meetSide() must have set their flag before.
        impact.startedInside = isOutside_[FRONT_FACE] != isOutside_[BACK_FACE];
        return impact;
    }

    FaceImpact meetSide(int faceNumber) {
        const SideFace face = sideFace(foil_, faceNumber);
        const auto& [x, y, z] = position_;
        const auto& [dx, dy, dz] = direction_;
        const double across = dx * dx + dy * dy, outwards = x * dx + y * dy;
        const double radiusSq = x * x + y * y;
        const double height = z - face.apex;
        // Zero on the surface and positive farther from the axis. With a steepness of 400, a
        // height of 100 above the apex belongs to radius 5; at radius 6 this gives 14400 - 10000 =
        // 4400.
        const double c = face.isCylinder ? radiusSq - face.radiusSq
                                         : face.steepness * radiusSq - height * height;
        isOutside_[faceNumber] = c > 0;
        // The line put into the surface's equation gives a quadratic in the distance. The second
        // argument is half its linear coefficient, as firstCrossing() expects.
        const double t =
            face.isCylinder ? firstCrossing(across, outwards, c, z, dz)
                            : firstCrossing(face.steepness * across - dz * dz,
                                            face.steepness * outwards - height * dz, c, height, dz);
        if (t < 0) return {};
        const CartesianCoord point = pointAlong(position_, direction_, t);
        // The crossing was found on a surface without ends, so height and azimuth still have to be
        // checked.
        const bool isOnFoil =
            face.zMin <= point.z && point.z <= face.zMax && isInSector(foil_, point);
        return isOnFoil ? FaceImpact{faceNumber, t, point} : FaceImpact{};
    }

    /// A photon that stands in the bottom edge's plane has left the foil.
    FaceImpact meetEdge(int face, double z, double innerSq, double outerSq) const {
        const double t = model::distanceToZPlane(position_, direction_, z);
        if (t < 0 || (t == 0 && face == BOTTOM_FACE)) return {};
        CartesianCoord point = pointAlong(position_, direction_, t);
        const double radiusSq = point.x * point.x + point.y * point.y;
        // The limits are squared radii. Written as a negation, the test also turns away a radius
        // that isn't a number.
        if (!(innerSq <= radiusSq && radiusSq <= outerSq) || !isInSector(foil_, point)) return {};
        return {face, t, point};
    }

    const VMQObject& foil_;
    const CartesianCoord& position_;
    const DirectionVector& direction_;
    bool isOutside_[2] = {};  ///< the photon starts farther from the axis than the face
};

bool isPointInPolygon(const CartesianCoord& point, const VMQObject& object) {
    const model::ObjectBoundingBox& box = object.m_bbox;
    // The box is a cheap first test that spares copying the vertices for a point far away.
    if (point.x < box.m_xMin || point.x > box.m_xMax || point.y < box.m_yMin ||
        point.y > box.m_yMax)
        return false;
    qormath::Polygon outline;
    outline.npts = object.m_vertices.size();
    for (const CartesianCoord& vertex : object.m_vertices) {
        outline.x.push_back(vertex.x);
        outline.y.push_back(vertex.y);
    }
    outline.xmin = box.m_xMin;
    outline.xmax = box.m_xMax;
    outline.ymin = box.m_yMin;
    outline.ymax = box.m_yMax;
    return qormath::isPointInsidePolygon(point.x, point.y, outline);
}

ObjectImpact meetObstruction(const VMQObject& object, const CartesianCoord& position,
                             const DirectionVector& direction) {
    const double t = model::distanceToZPlane(position, direction, object.m_bbox.m_zMin);
    const CartesianCoord point = pointAlong(position, direction, t);
    if (t < 0 || !isPointInPolygon(point, object)) return {};
    // A photon on its way up meets the obstruction from below, at its back.
    ObjectImpact impact{direction.z > 0 ? BACK_FACE : FRONT_FACE, t, point};
    impact.flatFaceImpact = true;
    return impact;
}

}  // namespace

// Solves a t^2 + 2 b t + c = 0 for the first distance that isn't negative, or returns -1 if there
// is none. A start exactly on the surface gives 0, so callers must leave out a foil that the
// photon has just left.
double firstCrossing(double a, double b, double c, double z, double dz) {
    if (c == 0) return 0;
    const double discriminant = b * b - a * c;
    // This form of the solution keeps its digits where a is next to nothing: for a line that nearly
    // follows the surface.
    const double q = -(b + std::copysign(std::sqrt(discriminant), b));
    // The negation also catches a discriminant that isn't a number. With q at 0 both a and b are
    // 0, and a line that keeps its distance from the surface never meets it.
    if (!(discriminant >= 0) || q == 0) return -1;
    // For a = 1, b = -5, c = 9 the root is 4 and q is 9, which gives the distances 9 and 1. The
    // braces make minmax return values; with two plain arguments it would return references to
    // temporaries that are gone.
    const auto [near, far] = std::minmax({q / a, c / q});
    if (far < 0) return -1;
    if (near < 0) return far;
    // The squared equation also describes a cone's mirror image below its apex. From height 10
    // with dz = -1, a crossing at 12 is at height -2 and doesn't count.
    if (z + near * dz >= 0) return near;
    return z + far * dz >= 0 ? far : -1;
}

ObjectImpact getPhotonObjectImpactCoords(const VMQObject& object, const CartesianCoord& position,
                                         const DirectionVector& direction) {
    if (object.m_objectType == model::OBSTRUCTION)
        return meetObstruction(object, position, direction);
    // A foil without a shape isn't there.
    if (object.m_geometryType == model::FLAT) return {};
    return FoilIntercept(object, position, direction).find();
}

// The normal has length 1 and points away from the material: towards the axis at the front, away
// from it at the back. The point must not lie on the axis, as its radius is a divisor.
DirectionVector getSurfaceNormal(const VMQObject& foil, int face, const CartesianCoord& point) {
    const SideFace side = sideFace(foil, face);
    const double outwards = face == BACK_FACE ? 1 : -1;
    const double radius = std::hypot(point.x, point.y);
    const double steepness = side.isCylinder ? 1 : side.steepness;
    const double length = side.isCylinder ? 1 : std::sqrt(steepness + 1);
    // For a cone of steepness 3 the part across the axis is 1.732 / 2 = 0.866 and the part along
    // it 0.5, which together have length 1. A cylinder's normal has no part along the axis.
    const double across = outwards * std::sqrt(steepness) / length;
    return {across * point.x / radius, across * point.y / radius,
            side.isCylinder ? 0 : -outwards / length};
}

}  // namespace engine
