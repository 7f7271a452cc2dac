/*
 * Computes axis-parallel boxes around foils and other objects. A foil's box starts from its eight
 * corners and grows where the arc bulges beyond them. For misaligned objects the corners of the
 * untransformed box are moved and boxed again, which gives a box that may be larger than the
 * object needs but still holds it.
 */
#include "boxes.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "geometry.h"

namespace model {
namespace {

void include(const CartesianCoord& point, ObjectBoundingBox& box) {
    box.m_xMin = std::min(box.m_xMin, point.x);
    box.m_xMax = std::max(box.m_xMax, point.x);
    box.m_yMin = std::min(box.m_yMin, point.y);
    box.m_yMax = std::max(box.m_yMax, point.y);
    box.m_zMin = std::min(box.m_zMin, point.z);
    box.m_zMax = std::max(box.m_zMax, point.z);
}

}  // namespace

std::vector<CartesianCoord> foilCorners(const VMQObject& foil) {
    const auto& geometry = foil.m_geometry;
    // Each edge pairs a height with its inner and outer radius, the lower edge first, as callers
    // may rely on the order of the corners.
    const struct {
        double z, inner, outer;
    } edges[] = {{geometry[1], geometry[3], geometry[4]}, {geometry[0], geometry[9], geometry[10]}};
    std::vector<CartesianCoord> corners;
    for (const auto& [z, inner, outer] : edges)
        for (const double angle : {std::fabs(foil.m_angles[0]), std::fabs(foil.m_angles[1])})
            for (const double radius : {inner, outer})
                corners.push_back({radius * std::cos(angle), radius * std::sin(angle), z});
    return corners;
}

ObjectBoundingBox sectorBoundingBox(const VMQObject& foil) {
    ObjectBoundingBox box = pointListBoundingBox(foilCorners(foil));
    const double start = std::fabs(foil.m_angles[0]), end = std::fabs(foil.m_angles[1]);
    // The larger outer radius of the two edges is used, so a foil that widens to either end stays
    // inside its box.
    const double radius = std::max(foil.m_geometry[4], foil.m_geometry[10]);
    // A foil bulges out of its corners' box on each half-axis that it crosses.
    const double quarter = std::numbers::pi / 2;
    // The tips take a height that the box already has, so that they widen it in x and y only.
    const CartesianCoord tips[] = {{radius, 0, box.m_zMin},
                                   {0, radius, box.m_zMin},
                                   {-radius, 0, box.m_zMin},
                                   {0, -radius, box.m_zMin}};
    // Counts the half-axes in quarter turns. From 80 to 200 degrees the loop starts at 1 and ends
    // at 2, adding the tips at 90 and 180 degrees. The remainder serves foils that run past a full
    // turn: 450 degrees is axis 5 and has the tip of axis 1.
    for (int axis = std::ceil(start / quarter); axis * quarter <= end; ++axis)
        include(tips[axis % 4], box);
    return box;
}

ObjectBoundingBox pointListBoundingBox(const std::vector<CartesianCoord>& points) {
    // An empty list has no box, and at() throws for it.
    const CartesianCoord& first = points.at(0);
    // Starting from a point of the list, not from zeros, keeps the origin out of a box that lies
    // away from it.
    ObjectBoundingBox box{first.x, first.x, first.y, first.y, first.z, first.z};
    for (const CartesianCoord& point : points) include(point, box);
    return box;
}

std::vector<CartesianCoord> boxCorners(const ObjectBoundingBox& box) {
    std::vector<CartesianCoord> corners;
    for (const double z : {box.m_zMin, box.m_zMax})
        for (const double y : {box.m_yMin, box.m_yMax})
            for (const double x : {box.m_xMin, box.m_xMax}) corners.push_back({x, y, z});
    return corners;
}

void telescopeFrameBoxes(const Transforms& transforms, std::vector<VMQObject>& objects) {
    for (size_t i = 0; i < objects.size(); ++i) {
        VMQObject& object = objects[i];
        // Without transforms the box is taken over unchanged and the radial limits stay as they
        // are.
        object.m_bboxTelescope = object.m_bbox;
        if (!transforms.m_doTransforms) continue;
        double displacement = 0;
        std::vector<CartesianCoord> corners = boxCorners(object.m_bbox);
        for (CartesianCoord& corner : corners) {
            // Transforms and objects share their index, so m_forward needs an entry for each
            // object.
            const CartesianCoord moved = applyVMQTransform(transforms.m_forward[i], corner);
            // Keeps the largest sideways move of the eight corners; a shift of 3 in x and 4 in y
            // counts as 5. Moves along z don't affect a radius.
            displacement =
                std::max(displacement, std::hypot(moved.x - corner.x, moved.y - corner.y));
            corner = moved;
        }
        object.m_bboxTelescope = pointListBoundingBox(corners);
        // The limits are changed in place, so a second call would widen them again.
        object.m_innerLimit -= displacement;
        object.m_outerLimit += displacement;
    }
}

}  // namespace model
