/*
 * Checks how vmqSetup() and its helpers turn a telescope's description in FITS tables into the
 * objects, grids and transforms of a Telescope. A test changes a TestTelescope and hands it to
 * build(), which writes the tables, sets the parameters and runs the setup. A test that needs the
 * Param afterwards, or several setups from the same files, calls parametersFor() and vmqSetup()
 * itself and keeps the ScratchFolder meanwhile. The last test runs setupTDFSegment() alone.
 */
#include "telescopesetup.h"

#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>
#include <functional>
#include <tuple>

#include "geometry.h"
#include "testdata/testtelescope.h"
#include "testing/scratchfolder.h"

using model::applyVMQTransform, model::CartesianCoord, model::fullTurn, model::Misalignment,
    model::Param, model::PCOL, model::PRIMARY, model::SECONDARY, model::Telescope, model::VMQObject,
    model::vmqSetup;
using testing::DoubleNear;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Pointwise;
using testing::ThrowsMessage;

namespace {

// The files are written here, so changes to the TestTelescope must come before the call.
Param parametersFor(const ScratchFolder& folder, const TestTelescope& telescope) {
    writeTelescope(folder.path(), telescope);
    Param param;
    param.m_mirrorfile = folder / "telescope.fits[MIRROR]";
    param.m_obstructfile =
        telescope.obstructions.empty() ? "NONE" : folder / "obstructions.fits[1]";
    param.m_telescop = "qorvan";
    param.m_instrume = "XRT1";
    param.m_scattermode = param.m_transmode = "none";
    return param;
}

// The change runs after the defaults are set and before the setup, so it can override them; an
// empty function means no change. The Telescope outlives the ScratchFolder object, so it must not
// depend on the files any more.
Telescope build(const TestTelescope& telescope, const std::function<void(Param&)>& change = {},
                const Misalignment& misalign = {}) {
    const ScratchFolder folder;
    Param param = parametersFor(folder, telescope);
    if (change) change(param);
    return vmqSetup(param, {}, misalign);
}

void askForStructures(Param& param) {
    param.m_doExtObjects = param.m_doTopExtObjects = param.m_doBottomExtObjects = true;
}

// The pointers lead into the caller's vector and hold only as long as it isn't resized.
std::vector<TestFoil*> foilsWhere(std::vector<TestFoil>& foils,
                                  const std::function<bool(const TestFoil&)>& fits) {
    std::vector<TestFoil*> found;
    for (TestFoil& foil : foils)
        if (fits(foil)) found.push_back(&foil);
    return found;
}

constexpr double quarter = 1.5707963267948966;

}  // namespace

TEST(TelescopeSetup, ArrangesFoilsBySectorAndShell) {
    TestTelescope plan({60, 62, 64});
    const std::vector<std::array<double, 2>> spoke{{{-70, -1}}, {{70, -1}}, {{70, 1}}, {{-70, 1}}};
    // Given out of order, the planes are sorted by falling height: 5800 and 5790 become objects 0
    // and 1, and 5400 becomes object 2. The foils follow from index 3 on: 2 layers of 4 sectors
    // with 3 shells are 24, so the last is 26.
    plan.obstructions = {{5800, spoke}, {5400, spoke}, {5790, spoke}};
    const Telescope telescope = build(plan);
    ASSERT_EQ(telescope.m_objects.size(), 3 + 2 * 4 * 3);
    EXPECT_EQ(telescope.m_firstMirrorIndex, 3);
    EXPECT_EQ(telescope.m_lastMirrorIndex, 26);
    EXPECT_THAT(telescope.m_obsIndexLow, ElementsAre(0, -1, 2));
    EXPECT_THAT(telescope.m_obsIndexHigh, ElementsAre(1, 0, 2));

    const model::SectorsShells& layout = telescope.m_sectorsShells;
    // Grid indices count from 0, so sector 2 and shell 1 are assembly 3 and shell 2. The grid
    // holds an index into m_objects, or -1 where there is no foil, as for the blades that this
    // plan lacks.
    const int index = layout.m_objectGrid[SECONDARY][2][1];
    const VMQObject& foil = telescope.m_objects.at(index);
    EXPECT_EQ(foil.m_part, SECONDARY);
    EXPECT_EQ(foil.m_assembly, 3);
    EXPECT_EQ(foil.m_shell, 2);
    EXPECT_EQ(layout.m_objectGrid[PCOL][0][0], -1);
    EXPECT_NEAR(foil.m_innerLimit, plan.mirrors[13].botInR, 1e-9);
    EXPECT_NEAR(foil.m_outerLimit, plan.mirrors[13].topOutR, 1e-9);

    EXPECT_EQ(layout.m_zeroSector, 0);
    EXPECT_THAT(layout.m_sectorboundaries,
                ElementsAre(0, quarter, 2 * quarter, 3 * quarter, fullTurn));
    EXPECT_THAT(layout.m_gapradialboundaries,
                ElementsAre(55, plan.mirrors[0].topInR, plan.mirrors[1].topInR,
                            plan.mirrors[2].topInR, 69));
    EXPECT_THAT(telescope.m_zLevels, ElementsAre(5800, 5790, 5600, 5500, 5400));
    EXPECT_FALSE(telescope.m_transforms.m_doTransforms);
}

