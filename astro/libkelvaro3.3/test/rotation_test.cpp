/*
 * Checks the conversions between Euler angles, rotation matrices and quaternions, and what they do
 * to vectors and polar positions. Small helpers turn each form into a matrix, and most comparisons
 * are made between matrices, since different angles or quaternions can mean the same rotation.
 * Expected values come from sines and cosines written out, or from a second route through the
 * library. Degenerate input, such as a zero axis or parallel directions, has to give an error
 * status. The last test solves Kepler's equation.
 */
#include <cmath>

#include "records.h"

namespace {

constexpr double pi = M_PI;

AtRotMat matrix(const AtEuler& ea) {
    AtRotMat rm;
    atEulerToRM(&ea, &rm);
    return rm;
}

AtRotMat matrix(const AtQuat& q) {
    AtRotMat rm;
    atQuatToRM(&q, &rm);
    return rm;
}

// The axis may have any length but zero; the angle is in radians.
AtRotMat turn(const AtVect& axis, double angle) {
    AtRotMat rm;
    EXPECT_EQ(atSetRotMat(&axis, angle, &rm), 0);
    return rm;
}

// The result applies first, then second.
AtRotMat product(const AtRotMat& first, const AtRotMat& second) {
    AtRotMat both;
    atRMProd(&first, &second, &both);
    return both;
}

const AtRotMat identity{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

TEST(Rotation, MatrixTurnsTheFrame) {
    // The frame turns and the vector stays: after a turn around z the old x axis has the
    // coordinates (c, -s, 0). The axes have lengths 5, 3 and 2 to show that only their direction
    // counts.
    const double c = std::cos(0.4), s = std::sin(0.4);
    EXPECT_THAT(turn({0, 0, 5}, 0.4),
                MatrixNear(AtRotMat{{{c, s, 0}, {-s, c, 0}, {0, 0, 1}}}, 1e-15));
    EXPECT_THAT(turn({0, 3, 0}, 0.4),
                MatrixNear(AtRotMat{{{c, 0, -s}, {0, 1, 0}, {s, 0, c}}}, 1e-15));
    EXPECT_THAT(turn({2, 0, 0}, 0.4),
                MatrixNear(AtRotMat{{{1, 0, 0}, {0, c, s}, {0, -s, c}}}, 1e-15));
    const AtVect zero{0, 0, 0};
    // Filled beforehand, so that a write despite the refusal would show.
    AtRotMat rm = identity;
    EXPECT_EQ(atSetRotMat(&zero, 1, &rm), -1);
    EXPECT_THAT(rm, MatrixNear(identity, 0));
}

TEST(Rotation, EulerAnglesAreTurnsAroundZYZ) {
    const AtVect y{0, 1, 0}, z{0, 0, 1};
    const AtEuler ea{0.3, 1.1, -0.7};
    // Each later turn is around an axis of the frame that the earlier ones have already moved.
    EXPECT_THAT(
        matrix(ea),
        MatrixNear(product(product(turn(z, ea.phi), turn(y, ea.theta)), turn(z, ea.psi)), 1e-15));
}

TEST(Rotation, EulerAnglesOfAMatrix) {
    // Angles are expected from 0 to below a whole turn. With the z axis kept, phi and psi turn
    // around the same axis and only their sum is known: 0.3 + 0.2 = 0.5 goes to phi and psi is 0.
    // With it reversed only the difference remains, 0.3 - 0.2 = 0.1. Adding a whole turn to -1e-17
    // would round to exactly 2 pi, so 0 is expected there.
    const struct {
        const char* name;
        AtEuler from, expected;
        double tolerance;
    } cases[] = {
        {"identity", {0, 0, 0}, {0, 0, 0}, 0},
        {"negative angles", {-0.5, 1, -0.25}, {2 * pi - 0.5, 1, 2 * pi - 0.25}, 1e-14},
        {"z axis nearly kept", {0.3, 1e-7, 0.2}, {0.5, 0, 0}, 1e-13},
        {"z axis reversed", {0.3, pi, 0.2}, {0.1, pi, 0}, 1e-13},
        {"angles barely below zero", {-1e-17, 1, -1e-17}, {0, 1, 0}, 1e-14},
    };
    for (const auto& [name, from, expected, tolerance] : cases) {
        const AtRotMat rm = matrix(from);
        AtEuler ea;
        EXPECT_EQ(atRMToEuler(&rm, &ea), 0) << name;
        EXPECT_NEAR(ea.phi, expected.phi, tolerance) << name;
        EXPECT_NEAR(ea.theta, expected.theta, tolerance) << name;
        EXPECT_NEAR(ea.psi, expected.psi, tolerance) << name;
    }
}

TEST(Rotation, EulerAnglesThatNoRotationLeavesOpen) {
    // The sevens show which angles are written before the failure.
    AtEuler ea{7, 7, 7};
    // The third row gives phi and the third column psi. Here both have zeros beside the 0.5, which
    // no rotation has, so the conversion stops at phi and psi keeps its 7.
    const AtRotMat noPhi{{{1, 0, 0}, {0, 1, 0}, {0, 0, 0.5}}};
    EXPECT_EQ(atRMToEuler(&noPhi, &ea), -2);
    EXPECT_EQ(ea.phi, 0);
    EXPECT_EQ(ea.psi, 7);
    // Now the row gives phi = atan2(-1, 0) = -pi/2, and only psi is left undetermined. The failure
    // leaves phi negative, not moved up by a whole turn.
    const AtRotMat noPsi{{{1, 0, 0}, {0, 1, 0}, {0, -1, 0.5}}};
    EXPECT_EQ(atRMToEuler(&noPsi, &ea), -2);
    EXPECT_EQ(ea.phi, -pi / 2);
    EXPECT_EQ(ea.psi, 0);
}

TEST(Rotation, QuaternionAndMatrixAgreeWhicheverComponentIsLargest) {
    const double half = 0.05, c = std::cos(half), s = std::sin(half);
    // q and -q give the same matrix, so the signs can be compared only because each case has its
    // largest component positive. In the last four each component in turn is the largest, as c is
    // nearly 1; 0.6 and 0.8 keep the length at 1.
    const AtQuat cases[] = {{0, 0, 0, 1},
                            {1, 0, 0, 0},
                            {0, 1, 0, 0},
                            {0, 0, 1, 0},
                            {c, 0.6 * s, 0, 0.8 * s},
                            {0.6 * s, c, 0.8 * s, 0},
                            {0, 0.6 * s, c, -0.8 * s},
                            {0.6 * s, 0, -0.8 * s, c}};
    for (const AtQuat& q : cases) {
        const AtRotMat rm = matrix(q);
        AtQuat back;
        atRMToQuat(&rm, &back);
        EXPECT_NEAR(back.q0, q.q0, 1e-15);
        EXPECT_NEAR(back.q1, q.q1, 1e-15);
        EXPECT_NEAR(back.q2, q.q2, 1e-15);
        EXPECT_NEAR(back.q3, q.q3, 1e-15);
    }
    // The elements are quadratic in the components and are not normalized: length 2 gives 4 times
    // the identity.
    EXPECT_THAT(matrix(AtQuat{0, 0, 0, 2}),
                MatrixNear(AtRotMat{{{4, 0, 0}, {0, 4, 0}, {0, 0, 4}}}, 0));
    // The vector part is the unit axis times the sine of half the angle, and q3 is the cosine: (3,
    // 4, 0) / 5 and 0.4 / 2.
    EXPECT_THAT(matrix(AtQuat{0.6 * std::sin(0.2), 0.8 * std::sin(0.2), 0, std::cos(0.2)}),
                MatrixNear(turn({3, 4, 0}, 0.4), 1e-15));
}

TEST(Rotation, ProductsApplyTheFirstTurnFirst) {
    const AtEuler first{0.3, 1.1, 2}, second{4, 0.2, 5};
    AtQuat q1, q2, both;
    atEulerToQuat(&first, &q1);
    atEulerToQuat(&second, &q2);
    // The quaternion product takes its factors in the same order as the matrix product.
    atQuatProd(&q1, &q2, &both);
    const AtRotMat rm1 = matrix(first), rm2 = matrix(second), rm = product(rm1, rm2);
    EXPECT_THAT(matrix(both), MatrixNear(rm, 1e-15));
    const AtVect x{1, -2, 3};
    AtVect between, stepwise, atOnce;
    atRotVect(&rm1, &x, &between);
    atRotVect(&rm2, &between, &stepwise);
    atRotVect(&rm, &x, &atOnce);
    EXPECT_THAT(atOnce, VectorNear(stepwise, 1e-14));
    AtRotMat inverse;
    atInvRotMat(&rm, &inverse);
    // The tolerance holds only for a true rotation, whose inverse is its transpose.
    EXPECT_THAT(product(rm, inverse), MatrixNear(identity, 1e-15));
}

TEST(Rotation, CheckRebuildsOnlyWhatIsNoRotation) {
    const AtRotMat exact = matrix(AtEuler{0.3, 1.1, 2});
    AtRotMat rm = exact;
    EXPECT_EQ(atRMCheck(&rm), 0);
    EXPECT_THAT(rm, MatrixNear(exact, 0));
    // Stretches every element by a tenth of a percent, enough to be noticed. The repaired matrix
    // has to pass the next check unchanged in status.
    for (auto& row : rm.elem)
        for (double& element : row) element *= 1.001;
    EXPECT_EQ(atRMCheck(&rm), -2);
    EXPECT_THAT(rm, MatrixNear(exact, 1e-3));
    EXPECT_EQ(atRMCheck(&rm), 0);
}

TEST(Rotation, PolarFormsInTheNewFrame) {
    const AtEuler ea{0.3, 1.1, 2};
    const AtPolVect cases[] = {{1, 0.4, 0.5}, {1, 4, -1.2}, {1, 0.3, 0.1}, {1, 0.3, -1.4}};
    for (const AtPolVect& p : cases) {
        // The 7 shows that atRotEuler2 leaves r alone.
        AtPolVect q, mirrored{7, 0, 0};
        atRotPVect(&ea, &p, &q);
        AtVect x, y;
        atPolToVect(&p, &x);
        const AtRotMat rm = matrix(ea);
        atRotVect(&rm, &x, &y);
        AtVect back;
        atPolToVect(&q, &back);
        // Compared as vectors, so the choice of longitude range does not matter.
        EXPECT_THAT(back, VectorNear(y, 1e-15));

        // With a = q.lon + psi, the plain rotation gives a - psi, while this one gives pi - a -
        // psi. The latitude is the same in both.
        atRotEuler2(&ea, &p, &mirrored);
        EXPECT_EQ(mirrored.r, 7);
        EXPECT_NEAR(mirrored.lat, q.lat, 1e-14);
        // q.lon is a - psi.
        EXPECT_THAT(mirrored.lon, AngleNear(pi - (q.lon + ea.psi) - ea.psi, 1e-13));
    }
}

TEST(Rotation, MirroredLongitudesWithoutATurn) {
    const AtEuler none{0, 0, 0};
    // Without a turn the longitude becomes pi - lon, moved into one positive turn: 4 gives pi - 4,
    // about -0.86, and so 3 pi - 4.
    const double cases[][2] = {{0, pi}, {1, pi - 1}, {4, 3 * pi - 4}, {pi, 0}};
    for (const auto& [lon, expected] : cases) {
        const AtPolVect p{1, lon, 0.2};
        AtPolVect q{};
        atRotEuler2(&none, &p, &q);
        EXPECT_NEAR(q.lon, expected, 1e-15) << lon;
        EXPECT_NEAR(q.lat, 0.2, 1e-15) << lon;
    }
    // A pole has no longitude of its own; 0 is expected, whatever went in.
    const AtPolVect pole{1, 3, -pi / 2};
    AtPolVect q{};
    atRotEuler2(&none, &pole, &q);
    EXPECT_EQ(q.lon, 0);
    EXPECT_EQ(q.lat, -pi / 2);
}

TEST(Rotation, FrameOfTwoDirections) {
    const AtPolVect z{1, 0.5, 0.7}, y{1, 2, -0.3};
    AtEuler ea;
    atSetEuler(&z, &y, &ea);
    const AtRotMat rm = matrix(ea);
    AtVect zVector, yVector, newZ, newY;
    atPolToVect(&z, &zVector);
    atPolToVect(&y, &yVector);
    atRotVect(&rm, &zVector, &newZ);
    atRotVect(&rm, &yVector, &newY);
    // The first direction becomes the new z axis. The second only has to lie in the half plane of
    // z and positive y, since the two need not be perpendicular.
    EXPECT_THAT(newZ, VectorNear(AtVect{0, 0, 1}, 1e-15));
    EXPECT_NEAR(newY.x, 0, 1e-15);
    EXPECT_GT(newY.y, 0.1);

    // Here the second vector fixes the half plane of positive x instead.
    AtRotMat zx;
    ASSERT_EQ(atSetRotMatZX(&zVector, &yVector, &zx), 0);
    atRotVect(&zx, &zVector, &newZ);
    atRotVect(&zx, &yVector, &newY);
    EXPECT_THAT(newZ, VectorNear(AtVect{0, 0, 1}, 1e-15));
    EXPECT_NEAR(newY.y, 0, 1e-15);
    EXPECT_GT(newY.x, 0.1);
}

TEST(Rotation, NoFrameOfParallelDirections) {
    // Multiples of 0.1, 0.2 and 0.3 are rounded, so their cross product need not vanish exactly,
    // and the factor of about 1e10 requires a threshold relative to the lengths. A zero vector has
    // no direction at all.
    const AtVect cases[][2] = {{{0, 0, 1}, {0, 0, 3}},
                               {{0.1, 0.2, 0.3}, {0.7, 1.4, 2.1}},
                               {{0.1, 0.2, 0.3}, {-1.1e9, -2.2e9, -3.3e9}},
                               {{0, 0, 0}, {1, 0, 0}},
                               {{0, 0, 1}, {0, 0, 0}}};
    for (const auto& [z, x] : cases) {
        AtRotMat rm = identity;
        EXPECT_EQ(atSetRotMatZX(&z, &x, &rm), -1);
        EXPECT_THAT(rm, MatrixNear(identity, 0));
    }
}

TEST(Rotation, InterpolationTakesTheShorterWay) {
    // A quarter turn around z, hence the half angle pi/4.
    const AtQuat q0{0, 0, 0, 1}, right{0, 0, std::sin(pi / 4), std::cos(pi / 4)};
    // The same attitudes as right and q0 with all signs reversed. Interpolating without changing
    // the sign back would go the long way round.
    const AtQuat sameRight{0, 0, -right.q2, -right.q3}, none{0, 0, 0, -1};
    const struct {
        const char* name;
        double t1;
        AtQuat q1;
        double t, angle;
    } cases[] = {
        {"start", 12, right, 10, 0},
        {"half way", 12, right, 11, pi / 4},
        {"end", 12, right, 12, pi / 2},
        {"beyond", 12, right, 14, pi},
        {"half way, other sign", 12, sameRight, 11, pi / 4},
        {"same attitude", 12, none, 11, 0},
        {"no time between", 10, right, 11, 0},
    };
    for (const auto& [name, t1, q1, t, angle] : cases) {
        AtQuat q;
        atInterpolateQuat(10, &q0, t1, &q1, t, &q);
        EXPECT_THAT(matrix(q), MatrixNear(turn({0, 0, 1}, angle), 1e-15)) << name;
    }
    const AtEuler ea0{0.3, 1.1, 2}, ea1{0.5, 0.9, 2.2};
    AtEuler ea;
    atInterpolateEuler(10, &ea0, 12, &ea1, 12, &ea);
    EXPECT_THAT(matrix(ea), MatrixNear(matrix(ea1), 1e-14));
}

TEST(Kepler, SolvesItsEquation) {
    // The equation is M = E - e sin E: 1.0886 - 0.1 * 0.886 = 1. It is odd in M, and without
    // eccentricity E is M itself.
    const double cases[][3] = {
        {1, 0.1, 1.0885977523978936}, {-1, 0.1, -1.0885977523978936}, {0.5, 0, 0.5}, {0, 0.3, 0}};
    for (const auto& [meanAnomaly, eccentricity, expected] : cases) {
        double found = 7;
        EXPECT_EQ(atKepler(meanAnomaly, eccentricity, &found), 0);
        EXPECT_DOUBLE_EQ(found, expected);
    }
    double found = 0;
    // No iteration can converge on NaN, so the solver has to end with a status.
    EXPECT_EQ(atKepler(NAN, 0.1, &found), 10);
}

}  // namespace
