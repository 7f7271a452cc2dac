/*
 * Sends single photons through small made-up telescopes and compares their events and points with
 * geometry worked out by hand or with a second trace, or the shares of 20000 photons with the
 * probabilities in the tables. A test completes a TestTelescope plan, builds a TracedTelescope
 * from it and only then alters tables, housings or the central object, which belong to the built
 * telescope. Paths are judged mainly by their codes of event, target and side.
 */
#include "raytracer.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <map>

#include "libqorgen_1.0/qorrandom.h"
#include "model/geometry.h"
#include "tracedtelescope.h"

using engine::PathCode, engine::PhotonPath;
namespace pathcode = engine::pathcode;
using model::applyVMQTransform, model::CartesianCoord;
using testing::ElementsAre;

namespace {

class RayTracing : public testing::Test {
protected:
    RayTracing() { qorgen::seedRandom(1); }
};

// Row 0 is the start, not an event, and numInteractions is the index of the last event, hence the
// 1 added at both ends: numInteractions = 3 gives rows 1 to 3.
std::vector<PathCode> events(const PhotonPath& path) {
    return {path.pathCode.begin() + 1, path.pathCode.begin() + path.numInteractions + 1};
}

constexpr PathCode primaryReflects{2, 6, 2}, secondaryReflects{2, 7, 2}, arrives{1, 1, 1};

void setAll(model::vector2Ddbl& table, double value) {
    for (model::vector1Ddbl& row : table) std::fill(row.begin(), row.end(), value);
}

/// Foils let pass what the tables say, with an attenuation per mm of their substrate.
void letPass(TracedTelescope& traced, double attenuation) {
    for (model::VMQObject& object : traced.telescope.m_objects) object.m_doTransmission = true;
    setAll(traced.surfaces.m_remappedRoughTauPermm, attenuation);
}

void expectNear(const CartesianCoord& a, const CartesianCoord& b, const std::string& what) {
    EXPECT_NEAR(a.x, b.x, 1e-9) << what;
    EXPECT_NEAR(a.y, b.y, 1e-9) << what;
    EXPECT_NEAR(a.z, b.z, 1e-9) << what;
}

}  // namespace

TEST_F(RayTracing, TwoReflectionsLeadToTheFocus) {
    const double radius = 60, junction = TestTelescope::focalLength;
    TracedTelescope traced(TestTelescope({radius}));
    // The primary slopes by alpha and turns the photon by 2 alpha. The secondary slopes by 3
    // alpha, so it is met at alpha again and brings the turn to 4 alpha. As tan(4 alpha) = radius
    // / junction, a ray from radius 60 at the junction crosses the axis at z = 0.
    const double alpha = std::atan(radius / junction) / 4, beta = 3 * alpha, azimuth = 0.7;
    for (const double start : {60.05, 60.13, 60.25}) {
        const PhotonPath path = traced.trace(start * std::cos(azimuth), start * std::sin(azimuth));
        ASSERT_THAT(events(path), ElementsAre(primaryReflects, secondaryReflects, arrives));
        EXPECT_NEAR(path.pathIncidentAngle[1], alpha, 1e-12);
        EXPECT_NEAR(path.pathIncidentAngle[2], beta - 2 * alpha, 1e-12);

        // Straight lines in the plane of the axis and the photon.
        const double hit = junction + (start - radius) / std::tan(alpha);
        // The numerator is the photon's distance from the shell's radius at the junction. The
        // secondary closes that gap by tan(3 alpha) - tan(2 alpha) per mm of fall. Numerator and
        // denominator are both negative.
        const double fall = (start - radius - (hit - junction) * std::tan(2 * alpha)) /
                            (std::tan(2 * alpha) - std::tan(beta));
        const double secondZ = junction - fall, secondR = radius - fall * std::tan(beta);
        const double finalR = secondR - secondZ * std::tan(2 * (beta - alpha));
        expectNear(path.pathCoords[2],
                   {secondR * std::cos(azimuth), secondR * std::sin(azimuth), secondZ}, "second");
        expectNear(path.finalPhotonPos, {finalR * std::cos(azimuth), finalR * std::sin(azimuth), 0},
                   "focus");
        EXPECT_NEAR(path.finalPhotonDir.z, -std::cos(2 * (beta - alpha)), 1e-12);
    }
}