TEST(TelescopeSetup, SectorAcrossAzimuthZeroHasBothEnds) {
    TestTelescope plan({60});
    // The first sector now runs from 0.1 - quarter to 0.1. Its part below 0 is the same as 0.1 + 3
    // * quarter up to a full turn, so this sector fills both the first and the last of the five
    // intervals.
    for (TestFoil& foil : plan.mirrors) {
        foil.fstart += 0.1 - quarter;
        foil.fend += 0.1 - quarter;
    }
    const Telescope telescope = build(plan);
    EXPECT_EQ(telescope.m_sectorsShells.m_zeroSector, 0);
    EXPECT_THAT(telescope.m_sectorsShells.m_sectorboundaries,
                Pointwise(DoubleNear(1e-6), {0., 0.1, 0.1 + quarter, 0.1 + 2 * quarter,
                                             0.1 + 3 * quarter, fullTurn}));
    // The end at 0.1 is stored a full turn later, which keeps it above the start. The absolute
    // value is needed because the sign bit tells whether photons cross that side.
    EXPECT_GT(std::fabs(telescope.m_objects[0].m_angles[1]), fullTurn);
    EXPECT_DOUBLE_EQ(telescope.m_objects[0].m_bbox.m_xMax, plan.mirrors[0].topOutR);
}

TEST(TelescopeSetup, BoxesEncloseWideFoils) {
    // The ends of an arc don't give its box: a half foil ends at y = 0 on both sides, yet reaches
    // y = radius between them. xMin and yMin are in units of the radius.
    const struct {
        int segments;
        double xMin, yMin;
    } cases[] = {{1, -1, -1}, {2, -1, 0}, {4, 0, 0}};
    for (const auto& [segments, xMin, yMin] : cases) {
        const Telescope telescope = build(TestTelescope({60}, segments));
        const VMQObject& foil = telescope.m_objects[0];
        const double radius = foil.m_geometry[10];
        EXPECT_NEAR(foil.m_bbox.m_xMin, xMin * radius, 1e-9) << segments;
        EXPECT_NEAR(foil.m_bbox.m_xMax, radius, 1e-9) << segments;
        EXPECT_NEAR(foil.m_bbox.m_yMin, yMin * radius, 1e-9) << segments;
        EXPECT_NEAR(foil.m_bbox.m_yMax, radius, 1e-9) << segments;
    }
}

TEST(TelescopeSetup, SidesThatPhotonsCrossHaveASignBit) {
    TestTelescope plan({60});
    // The start angle is 0, so its mark makes it -0.0, which compares equal to 0 and shows only in
    // std::signbit(). With eCross off, the end has no mark and stays a positive quarter.
    plan.mirrors[0].eCross = false;
    const Telescope telescope = build(plan);
    const auto& angles = telescope.m_objects[0].m_angles;
    EXPECT_EQ(angles[0], 0);
    EXPECT_TRUE(std::signbit(angles[0]));
    EXPECT_DOUBLE_EQ(angles[1], quarter);
}

