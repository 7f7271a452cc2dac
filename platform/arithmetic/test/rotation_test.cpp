/*
 * Tests vector products, the three forms of a turn and the chaining of turns and of plane
 * transforms. The turns are quarter and half ones, whose results are whole numbers that can be
 * worked out by hand.
 */
#include "rotation.h"

#include <gmock/gmock.h>

#include <numbers>

#include "plane.h"

using rotation::EulerAngles, rotation::Quaternion, vector3::Vector;

namespace {

constexpr double quarter = std::numbers::pi / 2;

// The tolerance is absolute and leaves room for only a few rounding errors in coordinates of this
// size.
MATCHER_P(IsNear, expected, "") {
    *result_listener << arg.x << ", " << arg.y << ", " << arg.z;
    return length(arg - expected) < 1e-15;
}

}  // namespace

TEST(Vector3, ProductsFollowTheRightHand) {
    const Vector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1}, v{3, 4, 12};
    EXPECT_EQ(cross(x, y), z);
    EXPECT_EQ(cross(y, z), x);
    EXPECT_EQ(cross(z, x), y);
    EXPECT_EQ(dot(v, 2 * x - y + z / 2), 8);
    EXPECT_THAT(unit(v), IsNear(v / 13));
}

// After a quarter turn about y the new z axis is the old x axis and the new x axis is the old z
// axis reversed, so (1, 2, 3) becomes (-3, 2, 1).
TEST(Rotation, GivesCoordinatesInTheNewFrame) {
    const struct {
        const char* what;
        EulerAngles angles;
        Vector expected;  ///< of (1, 2, 3)
    } cases[] = {{"about z", {quarter, 0, 0}, {2, -1, 3}},
                 {"about y", {0, quarter, 0}, {-3, 2, 1}},
                 {"about z, then the new y", {quarter, quarter, 0}, {-3, -1, 2}},
                 {"about all three", {quarter, quarter, quarter}, {-1, 3, 2}},
                 {"upside down", {0, 2 * quarter, 0}, {-1, 2, -3}}};
    const Vector v{1, 2, 3};
    for (const auto& [what, angles, expected] : cases) {
        const Quaternion quaternion = toQuaternion(angles);
        EXPECT_THAT(toMatrix(angles) * v, IsNear(expected)) << what;
        EXPECT_THAT(toMatrix(quaternion) * v, IsNear(expected)) << what;
        // Angles are compared by what they do to v, because different triples can mean the same
        // turn.
        EXPECT_THAT(toMatrix(toEulerAngles(quaternion)) * v, IsNear(expected)) << what;
        EXPECT_THAT(toMatrix(quaternion.inverse()) * expected, IsNear(v)) << what;
        EXPECT_THAT(toMatrix(quaternion).inverse() * expected, IsNear(v)) << what;
    }
}

// About z first, (1, 2, 3) becomes (2, -1, 3) and then (-3, -1, 2), as for the angles above.
TEST(Rotation, FollowsAnother) {
    const Quaternion aboutZ = toQuaternion(EulerAngles{quarter, 0, 0});
    const Quaternion aboutY = toQuaternion(EulerAngles{0, quarter, 0});
    const Vector v{1, 2, 3}, aboutZFirst{-3, -1, 2}, aboutYFirst{2, 3, 1};
    EXPECT_THAT(toMatrix(aboutZ.then(aboutY)) * v, IsNear(aboutZFirst));
    EXPECT_THAT(toMatrix(aboutY.then(aboutZ)) * v, IsNear(aboutYFirst));
}

// Here the point turns, not the frame: shifted to (13, 1), it goes to (-1, 13).
TEST(PlaneTransform, FollowsAnother) {
    const plane::Transform shift = plane::translation(10, 0), stretch = plane::scaling(2, 3);
    const plane::Transform turn = plane::rotation({.cosine = 0, .sine = 1});
    EXPECT_EQ(shift.then(turn)({3, 1}), (plane::Vector{-1, 13}));
    EXPECT_EQ(turn.then(shift)({3, 1}), (plane::Vector{9, 3}));
    EXPECT_EQ(stretch.then(turn).then(shift)({3, 1}), (plane::Vector{7, 6}));
}