// Displaced by more than the gaps between shells, so that no foil stands where it should.
TEST_F(RayTracing, PathMovesWithTheTelescope) {
    TestTelescope plan({60, 60.4, 60.8, 61.2});
    TracedTelescope still(plan);
    plan.displacement = {0.8, -0.5, 2, 1, -2, 30};
    TracedTelescope moved(plan);
    const model::Transform& shift = moved.telescope.m_transforms.m_forward[0];
    int reflected = 0;
    for (double azimuth = 0.05; azimuth < 6.28; azimuth += 0.1) {
        const CartesianCoord start{60.9 * std::cos(azimuth), 60.9 * std::sin(azimuth), 5710};
        const model::DirectionVector direction = model::getDirectionFromAngles(3.1408, azimuth / 2);
        const PhotonPath a = still.trace(start, direction);
        const PhotonPath b =
            moved.trace(applyVMQTransform(shift, start), applyVMQTransform(shift, direction));
        ASSERT_EQ(events(a), events(b)) << azimuth;
        // The last row is left out: the results plane is a fixed level z, which a tilted telescope
        // doesn't carry along.
        for (int row = 1; row < a.numInteractions; ++row, ++reflected)
            expectNear(applyVMQTransform(shift, a.pathCoords[row]), b.pathCoords[row],
                       "row " + std::to_string(row) + " at " + std::to_string(azimuth));
    }
    // Of the 63 photons enough must meet something, or the comparison above would pass without
    // having compared a point.
    EXPECT_GT(reflected, 60);
}

TEST_F(RayTracing, PathTurnsFromSegmentToSegment) {
    TracedTelescope traced(TestTelescope({60, 61}));
    const PhotonPath first = traced.trace(60.9, 5, 0.001, 0.3);
    // acos(0) is a quarter turn, which takes (x, y) to (-y, x). The last row counts here, since a
    // turn about the axis leaves the results plane in place.
    const PhotonPath turned = traced.trace(-5, 60.9, 0.001, 0.3 + std::acos(0));
    ASSERT_EQ(events(first), events(turned));
    ASSERT_GT(first.numInteractions, 1);
    for (int row = 1; row <= first.numInteractions; ++row) {
        const CartesianCoord& point = first.pathCoords[row];
        expectNear({-point.y, point.x, point.z}, turned.pathCoords[row], std::to_string(row));
    }
}

TEST_F(RayTracing, SurfacesDecideByTheirTables) {
    TracedTelescope traced(TestTelescope({60}));
    letPass(traced, 0);
    setAll(traced.surfaces.m_remappedFrontRefl[0], 0.5);
    // The copy only gives the transmission table its shape; the next line overwrites the values of
    // energy 0. What is neither reflected nor transmitted, 1 - 0.5 - 0.3 = 0.2, ends at the foil.
    traced.surfaces.m_remappedFrontTran = traced.surfaces.m_remappedFrontRefl;
    setAll(traced.surfaces.m_remappedFrontTran[0], 0.3);
    std::map<int, int> counts;
    const int photons = 20000;
    for (int i = 0; i < photons; ++i) ++counts[traced.trace(60.1, 1).pathCode[1][0]];
    // The standard deviation is at most sqrt(0.25 / 20000) = 0.0035, so the tolerance is over four
    // of them.
    EXPECT_NEAR(1. * counts[pathcode::reflected] / photons, 0.5, 0.015);
    EXPECT_NEAR(1. * counts[pathcode::transmitted] / photons, 0.3, 0.015);
    EXPECT_NEAR(1. * counts[pathcode::ended] / photons, 0.2, 0.015);
}