TEST(TelescopeSetup, BladesShareTheBackTable) {
    TestTelescope plan({60, 62});
    plan.addBlades();
    // Surface names are compared without regard to case: the first blade's front has the name of
    // the mirror foil's back and gets index 0, while the second blade's different name leads to
    // index 1.
    plan.mirrors[0].breflect = "A name of more than 19 letters";
    plan.blades[0].freflect = "a NAME of more than 19 letters";
    plan.blades[1].freflect = "ANOTHER BLADE";
    const Telescope telescope = build(plan);
    const auto& grid = telescope.m_sectorsShells.m_objectGrid;
    const VMQObject &first = telescope.m_objects.at(grid[PCOL][0][0]),
                    &second = telescope.m_objects.at(grid[PCOL][0][1]);
    EXPECT_EQ(first.m_part, PCOL);
    EXPECT_EQ(first.m_geometryType, model::CYLINDER);
    EXPECT_EQ(first.m_slopes.m_innerSlope, model::Slopes::noSlope);
    EXPECT_EQ(first.m_frontSurfaceIndex, 0);
    EXPECT_EQ(first.m_roughSurfaceIndex, 1);
    EXPECT_EQ(second.m_frontSurfaceIndex, 1);
    EXPECT_DOUBLE_EQ(first.m_outerLimit, plan.blades[0].topOutR);
    // With blades, the radial gaps start from the blades' radii instead of those of the primary
    // foils.
    EXPECT_DOUBLE_EQ(telescope.m_sectorsShells.m_gapradialboundaries[1], plan.blades[0].topInR);
}

TEST(TelescopeSetup, MirrorFoilsHaveTheirShellsSurfaceGroup) {
    TestTelescope plan({60, 62});
    plan.addBlades();
    Telescope telescope = build(plan);
    // The list goes by shell: shell 1 gets group 2 and shell 2 gets group 5. Blades, which come
    // after the mirror foils in m_objects, keep 0. A 0 in the list means no group, which is an
    // error for a shell that has mirror foils.
    model::setSurfaceGroups({2, 5}, telescope);
    EXPECT_EQ(telescope.m_objects[0].m_tauPermmIndexBack, 2);
    EXPECT_EQ(telescope.m_objects[telescope.m_lastMirrorIndex].m_tauPermmIndexBack, 5);
    EXPECT_EQ(telescope.m_objects.back().m_tauPermmIndexBack, 0);
    EXPECT_THAT([&] { model::setSurfaceGroups({2, 0}, telescope); },
                ThrowsMessage<std::runtime_error>(HasSubstr("has no group for shell 2")));
}

TEST(TelescopeSetup, FoilsScatterAsTheirSegmentsProfilesSay) {
    TestTelescope plan({60});
    plan.addBlades();
    // A name that matches no column switches scattering off for this foil and is no error.
    plan.mirrors[1].scatter = "unknown";
    const ScratchFolder folder;
    Param param = parametersFor(folder, plan);
    model::Scattering scattering;
    // There is one list of column names for each of the four segments. A foil's columns are
    // indices into its segment's list: 1 for the front, 2 for the back, and 0 for both sides of a
    // blade.
    scattering.m_columnNames.assign(4, {"pcol", "Front", "MyBack"});
    const auto columns = [](const VMQObject& foil) {
        return std::make_tuple(foil.m_doScattering, foil.m_frontScatterColumn,
                               foil.m_backScatterColumn);
    };
    param.m_scattermode = "ALL";
    const Telescope telescope = vmqSetup(param, scattering, {});
    EXPECT_EQ(columns(telescope.m_objects[0]), std::make_tuple(true, 1, 2));
    EXPECT_FALSE(telescope.m_objects[1].m_doScattering);
    EXPECT_EQ(columns(telescope.m_objects.back()), std::make_tuple(true, 0, 0));
    param.m_scattermode = "mirror";
    EXPECT_FALSE(vmqSetup(param, scattering, {}).m_objects.back().m_doScattering);
    // Segment 4 still has foils, but its list is gone.
    scattering.m_columnNames.resize(3);
    EXPECT_THAT([&] { vmqSetup(param, scattering, {}); },
                ThrowsMessage<std::runtime_error>(HasSubstr("no extension for segment 4")));
}

// Without a pre-collimator the primary's housing is the reference.
TEST(TelescopeSetup, HousingShiftsReferToTheFirstHousing) {
    TestTelescope plan({60});
    plan.primaryShift = 0.5;
    plan.secondaryShift = 0.7;
    const Telescope open = build(plan);
    EXPECT_EQ(open.m_housings[PRIMARY].m_xShift, 0);
    // 0.7 - 0.5 = 0.2: the shift is relative to the primary housing, whose own shift becomes 0.
    // With blades, the pre-collimator is the reference and both shifts stay as given.
    EXPECT_NEAR(open.m_housings[SECONDARY].m_xShift, 0.2, 1e-12);
    plan.addBlades();
    const Telescope collimated = build(plan);
    EXPECT_EQ(collimated.m_housings[PRIMARY].m_xShift, 0.5);
    EXPECT_EQ(collimated.m_housings[SECONDARY].m_xShift, 0.7);
}

