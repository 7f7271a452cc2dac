/*
 * Checks the reading of reflectivity and mass absorption tables into a ReflectTransGrids. The
 * fixture prepares a TestTelescope and a Param that names its files, but writes nothing yet, so a
 * test can change the telescope first and then write it, directly or through readAbsorption(). The
 * absorption tests also share energies and reflectivities, which describe the reflectivity file
 * that an absorption table has to match.
 */
#include <gmock/gmock.h>

#include "massabsorption.h"
#include "reflectivitytables.h"
#include "testdata/testtelescope.h"
#include "testing/scratchfolder.h"

using model::ReflectTransGrids;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

model::Photons between(double lowest, double highest) {
    model::Photons photons;
    photons.m_minPhotonEnergy = lowest;
    photons.m_maxPhotonEnergy = highest;
    return photons;
}

class SurfaceTables : public testing::Test {
protected:
    SurfaceTables() {
        param.m_telescop = "QORVAN";
        param.m_instrume = "XRT1";
        param.m_mirrorfile = folder / "telescope.fits[MIRROR]";
        param.m_frontreffile = folder / "front.fits[1]";
        param.m_backreffile = folder / "back.fits[REFPROBBACK]";
        param.m_pcolreffile = folder / "blades.fits[REFPROBPCOL]";
        param.m_doPcolRefl = true;
        telescope.addBlades();
        telescope.backReflectivity = 0.25;
        telescope.bladeReflectivity = 0.5;
    }

    // Writes the telescope anew on each call, so changes made since the last one take effect. The
    // overload below writes nothing, so its caller has to provide the files.
    ReflectTransGrids readAbsorption(std::vector<int>& shellGroup) {
        writeTelescope(folder.path(), telescope);
        return readAbsorption(shellGroup, "front.fits[MASS_ABSORPTION]");
    }
    ReflectTransGrids readAbsorption(std::vector<int>& shellGroup, const std::string& file) {
        const mirrortools::InputTable table(folder / file);
        ReflectTransGrids grids;
        grids.m_numMaterials = 1;
        grids.m_frontReflEnergies = energies;
        grids.m_numFrontEnergies = energies.size();
        model::getMassAbsorptionData(table, param, 1, 2, reflectivities, grids, shellGroup);
        return grids;
    }

    const ScratchFolder folder;
    model::Param param;
    TestTelescope telescope{{60}};
    // What the reflectivity file holds:
    std::vector<double> energies{1, 4};
    model::ReflectivityRows reflectivities{2, 2, 4, "keV"};
};

}  // namespace

TEST_F(SurfaceTables, KeepRowsThatBracketTheEnergies) {
    // 2300 eV are a little more than 2.3 keV.
    writeFits(folder / "e.fits", {FitsTable("E", {{"ENERGY", "1D", "eV"}})
                                      .row({500})
                                      .row({1000})
                                      .row({1500})
                                      .row({2300})
                                      .row({2300.001})});
    const mirrortools::InputTable table(folder / "e.fits");
    long first = 0, last = 0;
    // Limits between rows widen outwards: 1.2 to 1.4 keV takes the rows of 1 and 1.5 keV. A limit
    // very close to a row counts as that row, so 2.3000001, which is 1e-7 above row 4, still ends
    // there. The tolerance must stay below 1e-6, the distance to row 5, or the two sides of the
    // edge would merge.
    const struct {
        double lowest, highest;
        long first, last;
    } cases[] = {{1, 1.5, 2, 3},
                 {1.2, 1.4, 2, 3},
                 {0.5, 2.3, 1, 4},
                 {2.3, 2.3, 4, 4},
                 {2.300001, 2.300001, 5, 5},  // an absorption edge
                 {0.49999999, 2.3000001, 1, 4}};
    for (const auto& range : cases) {
        model::getRowsInEnergyRange(table, between(range.lowest, range.highest), first, last);
        EXPECT_EQ(first, range.first) << range.lowest;
        EXPECT_EQ(last, range.last) << range.highest;
    }
    const struct {
        double lowest, highest;
        std::string message;
    } errors[] = {
        {0.4, 1,
         "The provided minimum energy of 0.4 is below the valid energy range in " + table.name()},
        {1, 3,
         "The provided maximum energy of 3 is above the valid energy range in " + table.name()},
        {2, 1,
         "There are no rows in the file " + table.name() +
             " which are in the valid energy range."}};
    for (const auto& [lowest, highest, message] : errors)
        EXPECT_THAT(
            [&] { model::getRowsInEnergyRange(table, between(lowest, highest), first, last); },
            ThrowsMessage<std::runtime_error>(HasSubstr(message)));
}

TEST_F(SurfaceTables, BacksAndBladesShareTheirAngles) {
    writeTelescope(folder.path(), telescope);
    ReflectTransGrids grids;
    model::getMirrorBackData(param, between(1, 4), grids);
    model::getMirrorPcolData(param, between(1, 4), grids);
    EXPECT_THAT(grids.m_backEnergies, ElementsAre(1, 2, 4));
    EXPECT_EQ(grids.m_backAngles.size(), 181);
    EXPECT_DOUBLE_EQ(grids.m_backAngles[3], 0.03);
    EXPECT_EQ(grids.m_backRefl.at(2).at(180), 0.25);
    EXPECT_EQ(grids.m_pcolRefl.at(2).at(180), 0.5);

    // grids still has the angles of the backs, in steps of 0.01. The blades share them, so a blade
    // table in steps of 0.011 must be refused.
    writeFits(folder / "blades.fits",
              {reflectivityTable(telescope, "REFPROBPCOL", 0.5).key("1CDLT2", 0.011)});
    EXPECT_THAT([&] { model::getMirrorPcolData(param, between(1, 4), grids); },
                ThrowsMessage<std::runtime_error>(HasSubstr("must be identical")));
}