TEST_F(RayTracing, CentralObjectLeavesAnOpening) {
    TracedTelescope traced(TestTelescope({60}));
    traced.telescope.m_general.m_numcentralextobjectparts = 1;
    traced.telescope.m_general.m_centralextobjectradius = 30;
    EXPECT_EQ(lastEvent(traced.trace(0, 29)), arrives);
    EXPECT_EQ(lastEvent(traced.trace(0, 31)), (PathCode{1, 2, 2}));
}

TEST_F(RayTracing, BladesAbsorbAlongThePath) {
    TestTelescope plan({60});
    plan.addBlades();
    TracedTelescope traced(plan);
    const double offaxis = 0.01, attenuation = 0.2;
    letPass(traced, attenuation);
    const double thickness = plan.blades[0].topOutR - plan.blades[0].topInR;
    const double inside = plan.blades[0].topInR - 0.1;
    int passed = 0;
    const int photons = 20000;
    for (int i = 0; i < photons; ++i) {
        // It goes outwards.
        const PathCode code = traced.trace(inside, 0.001, offaxis, std::acos(-1)).pathCode[1];
        ASSERT_EQ(code[1], pathcode::blade);
        passed += code[0] == pathcode::transmitted;
    }
    // At an angle of 0.01 the way through is 1 / sin(0.01), about 100, times the blade's
    // thickness, and absorption follows this length.
    EXPECT_NEAR(1. * passed / photons, std::exp(-attenuation * thickness / std::sin(offaxis)),
                0.015);
}

TEST_F(RayTracing, BladesReflectAtTheAngleOfIncidence) {
    TestTelescope plan({60});
    plan.addBlades();
    plan.bladeReflectivity = 1;
    TracedTelescope traced(plan);
    const PhotonPath path = traced.trace(plan.blades[0].topInR - 0.1, 0, 0.01, std::acos(-1));
    ASSERT_EQ(path.pathCode[1], (PathCode{2, 5, 2}));
    // pathDirs holds the direction of arrival, so the effect of the reflection in row 1 shows up
    // in row 2. At an upright blade only the sideways part changes its sign.
    EXPECT_NEAR(path.pathDirs[1].x, std::sin(0.01), 1e-15);
    EXPECT_NEAR(path.pathDirs[2].x, -std::sin(0.01), 1e-12);
}

TEST_F(RayTracing, GivesUpAfterTooManyEvents) {
    std::vector<double> radii;
    for (int shell = 0; shell < 30; ++shell) radii.push_back(60 + 0.5 * shell);
    // The extra parentheses matter: without them the line would declare a function named traced.
    TracedTelescope traced((TestTelescope(radii)));
    letPass(traced, 0);
    setAll(traced.surfaces.m_remappedFrontRefl[0], 0);
    traced.surfaces.m_remappedFrontTran = traced.surfaces.m_remappedFrontRefl;
    setAll(traced.surfaces.m_remappedFrontTran[0], 1);
    const PhotonPath path = traced.trace(59, 1, 0.3, std::acos(-1));
    // The 30 shells offer more foils than a path has rows. Rows 1 to 18 take the crossings, and
    // row 19, the last, takes the giving up.
    EXPECT_EQ(path.numInteractions, 19);
    EXPECT_EQ(lastEvent(path), (PathCode{9, 9, 9}));
    EXPECT_EQ(path.pathErrorFlag[19], 998);
    EXPECT_FALSE(path.resultsPlaneImpact);
}