TEST(TelescopeSetup, StructuresAreSortedByWhereTheyAre) {
    TestTelescope plan({60});
    // The values are inner and outer radius, then lower and upper z. The first and third lie above
    // the mirrors, with thicknesses of 5760 - 5750 = 10 and 5770 - 5750 = 20, and the higher upper
    // z, 5770, is the position of the top group. The second lies below. Of the last two, which
    // have the same heights, just one counts as central.
    plan.structures = {{50, 70, 5750, 5760},
                       {50, 70, 5400, 5410},
                       {50, 70, 5750, 5770},
                       {20, 54, 5590, 5600},
                       {20, 70, 5590, 5600}};
    const Telescope telescope = build(plan, askForStructures);
    EXPECT_EQ(telescope.m_topExtObjects.m_numExtObjectParts, 2);
    EXPECT_EQ(telescope.m_topExtObjects.m_zcoord, 5770);
    EXPECT_THAT(telescope.m_topExtObjects.m_thickness, ElementsAre(10, 20));
    EXPECT_EQ(telescope.m_bottomExtObjects.m_numExtObjectParts, 1);
    EXPECT_EQ(telescope.m_general.m_numcentralextobjectparts, 1);
    EXPECT_EQ(telescope.m_general.m_centralextobjectz, 5600);
    EXPECT_EQ(telescope.m_general.m_centralextobjectradius, 20);
}

TEST(TelescopeSetup, ExternalObjectsThatArentThereAreSwitchedOff) {
    TestTelescope plan({60});
    plan.structures = {{50, 70, 5400, 5410}};
    const ScratchFolder folder;
    Param param = parametersFor(folder, plan);
    // The only structure is below the mirrors, so there is nothing at the top. vmqSetup() reports
    // this by clearing the flags in the caller's Param, which build() would hide because its Param
    // is local.
    param.m_doExtObjects = param.m_doTopExtObjects = true;
    vmqSetup(param, {}, {});
    EXPECT_FALSE(param.m_doExtObjects);
    EXPECT_FALSE(param.m_doTopExtObjects);
}

// What is off by the same amount in both directions cancels in a sum.
TEST(TelescopeSetup, EveryDisplacementCounts) {
    TestTelescope plan({60, 62});
    plan.displacement = {0.3, -0.3, 0, 0, 0, 0};
    const Telescope telescope = build(plan);
    ASSERT_TRUE(telescope.m_transforms.m_doTransforms);
    const VMQObject& foil = telescope.m_objects[0];
    EXPECT_NEAR(foil.m_bboxTelescope.m_xMax, foil.m_bbox.m_xMax + 0.3, 1e-9);
    EXPECT_NEAR(foil.m_bboxTelescope.m_yMin, foil.m_bbox.m_yMin - 0.3, 1e-9);
    // The box moves with the foil, but the radial limits must hold at each azimuth. They widen
    // both ways by the length of the shift, hypot(0.3, 0.3), which is about 0.424.
    EXPECT_NEAR(foil.m_innerLimit, plan.mirrors[0].botInR - std::hypot(0.3, 0.3), 1e-9);
    EXPECT_NEAR(foil.m_outerLimit, plan.mirrors[0].topOutR + std::hypot(0.3, 0.3), 1e-9);
}