TEST_F(SurfaceTables, LayersAbsorbInProportionToTheirThickness) {
    std::vector<int> shellGroup(1);
    // The outer index is the energy, the inner one the surface group, where 0 has the whole stack
    // on the rough side. In group 1 a quarter goes to the front: 12.5 + 37.5 = 50. At 4 keV the
    // coefficient is a quarter of that at 1 keV, so the whole stack has 12.5.
    const ReflectTransGrids grids = readAbsorption(shellGroup);
    // 50 cm^2/g at 1 keV and 10 g/cm^3 are 50 per mm; a quarter of the stack is on the front side.
    EXPECT_THAT(grids.m_frontTauPermm.at(0), ElementsAre(0, testing::DoubleNear(12.5, 1e-9)));
    EXPECT_THAT(grids.m_roughTauPermm.at(0),
                ElementsAre(testing::DoubleNear(50, 1e-9), testing::DoubleNear(37.5, 1e-9)));
    EXPECT_NEAR(grids.m_roughTauPermm.at(1).at(0), 12.5, 1e-9);
    // The group has more shells than the telescope.
    EXPECT_THAT(shellGroup, ElementsAre(1));

    // NaN makes each ordering comparison false, so a check for density <= 0 alone would let it
    // pass.
    for (const double density : {double(NAN), -10.}) {
        telescope.density = density;
        EXPECT_THAT([&] { readAbsorption(shellGroup); },
                    ThrowsMessage<std::runtime_error>(HasSubstr("A DENSITY in the SURFACE")));
    }
}

TEST_F(SurfaceTables, AbsorptionMustBeKnownAtTheEnergiesOfTheReflectivities) {
    std::vector<int> shellGroup;
    // The table isn't interpolated: an energy without a row of its own is an error, even if it
    // lies between two rows.
    energies = {3};
    EXPECT_THAT([&] { readAbsorption(shellGroup); },
                ThrowsMessage<std::runtime_error>(HasSubstr("has no row for 3 keV")));
}

TEST_F(SurfaceTables, AbsorptionMayLeaveItsEnergiesToTheReflectivities) {
    writeTelescope(folder.path(), telescope);
    std::vector<int> shellGroup;
    energies = {1, 2};
    reflectivities.energyUnit = "eV";
    // Each table has rows for 0.5, 1, 2 and 4 keV, and the energies 1 and 2 must lead to 50 / 1 =
    // 50 and 50 / 2 = 25. Without an energy column the rows go by those of the reflectivities,
    // which start at row 2. Energies without a unit may be in the reflectivities' unit, here eV,
    // or in keV; a unit of the column's own takes precedence.
    const struct {
        const char* energies;
        Column column;
        double perKeV;
    } cases[] = {{"none", {"REMARK", "1D"}, 0},
                 {"without a unit", {"Energy", "1D"}, 1000},
                 {"in keV without a unit", {"Energy", "1D"}, 1},
                 {"in another unit", {"Energy", "1D", "keV"}, 1}};
    for (const auto& [name, column, perKeV] : cases) {
        FitsTable table("MASS_ABSORPTION", {column, {"mabscoef01", "1D"}});
        table.key("DENSIT01", 10.0).key("MATERI01", "Gold");
        for (const double energy : {0.5, 1., 2., 4.}) table.row({energy * perKeV, 50 / energy});
        writeFits(folder / "absorption.fits", {table});
        EXPECT_THAT(readAbsorption(shellGroup, "absorption.fits").m_massAbsCoeff,
                    ElementsAre(ElementsAre(50), ElementsAre(25)))
            << name;
    }
    // With no energies to go by, rows can be matched only by their number, so a single row can't
    // serve a reflectivity table of five.
    reflectivities.all = 5;
    writeFits(folder / "short.fits",
              {FitsTable("MASS_ABSORPTION", {{"mabscoef01", "1D"}}).row({1})});
    EXPECT_THAT([&] { readAbsorption(shellGroup, "short.fits"); },
                ThrowsMessage<std::runtime_error>(HasSubstr("not as many rows")));
}

TEST_F(SurfaceTables, UnknownMaterialIsAnErrorWhereItCounts) {
    telescope.material = "Iridium";
    std::vector<int> shellGroup;
    param.m_transmode = "all";
    EXPECT_THAT([&] { readAbsorption(shellGroup); },
                ThrowsMessage<std::runtime_error>(HasSubstr("has no material 'Iridium'")));
    // Without transmission the missing material is no error, and the group's absorption is 0.
    param.m_transmode = "NONE";
    EXPECT_EQ(readAbsorption(shellGroup).m_frontTauPermm.at(0).at(1), 0);
}