TEST_F(RayTracing, EndsAtWhatStandsInTheWay) {
    const double pi = std::acos(-1);
    const std::vector<std::array<double, 2>> plate{{{62, -5}}, {{64, -5}}, {{64, 5}}, {{62, 5}}};
    TestTelescope plan({60});
    // The third lies outside the housings.
    plan.obstructions = {{5800, plate},
                         {5450, plate},
                         {5440, {{65.5, -5}, {70, -5}, {70, 5}, {65.5, 5}}},
                         {5430, {{{0, -62}}, {{2, -62}}, {{2, -64}}}}};
    // Mirrored to negative x, the highest plate no longer hides the one at 5450 from a photon at x
    // = 63.
    for (auto& [x, y] : plan.obstructions[0].outline) x = -x;
    for (TestFoil& foil : plan.mirrors) foil.sCross = foil.eCross = false;
    TracedTelescope traced(plan);
    // The triangle's long side is the line y = -62 - x. At x = 1.9 it lies at -63.9, so y = -62.5
    // is inside; at x = 0.5 it lies at -62.5, so y = -63.5 is outside, although within the
    // bounding box.
    const struct {
        const char* name;
        double x, y, offaxis, roll;
        PathCode end;
    } cases[] = {
        {"the highest obstruction", -63, 0, 0, 0, {1, 8, 1}},
        {"the lowest obstruction", 63, 0, 0, 0, {1, 8, 1}},
        {"nothing beside it", 0, 63, 0, 0, arrives},
        {"a triangle", 1.9, -62.5, 0, 0, {1, 8, 1}},
        {"nothing beside its long side", 0.5, -63.5, 0, 0, arrives},
        {"the foil's edge", 60.35, 1, 0, 0, {1, 6, 3}},
        {"a side wall", 60.1, -0.1, 0.001, -pi / 2, {1, 4, 6}},
        {"no side wall behind the foil", 60.1, -0.25, 0.001, -pi / 2, arrives},
        {"no side wall along its path", 60.1, 1e-13, 0.0001, 0, arrives},
        {"the outer housing on its way out", 64.5, 0.5, 0.004, pi, {1, 3, 6}},
        {"the central hole", 20, 20, 0, 0, arrives},
        {"the inner housing's edge", 55, 0, 0, 0, {1, 2, 2}},
        {"the space around the telescope", 66, 0, 0, 0, {9, 98, 9}},
    };
    for (const auto& [name, x, y, offaxis, roll, end] : cases)
        EXPECT_EQ(lastEvent(traced.trace(x, y, offaxis, roll)), end) << name;
}

// On its way to a foil across the central hole the photon meets the inner housing, then a side
// wall.
TEST_F(RayTracing, TheNearestWallStops) {
    TestTelescope plan({60});
    for (TestFoil& foil : plan.mirrors) foil.sCross = foil.eCross = false;
    TracedTelescope traced(plan);
    traced.telescope.m_housings[model::PRIMARY].m_xShift = -2;
    const PhotonPath path = traced.trace(56, -1, std::atan(116. / 150), 0);
    EXPECT_EQ(lastEvent(path), (PathCode{1, 2, 6}));
    // The shifted wall is (x + 2)^2 + y^2 = 55^2 and the photon keeps y = -1, so x = sqrt(3024) -
    // 2, about 52.99.
    EXPECT_NEAR(path.pathCoords[1].x, std::sqrt(55 * 55 - 1) - 2, 1e-9);
}

// The path starts and ends outside the foil's radii.
TEST_F(RayTracing, FoilsAreMetOnTheWayPastTheAxis) {
    // The radius is 61.9 at the start and would fall to 60.1 at y = 0, after 15 / 0.3 = 50 mm of
    // descent. Comparing the foil with the end points alone would miss the hit.
    TracedTelescope traced(TestTelescope({60}));
    EXPECT_EQ(lastEvent(traced.trace(60.1, -15, std::atan(0.3), -std::acos(0))),
              (PathCode{1, 6, 1}));
}

// The secondary foil reaches up to 5601 mm, past the level at which the primary ones should end.
TEST_F(RayTracing, FoilsAcrossALevelHideNothingBeforeThem) {
    TestTelescope plan({60});
    plan.displacement = {0, 0, 1, 0, 0, 0};
    plan.obstructions = {{5599, {{{59, -5}}, {{60, -5}}, {{60, 5}}, {{59, 5}}}}};
    TracedTelescope traced(plan);
    EXPECT_EQ(lastEvent(traced.trace(59.5, 1)), (PathCode{1, 8, 1}));
}