TEST(TelescopeSetup, TiltAndTwistLeaveThePivotInPlace) {
    TestTelescope plan({60});
    for (TestFoil& foil : plan.mirrors) foil.sysTilt = foil.sysTwist = 600;
    Misalignment tilts, both;
    // The foils' sysTilt and sysTwist count only if the Misalignment asks for them: without its
    // flags the same plan has no transforms.
    tilts.m_doTilt[PRIMARY] = both.m_doTilt[PRIMARY] = both.m_doTwist[PRIMARY] = true;
    EXPECT_FALSE(build(plan).m_transforms.m_doTransforms);
    for (const Misalignment& misalign : {tilts, both}) {
        const Telescope telescope = build(plan, {}, misalign);
        const TestFoil& foil = plan.mirrors[0];
        // The pivot is the middle of the foil: the mean of the bottom radii plus half the rise of
        // the inner radius, at the middle of the first sector and halfway up.
        const double radius = (foil.botInR + foil.botOutR) / 2 + (foil.topInR - foil.botInR) / 2;
        const double azimuth = quarter / 2;
        const CartesianCoord pivot{radius * std::cos(azimuth), radius * std::sin(azimuth),
                                   (foil.topD + foil.botD) / 2};
        const model::Transform& forward = telescope.m_transforms.m_forward[0];
        const CartesianCoord moved = applyVMQTransform(forward, pivot);
        EXPECT_NEAR(moved.x, pivot.x, 1e-9);
        EXPECT_NEAR(moved.y, pivot.y, 1e-9);
        EXPECT_NEAR(moved.z, pivot.z, 1e-9);
        // A positive tilt moves the top edge inwards, by the height times the angle.
        const CartesianCoord top =
            applyVMQTransform(forward, CartesianCoord{pivot.x, pivot.y, pivot.z + 50});
        // 600 arcsec are about 0.00291 radians, which makes 0.145 over a height of 50. The
        // tolerance is wider here because height times angle only approximates the rotation.
        EXPECT_NEAR(std::hypot(top.x, top.y), radius - 50 * 600 * model::singleRadiansPerArcsec,
                    1e-3);
        const CartesianCoord back = applyVMQTransform(telescope.m_transforms.m_inverse[0], top);
        EXPECT_NEAR(back.x, pivot.x, 1e-9);
        EXPECT_NEAR(back.z, pivot.z + 50, 1e-9);
    }
}

TEST(TelescopeSetup, SegmentsTurnAboutTheMirrorsMeetingPoint) {
    TestTelescope plan({60});
    // A turn of 3 arcmin about x. The pivot lies on the axis at z = 5600 and stays in place, while
    // the origin, 5600 below it, moves by 5600 * sin(3 arcmin), about 4.89.
    plan.displacement = {0, 0, 0, 3, 0, 0};
    const Telescope telescope = build(plan);
    for (const model::Transform& forward : telescope.m_transforms.m_forward) {
        const CartesianCoord centre =
            applyVMQTransform(forward, CartesianCoord{0, 0, TestTelescope::focalLength});
        EXPECT_NEAR(centre.y, 0, 1e-9);
        // Below the pivot a turn about x leads towards +y.
        EXPECT_NEAR(applyVMQTransform(forward, CartesianCoord{}).y,
                    5600 * std::sin(3 * model::singleRadiansPerArcmin), 1e-9);
    }
}

TEST(TelescopeSetup, FileNamesMayHaveBrackets) {
    const ScratchFolder folder;
    Param param = parametersFor(folder, TestTelescope({60}));
    // Only the last pair of brackets names the extension; the earlier one belongs to the file
    // name. The eight objects are 2 layers in 4 sectors with 1 shell.
    const std::string name = folder / "telescope [2].fits";
    std::filesystem::rename(folder / "telescope.fits", name);
    param.m_mirrorfile = name + "[MIRROR]";
    EXPECT_EQ(vmqSetup(param, {}, {}).m_objects.size(), 8);
}

