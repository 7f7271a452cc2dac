/*
 * Builds the movements that take each object from its nominal place to where it stands, and their
 * inverses. A transform is twelve numbers: three rows of a rotation matrix, then the shift that is
 * added after the rotation. Small shifts and rotations are chained by composeTransforms, in list
 * order. A foil first turns about its own pivot and is then placed with its segment; other objects
 * are only shifted.
 */
#include "transforms.h"

#include <cmath>

namespace model {
namespace {

Transform shift(double x, double y, double z) { return {1, 0, 0, 0, 1, 0, 0, 0, 1, x, y, z}; }

Transform aboutX(double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    return {1, 0, 0, 0, c, -s, 0, s, c, 0, 0, 0};
}
Transform aboutY(double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    return {c, 0, s, 0, 1, 0, -s, 0, c, 0, 0, 0};
}
Transform aboutZ(double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    return {c, -s, 0, s, c, 0, 0, 0, 1, 0, 0, 0};
}

// The signs of both angles are dropped before the mean is taken: 0 and 1.2 give 0.6.
double midAzimuth(const VMQObject& foil) {
    return (std::fabs(foil.m_angles[0]) + std::fabs(foil.m_angles[1])) / 2;
}

/// Tilt and twist of a foil about the point at its middle azimuth that the pivot tells.
Transform turnAboutPivot(const VMQObject& foil, double pivot) {
    const double azimuth = midAzimuth(foil);
    // A pivot of 0 gives the height m_geometry[1], 1 gives m_geometry[0] and 0.5 the middle.
    const double height = (foil.m_geometry[0] - foil.m_geometry[1]) * pivot;
    // A cylinder's slope is so steep that its radius doesn't change.
    const double radius =
        (foil.m_geometry[3] + foil.m_geometry[4]) / 2 + height / foil.m_slopes.m_innerSlope;
    const double z = foil.m_geometry[1] + height;
    // The first three steps bring the pivot point to the origin with its azimuth along +x, the
    // last three undo them. In between, the turn about y tilts the foil and the turn about z
    // twists it. Both values are in arcsec, and a positive tilt moves points above the pivot
    // inwards.
    return composeTransforms({shift(0, 0, -z), aboutZ(-azimuth), shift(-radius, 0, 0),
                              aboutY(-foil.m_misalignValues[1] * singleRadiansPerArcsec),
                              aboutZ(-foil.m_misalignValues[2] * singleRadiansPerArcsec),
                              shift(radius, 0, 0), aboutZ(azimuth), shift(0, 0, z)});
}

Transform placement(const VMQObject& foil, double pivotZ) {
    const auto& [outwards, tilt, twist, x, y, z, turnX, turnY, turnZ] = foil.m_misalignValues;
    const double azimuth = midAzimuth(foil);
    // The shift comes first, so the turns about the axis point at pivotZ move it too. Unlike tilt
    // and twist, turnX, turnY and turnZ are used as radians.
    return composeTransforms({shift(x + std::cos(azimuth) * outwards + foil.m_xShift,
                                    y + std::sin(azimuth) * outwards + foil.m_yShift, z),
                              shift(0, 0, -pivotZ), aboutX(turnX), aboutY(turnY), aboutZ(turnZ),
                              shift(0, 0, pivotZ)});
}

}  // namespace

Transform composeTransforms(const std::vector<Transform>& steps) {
    Transform net = shift(0, 0, 0);
    for (const Transform& step : steps) {
        // The copy is needed because net is overwritten while its old rows are still read. An
        // empty list gives the identity.
        const Transform before = net;
        for (int row = 0; row < 3; ++row) {
            const double* turn = &step[3 * row];
            for (int column = 0; column < 3; ++column)
                net[3 * row + column] = turn[0] * before[column] + turn[1] * before[3 + column] +
                                        turn[2] * before[6 + column];
            net[9 + row] =
                turn[0] * before[9] + turn[1] * before[10] + turn[2] * before[11] + step[9 + row];
        }
    }
    return net;
}

Transform invert(const Transform& t) {
    // The transpose undoes a rotation only, so a transform must not scale or shear. The shift was
    // added last and is therefore taken off first.
    const Transform turnBack{t[0], t[3], t[6], t[1], t[4], t[7], t[2], t[5], t[8], 0, 0, 0};
    return composeTransforms({shift(-t[9], -t[10], -t[11]), turnBack});
}

void setupVMQTransform(const std::vector<VMQObject>& objects, double pivotZ,
                       const Misalignment& misalign, Transforms& transforms) {
    for (const VMQObject& object : objects) {
        const bool isFoil = object.m_objectType == FOIL;
        const Transform place =
            isFoil ? placement(object, pivotZ) : shift(object.m_xShift, object.m_yShift, 0);
        // The foil turns about its pivot before it is placed, since the pivot is computed from its
        // nominal geometry.
        const Transform forward =
            isFoil ? composeTransforms(
                         {turnAboutPivot(object, misalign.m_tiltPivot[object.m_part]), place})
                   : place;
        // The three lists grow together, so an object's index fits them only if they were empty
        // before.
        transforms.m_forward.push_back(forward);
        transforms.m_inverse.push_back(invert(forward));
        transforms.m_inversePlacement.push_back(invert(place));
    }
}

}  // namespace model