TEST_F(RayTracing, ShiftedHousingsNarrowTheHole) {
    TracedTelescope traced(TestTelescope({60}));
    auto& housings = traced.telescope.m_housings;
    const PathCode stopped{1, 2, 2};
    // The hole has radius 55. Around a centre at 0.5, x = 54.8 is 54.3 away and passes, while x =
    // -54.8 is 55.3 away and stops. The opposite shift of the primary housing then stops the other
    // side too.
    housings[model::SECONDARY].m_xShift = 0.5;
    EXPECT_EQ(lastEvent(traced.trace(54.8, 0)), arrives);
    EXPECT_EQ(lastEvent(traced.trace(-54.8, 0)), stopped);
    housings[model::PRIMARY].m_xShift = -0.5;
    EXPECT_EQ(lastEvent(traced.trace(54.8, 0)), stopped);
    EXPECT_EQ(lastEvent(traced.trace(-54.8, 0)), stopped);
}

// A photon on a slant has a longer way through them.
TEST_F(RayTracing, ExternalObjectsLetTheirShareThrough) {
    TestTelescope plan({60});
    plan.structures = {{50, 70, 5800, 5810}, {50, 70, 5300, 5310}};
    TracedTelescope traced(plan, [](model::Param& param) {
        param.m_doExtObjects = param.m_doTopExtObjects = param.m_doBottomExtObjects = true;
    });
    traced.surfaces.m_remappedTopExtObjectsTransProb = {{0.25}};
    traced.surfaces.m_remappedBottomExtObjectsTransProb = {{0.64}};
    // The top lets 0.25 ^ 0.5 = 0.5 through and the bottom 0.64 ^ 0.5 = 0.8. So half the photons
    // end on top, 0.5 * 0.2 = 0.1 at the bottom, and 0.4 arrive.
    traced.slantPower = 0.5;
    std::map<int, int> ends;  // by what stopped the photon
    const int photons = 20000;
    for (int i = 0; i < photons; ++i) ++ends[lastEvent(traced.trace(60.1, 1))[1]];
    EXPECT_NEAR(1. * ends[pathcode::topExternalObject] / photons, 0.5, 0.015);
    EXPECT_NEAR(1. * ends[pathcode::bottomExternalObject] / photons, 0.5 * 0.2, 0.015);
    EXPECT_NEAR(1. * ends[pathcode::resultsPlane] / photons, 0.5 * 0.8, 0.015);
}

TEST_F(RayTracing, ExternalObjectsStandAcrossAzimuth0) {
    // Three ways to write the same arc of 20 degrees. At x = 60, y = 9 stands at 8.5 degrees and
    // is covered; y = 12 stands at 11.3 and is not.
    for (const auto& [start, end] : {std::pair(350, 370), {-10, 10}, {350, 10}}) {
        TestTelescope plan({60});
        plan.structures = {{50, 70, 5800, 5810, 1, double(start), double(end)}};
        TracedTelescope traced(plan, [](model::Param& param) {
            param.m_doExtObjects = param.m_doTopExtObjects = true;
        });
        traced.surfaces.m_remappedTopExtObjectsTransProb = {{0}};
        for (const double y : {-9, -1, 1, 9})
            EXPECT_EQ(lastEvent(traced.trace(60, y)), (PathCode{1, 9, 1})) << start << " " << y;
        for (const double y : {-12, 12})
            EXPECT_NE(lastEvent(traced.trace(60, y)), (PathCode{1, 9, 1})) << start << " " << y;
    }
}

TEST_F(RayTracing, FastModeSeesTheFirstMirrorsOnly) {
    TestTelescope plan({60, 62});
    plan.addBlades();
    TracedTelescope traced(plan);
    traced.fastMode = true;
    const PhotonPath path = traced.trace(62.1, 1);
    EXPECT_EQ(path.pathCode[1], primaryReflects);
    // The reflection takes row 1 and the giving up row 2, with no event at a secondary mirror
    // between them.
    EXPECT_EQ(path.numInteractions, 2);
    EXPECT_EQ(lastEvent(path), (PathCode{9, 99, 9}));
    EXPECT_FALSE(path.resultsPlaneImpact);
    // At a radius of 28.3 the photon goes through the central hole, which leads to the results
    // plane in fast mode as well.
    EXPECT_TRUE(traced.trace(20, 20).resultsPlaneImpact);
}