TEST(TelescopeSetup, RefusesWrongDescriptions) {
    // Each entry spoils a fresh plan of two shells, blades and one obstruction in a single way.
    // mirrors[1] is the primary foil of shell 2 in segment 1. Its NUMBER of 70000000 gives the
    // three values 1, 2 and 70000000, where counting without gaps would end at 3.
    const struct {
        const char* message;
        std::function<void(TestTelescope&)> spoil;
    } cases[] = {
        {"Only values of 1 and 2 are supported for the 'function' column in the TDF",
         [](TestTelescope& plan) { plan.mirrors[1].function = 3; }},
        {"cannot handle more than one precollimator layer",
         [](TestTelescope& plan) { plan.blades[1].layer = 2; }},
        {"LAYER of a mirror foil must be 1 or 2, not 3",
         [](TestTelescope& plan) { plan.mirrors[1].layer = 3; }},
        {"lacks a number for the primary foil of shell 2 in sector 1 of segment 1",
         [](TestTelescope& plan) { plan.mirrors[1].botInR = NAN; }},
        {"lacks a number for the secondary foil of shell 2 in sector 1 of segment 4",
         [](TestTelescope& plan) { plan.mirrors.back().fstart = NAN; }},
        {"FSTART and FEND of the primary foil of shell 2 in sector 1 of segment 1 aren't radians",
         [](TestTelescope& plan) { plan.mirrors[1].fend = 1e10; }},
        {"NUMBER in the TDF must count from 1 without gaps, but of its 3 values the last is "
         "70000000",
         [](TestTelescope& plan) { plan.mirrors[1].number = 70000000; }},
        {"its TOPD isn't above its BOTD",
         [](TestTelescope& plan) { std::swap(plan.mirrors[1].topD, plan.mirrors[1].botD); }},
        {"two rows for the primary foil of shell 1 in sector 1 of segment 1",
         [](TestTelescope& plan) { plan.mirrors[1].number = 1; }},
        {"Shells in the TDF must count from the inside",
         [](TestTelescope& plan) { std::swap(plan.mirrors[0].number, plan.mirrors[1].number); }},
        {"Sectors in the TDF must count by rising azimuth",
         [](TestTelescope& plan) {
             // 5 - assembly turns 1, 2, 3, 4 into 4, 3, 2, 1 for the primary foils alone. The
             // secondary foils keep their order, so a check of that layer wouldn't notice.
             const auto isPrimary = [](const TestFoil& foil) { return foil.layer == 1; };
             for (TestFoil* foil : foilsWhere(plan.mirrors, isPrimary))
                 foil->assembly = 5 - foil->assembly;
         }},
        {"ASSEMBLY is 5, but the segments in the TDF are 1 to 4",
         [](TestTelescope& plan) { plan.mirrors[0].assembly = 5; }},
        {"No sector found that brackets 0 degrees",
         [](TestTelescope& plan) {
             // Each sector starts 0.1 later but ends where it did, so none covers the azimuths
             // from 0 to 0.1.
             for (TestFoil& foil : plan.mirrors) foil.fstart += 0.1;
         }},
        {"3-D support structures are not yet supported.",
         [](TestTelescope& plan) { plan.obstructions[0].z = NAN; }},
        {"Column RMIN lacks a number in",
         [](TestTelescope& plan) { plan.structures = {{NAN, 70, 5750, 5760}}; }},
        {"has no XVERTEX or no YVERTEX",
         [](TestTelescope& plan) { plan.obstructions[0].outline[1][0] = NAN; }},
    };
    for (const auto& [message, spoil] : cases) {
        TestTelescope plan({60, 62});
        plan.addBlades();
        plan.obstructions = {{5800, {{{0, 0}}, {{1, 0}}, {{1, 1}}}}};
        spoil(plan);
        // Structures are asked for only where the plan has some. The null pointer becomes an empty
        // std::function, which build() skips.
        EXPECT_THAT([&] { build(plan, plan.structures.empty() ? nullptr : askForStructures); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)));
    }
    EXPECT_THAT([] { build(TestTelescope({60}), [](Param& p) { p.m_telescop = "OTHER"; }); },
                ThrowsMessage<std::runtime_error>(
                    HasSubstr("setupTDFMirror() -> TELESCOP keyword in mirror file (QORVAN, in")));
}

TEST(SegmentTable, PlacesWhatHasARow) {
    const ScratchFolder folder;
    Param param;
    param.m_mirrorfile = folder / "telescope.fits[MIRROR]";
    model::TDF_Segment segments;
    // Writes a table with a single row for this segment and component, then reads it into the
    // shared segments. The file has no MIRROR extension, so only the file part of m_mirrorfile
    // counts here.
    const auto read = [&](int segment, int component) {
        std::vector<Column> columns{{"SEGMENT", "1J"}, {"COMPONENT", "1J"}};
        for (const std::string axis : {"X", "Y", "Z", "TX", "TY", "TZ"})
            columns.push_back({"DELTA" + axis, "1D"});
        writeFits(folder / "telescope.fits",
                  {FitsTable("SEGMENT", columns).row({segment, component, 1, 2, 3, 0, 0, 0})});
        model::setupTDFSegment(param, segments);
    };
    read(2, 3);
    // Both numbers count from 1 in the file: component 3 is the secondary mirror, and segment 2
    // has index 1. What has no row is zero.
    EXPECT_THAT(segments.m_placement[SECONDARY][1], ElementsAre(1, 2, 3, 0, 0, 0));
    EXPECT_THAT(segments.m_placement[PCOL], Each(Each(0)));
    // One value is just below the range, the other far above it; both must be refused before they
    // can serve as an index.
    for (const int wrong : {0, 2000000000}) {
        EXPECT_THAT([&] { read(wrong, 1); },
                    ThrowsMessage<std::runtime_error>(HasSubstr("must lie in 1 to")));
        EXPECT_THAT([&] { read(1, wrong); },
                    ThrowsMessage<std::runtime_error>(HasSubstr("must lie in 1 to")));
    }
}
