/*
 * Checks how the parameters of a run become the energies, source angles and photon numbers to
 * trace. The helpers build a parameter set, turn its angle lists into numbers and hand it to
 * initializePhotons, which fills the photon data and also writes back into the parameters. The
 * tests therefore look at both, and use temporary FITS files where energies or photons come from a
 * file.
 */
#include "photongrid.h"

#include <gmock/gmock.h>

#include "parametervalues/numberlist.h"
#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using model::Param, model::Photons;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

// Takes the parameters by reference because the setup changes them, and callers look at flags such
// as m_useRefEnergyRange afterwards. The angle lists have to be converted first, as the setup
// works with the numbers.
Photons photonsFor(Param& param) {
    parametervalues::listStringsToDoubles(param.m_offaxis, param.m_offaxisVec);
    parametervalues::listStringsToDoubles(param.m_roll, param.m_rollVec);
    param.m_numphoton = 7;
    Photons photons;
    initializePhotons(param, photons);
    return photons;
}

Param pointSource(const std::string& energy, const std::string& offaxis = "0",
                  const std::string& roll = "0") {
    Param param;
    param.m_energy = energy;
    param.m_offaxis = offaxis;
    param.m_roll = roll;
    return param;
}

}  // namespace

TEST(PhotonGrid, TakesEnergiesFromAListAFileOrARange) {
    const ScratchFolder folder;
    const std::string path = folder / "grid.fits";
    writeFits(path, {FitsTable("GRID", {{"energy", "1D", "eV"}}).row({1500}).row({500})});
    // A first number of -1 announces a range, here from 0.5 to 8 keV. The file gives 1500 and 500
    // eV, which must come out as 1.5 and 0.5 keV in the order of its rows.
    Param list = pointSource("1.5, 0.5"), range = pointSource("-1 0.5 8"), file = pointSource(path);
    EXPECT_THAT(photonsFor(list).m_photonEnergies, ElementsAre(1.5, 0.5));
    EXPECT_THAT(photonsFor(file).m_photonEnergies, ElementsAre(1.5, 0.5));
    const Photons photons = photonsFor(range);
    // A range leaves the list empty and only records its limits, since the energies within it are
    // those of a reference file.
    EXPECT_THAT(photons.m_photonEnergies, ElementsAre());
    EXPECT_TRUE(range.m_useRefEnergyRange);
    EXPECT_EQ(photons.m_minPhotonEnergy, 0.5);
    EXPECT_EQ(photons.m_maxPhotonEnergy, 8);

    const struct {
        std::string energy;
        const char* message;
    } errors[] = {{"-1 0.5", "there must be two more numbers"},
                  {path + "[OTHER]", "The extension name specificed for the energy file"},
                  {"", "There are no energies"},
                  {"grid2.fits", "verify that the file exists"}};
    for (const auto& [energy, message] : errors) {
        Param param = pointSource(energy);
        EXPECT_THAT([&] { photonsFor(param); },
                    ThrowsMessage<std::runtime_error>(HasSubstr(message)))
            << energy;
    }
}

// A negative first azimuth pairs the angles.
TEST(PhotonGrid, SourcePositionsAreAGridOrPairs) {
    // Works on a copy of the parameters. The photons must be set up before sourcePositions is
    // called, as that also settles whether the angles are paired; the positions are indices into
    // the two angle lists.
    const auto positionsOf = [](Param param) {
        const Photons photons = photonsFor(param);
        std::vector<std::pair<double, double>> angles;
        for (const auto& [offaxis, roll] : sourcePositions(photons, param.m_pairedOffaxisRoll))
            angles.emplace_back(photons.m_offaxisArcmin[offaxis], photons.m_rollAnglesDeg[roll]);
        return angles;
    };
    using Position = std::pair<double, double>;
    // In a grid the off-axis angles run fastest, within each azimuth.
    EXPECT_THAT(positionsOf(pointSource("1", "1 2", "30 90")),
                ElementsAre(Position(1, 30), Position(2, 30), Position(1, 90), Position(2, 90)));
    // The sign of -30 only marks the pairing and is dropped, and 400 degrees wraps around to 40.
    EXPECT_THAT(positionsOf(pointSource("1", "1 2 3", "-30 40 400")),
                ElementsAre(Position(1, 30), Position(2, 40), Position(3, 40)));
    EXPECT_THAT([&] { positionsOf(pointSource("1", "1 2 3", "-30")); },
                ThrowsMessage<std::runtime_error>(HasSubstr("must be equal to the number of")));
    EXPECT_THAT([&] { positionsOf(pointSource("1", "")); },
                ThrowsMessage<std::runtime_error>(HasSubstr("need at least one angle each")));
}

TEST(PhotonGrid, PhotonFilesHaveOneEnergyOrMany) {
    const ScratchFolder folder;
    const std::string path = folder / "photons.fits";
    FitsTable table("PHOTONS", {{"ENERGY", "1D"}, {"THETA", "1D"}, {"PHI", "1D"}});
    // UNQELIST tells whether the photons of the file share the energies of the parameter (true) or
    // bring their own (false).
    table.key("UNQELIST", false).key("MINENERG", 1.0).key("MAXENERG", 3.0);
    Param param = pointSource("1.5");
    param.m_sourceType = model::PHOTONLIST;
    param.m_psrcfile = path;
    writeFits(path, {table});
    EXPECT_THAT([&] { photonsFor(param); },
                ThrowsMessage<std::runtime_error>(HasSubstr("There are no rows in " + path)));

    table.row({2, 0, 0}).row({3, 0, 0});
    writeFits(path, {table});
    Photons photons = photonsFor(param);
    EXPECT_FALSE(photons.m_haveEnergyGrid);
    // The two rows of the file set the number of photons, not the 7 of the parameter.
    EXPECT_EQ(photons.m_nphotons, 2);
    EXPECT_EQ(photons.m_maxPhotonEnergy, 3);

    writeFits(path, {table.key("UNQELIST", true)});
    photons = photonsFor(param);
    EXPECT_TRUE(photons.m_haveEnergyGrid);
    // Now the energy comes from the parameter, so its 1.5 counts rather than the 3 in the header.
    EXPECT_EQ(photons.m_maxPhotonEnergy, 1.5);
}
