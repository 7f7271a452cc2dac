/*
 * Runs the reflectivity program and feeds its table to the ray tracer, then compares the effective
 * area with what two reflections at the grazing angle predict. The table must be written first,
 * because the second program reads it.
 */
#include <gmock/gmock.h>

#include <cmath>
#include <numbers>

#include "mirrorinputs.h"
#include "testdata/testtelescope.h"
#include "testing/program.h"
#include "testing/scratchfolder.h"

TEST(RayTraceWithItsTable, ReflectsTwiceAtTheGrazingAngle) {
    const ScratchFolder folder;
    const TestTelescope telescope({60});
    std::vector<std::string> arguments = writeTelescope(folder.path(), telescope);
    writeMirrorInputs(folder.path());
    // One file describes the foils to both tools. No photon passes the aluminium.
    std::vector<FitsTable> description = descriptionTables(telescope);
    description[1] = surfaceLayers({{1, 1, "Au", 19.3, 400}, {1, -2, "Al", 2.7, 2e6}});
    // Has to agree with the instrume=XRT1 argument below, as surfaceLayers sets JVD1.
    description[1].key("INSTRUME", "XRT1");
    writeFits(folder / "telescope.fits", description);

    const TestFoil& foil = telescope.mirrors[0];
    const double grazing = std::atan((foil.topInR - foil.botInR) / TestTelescope::foilLength);
    FitsTable angles("ANGLEGRID", {{"ANGLE", "1D", "rad"}});
    // The foil's own angle is a grid point, so its reflectivity needs no interpolation. The last
    // angle lies beyond a right angle, pi / 2 = 1.571.
    for (const double angle : {0.0, grazing, 0.1, 1.6}) angles.row({angle});
    writeFits(folder / "angles.fits", {angles});
    ProgramResult result =
        runProgram("vmqreftable", folder.path(),
                   {"instrume=XRT1", "atomicfile=atomic.fits", "atmscafile=scattering.fits",
                    "atmsctng=SFTEST", "energyfile=energies.fits", "anglefile=angles.fits",
                    "mirrorfile=telescope.fits", "outfile=reflectivity.fits"});
    ASSERT_EQ(result.status, 0) << result.err;
    // Index 1 is the second angle of the grid, the grazing one.
    const double reflected = readColumn(folder / "reflectivity.fits", "1", "RefProb01").at(1);
    ASSERT_GT(reflected, 0.5);

    const int photons = 20000;
    for (const char* argument :
         {"energy=1", "numphoton=20000", "seed=5", "source=point", "offaxis=0", "roll=0",
          "annulus=59.9 60.4 0 360", "scattermode=none", "externobjects=none", "outeafile=ea.fits",
          "outphistfile=NONE"})
        arguments.push_back(argument);
    result = runProgram("vmqraytrace", folder.path(),
                        withChanges(arguments, {"frontreffile=reflectivity.fits"}));
    ASSERT_EQ(result.status, 0) << result.err;
    const auto ring = [](double outer, double inner) {
        return std::numbers::pi * (outer * outer - inner * inner) / 100;
    };
    const double aperture = ring(60.4, 59.9), open = ring(foil.topInR, foil.botInR);
    // The chance that a photon spread evenly over the annulus enters the foil's opening and
    // survives both reflections.
    const double share = reflected * reflected * open / aperture;
    // The tolerance is four standard deviations of a binomial count. For a share of 0.5 and 20000
    // photons it is 4 * sqrt(0.25 / 20000), or 1.4% of the aperture.
    EXPECT_NEAR(readColumn(folder / "ea.fits", "EFFAREA1", "EFFAREA").at(0), share * aperture,
                4 * aperture * std::sqrt(share * (1 - share) / photons));
}
