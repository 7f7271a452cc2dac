/*
 * Runs the reading and the interpolation of surface tables on small FITS files written for each
 * test. The fixture writes a complete, matching set of files into a scratch folder, and a test
 * then replaces front.fits or changes the parameters before it calls read. That fills the
 * fixture's grids, which remapReflectTrans turns into values at the wanted energies. Expected
 * numbers follow from the few table entries, so a change to the tables has to be carried over to
 * the tests.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <functional>

#include "surfacetables.h"
#include "testdata/testtelescope.h"
#include "testing/scratchfolder.h"

using model::remapReflectTrans, model::SurfaceProperties;
using testing::DoubleEq;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

// GoogleTest builds a new fixture for each test, so a file that one test overwrites doesn't reach
// the next.
class FrontReflectivity : public testing::Test {
protected:
    // Parameters, telescope and files have to agree on the telescope's names, the number of groups
    // and the reflectivity columns; otherwise read throws, as RefusesFilesThatDoNotFit shows. The
    // column's name is in lower case here and in mixed case in twoEnergies, so it must be found
    // regardless of case.
    FrontReflectivity() {
        param.m_telescop = "QORVAN";
        param.m_instrume = "XRT1";
        param.m_mirrorfile = folder / "telescope.fits[MIRROR]";
        param.m_frontreffile = folder / "front.fits[1]";
        param.m_backreffile = folder / "back.fits[REFPROBBACK]";
        param.m_transmode = "all";
        telescope.m_numGroups = telescope.m_sectorsShells.m_numShells = 1;
        telescope.m_uniqueFrontNames = {"refprob01"};
        writeTelescope(folder.path(), TestTelescope({60}));
    }

    // The range is in keV and decides which rows are kept in grids; the parameters and the
    // telescope may be changed by the call.
    SurfaceProperties read(double lowest, double highest) {
        model::Photons photons;
        photons.m_minPhotonEnergy = lowest;
        photons.m_maxPhotonEnergy = highest;
        return model::readReflectTrans(param, photons, telescope, grids);
    }

    const ScratchFolder folder;
    model::Param param;
    model::Telescope telescope;
    model::ReflectTransGrids grids;
};

/// 0.1 and 0.2 at 1 keV, 0.3 and 0.6 at 2 keV.
FitsTable twoEnergies(const std::vector<double>& angles = {0, 1}, const std::string& format = "2D",
                      double highest = 0.6) {
    // The file has its energies in eV, so rows 1000 and 2000 are read as 1 and 2 keV. The table
    // stands alone in its file, without one for mass absorption. The arguments let a test spoil
    // the angles, the column format or the last probability.
    return FitsTable("REFLECTIVITY", {{"ENERGY", "1D", "eV"},
                                      {"ANGLE", format, "rad"},
                                      {"RefProb01", format},
                                      {"TranProb01", format}})
        .key("TELESCOP", std::string("QORVAN"))
        .key("INSTRUME", std::string("XRT1"))
        .key("NGROUPS", 1)
        .key("MULTLAYR", true)
        .key("NMATERIA", 1)
        .key("NSUBSTRA", 0)
        .row({1000, angles, std::vector<double>{0.1, 0.2}, std::vector<double>{0.5, 0.5}})
        .row({2000, angles, std::vector<double>{0.3, highest}, std::vector<double>{0.7, 0.7}});
}

}  // namespace

TEST_F(FrontReflectivity, IsInterpolatedBetweenEnergies) {
    writeFits(folder / "front.fits", {twoEnergies()});
    // Switched on, and given a part, so that their removal can be seen below.
    param.m_doExtObjects = param.m_doTopExtObjects = true;
    telescope.m_topExtObjects.m_numExtObjectParts = 1;
    const SurfaceProperties properties = read(1, 2);
    EXPECT_TRUE(properties.m_isMultilayer);
    EXPECT_THAT(grids.m_frontAngles, ElementsAre(0, 1));
    // The file doesn't say what materials absorb.
    EXPECT_FALSE(properties.m_doThickTransmission);
    EXPECT_FALSE(param.m_doExtObjects);
    EXPECT_EQ(telescope.m_topExtObjects.m_numExtObjectParts, 0);

    model::RemappedReflectTransGrids remapped;
    // The last energy is above the table's end by rounding only and must count as 2, while 2.1
    // below is refused. At 1.5, halfway, the values are (0.1 + 0.3) / 2 = 0.2 and (0.2 + 0.6) / 2
    // = 0.4. The results are nested by energy, angle and surface group.
    remapReflectTrans(grids, {1, 1.5, 2 * (1 + 1e-15)}, false, false, remapped);
    EXPECT_THAT(remapped.m_remappedFrontRefl,
                ElementsAre(ElementsAre(ElementsAre(0.1), ElementsAre(0.2)),
                            ElementsAre(ElementsAre(DoubleEq(0.2)), ElementsAre(DoubleEq(0.4))),
                            ElementsAre(ElementsAre(0.3), ElementsAre(0.6))));
    // With unknown attenuation each entry is infinite, so nothing passes through a foil.
    EXPECT_THAT(remapped.m_remappedRoughTauPermm, Each(Each(INFINITY)));
    EXPECT_THAT([&] { remapReflectTrans(grids, {2.1}, false, false, remapped); },
                ThrowsMessage<std::runtime_error>(
                    HasSubstr("error while interpolating value 2.1 between 1 and 2")));
}

// A run at one of the table's energies keeps that row only.
TEST_F(FrontReflectivity, ServesASingleEnergy) {
    // Uses the fixture's own front file, which does hold mass absorption.
    const SurfaceProperties properties = read(2, 2);
    EXPECT_TRUE(properties.m_doThickTransmission);
    EXPECT_EQ(properties.m_shellGroup.at(0), 1);
    EXPECT_THAT(grids.m_frontReflEnergies, ElementsAre(2));
    model::RemappedReflectTransGrids remapped;
    // Below the only energy by rounding, which must not count as outside the table.
    remapReflectTrans(grids, {2 * (1 - 1e-15)}, false, true, remapped);
    EXPECT_THAT(remapped.m_remappedFrontRefl[0], Each(ElementsAre(1)));
    // There is no table for blades, so that nothing tells what they let pass.
    EXPECT_EQ(remapped.m_remappedRoughTauPermm[0][0], INFINITY);
    // Entry 0 belongs to the blades, entry 1 to surface group 1, whose material is known.
    EXPECT_LT(remapped.m_remappedRoughTauPermm[0][1], INFINITY);
}

TEST_F(FrontReflectivity, BladesOfAnUnknownMaterialLetNothingPass) {
    TestTelescope plan({60});
    plan.addBlades();
    writeTelescope(folder.path(), plan);
    std::vector<FitsTable> front = frontTables(plan);
    // Changes the blades' material in the first table only; the rest of the file stays as the plan
    // has it.
    front[0].key("PCOLMTRL", 0);
    writeFits(folder / "front.fits", front);
    param.m_doPcolRefl = true;
    param.m_pcolreffile = folder / "blades.fits[REFPROBPCOL]";
    read(1, 2);
    model::RemappedReflectTransGrids remapped;
    remapReflectTrans(grids, {1.5}, true, true, remapped);
    const double micrometre = 1e-3;
    // The exponential becomes exactly 0 only once the attenuation exceeds some 745000 per mm, so
    // even a path of a micrometre has to be opaque.
    EXPECT_EQ(std::exp(-micrometre * remapped.m_remappedRoughTauPermm[0][0]), 0);
}

TEST_F(FrontReflectivity, RefusesFilesThatDoNotFit) {
    const model::Param goodParam = param;
    const model::Telescope goodTelescope = telescope;
    // The order counts, as files aren't restored: the first three cases need the fixture's
    // front.fits, while the others each write their own. The variable-length format 1PD is refused
    // even though both rows hold two values.
    const struct {
        std::function<void()> change;
        const char* message;
    } cases[] = {
        {[this] { telescope.m_numGroups = 2; }, "do not match. ABORTING."},
        {[this] { telescope.m_uniqueFrontNames = {"RefProb02"}; },
         "while getting reflectivity column number in file"},
        {[this] { param.m_telescop = "OTHER"; },
         "TELESCOP keyword in front reflectivity file (QORVAN, in file "},
        {[this] { writeFits(folder / "front.fits", {twoEnergies({1, 0})}); },
         "front.fits[1] must ascend"},
        {[this] { writeFits(folder / "front.fits", {twoEnergies({0, 1}, "1PD")}); },
         "front.fits[1] must have the same number of values in each row"},
        {[this] {
             writeFits(folder / "front.fits", {twoEnergies({0, 1}, "2D", 60)});  // percent
         },
         "front.fits[1] holds 60, which is no probability"},
    };
    for (const auto& [change, message] : cases) {
        change();
        // The range takes in both rows, so the bad value in the second one is reached.
        EXPECT_THAT([this] { read(1, 2); }, ThrowsMessage<std::runtime_error>(HasSubstr(message)));
        // Undoes the case's change and whatever read itself altered, so that the next case fails
        // for its own reason only.
        param = goodParam;
        telescope = goodTelescope;
    }
}
