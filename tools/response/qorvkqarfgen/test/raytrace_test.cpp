#include <gmock/gmock.h>

#include "exposuremaps.h"
#include "program.h"
#include "responsematrix.h"
#include "scratchfolder.h"
#include "testtelescope.h"

TEST(RayTracedArea, IsTheTelescopesForASourceOnTheAxis) {
    const ScratchFolder folder;
    TestTelescope telescope({60, 62});
    telescope.frontReflectivity = 0.8;
    std::vector<std::string> arguments = writeTelescope(folder.path(), telescope);
    for (const char* argument :
         {"numphoton=3000", "energy=1 2 4", "seed=5", "misalign=-1 -1 -1 -1 -1 -1",
          "externobjects=none", "source=point", "offaxis=0", "roll=-360", "phisttype=brief",
          "resplaneonly=yes", "outphistfile=photons.fits", "outeafile=area.fits"})
        arguments.push_back(argument);
    const ProgramResult traced = runProgram("vmqraytrace", folder.path(), arguments);
    ASSERT_EQ(traced.status, 0) << traced.err;

    writeFits(folder / "map.fits", exposureMap({.xsize = 101, .ysize = 101}));
    writeFits(folder / "file.rmf", responseMatrix({0.5, 1.5, 2.5, 5.5}));
    const ProgramResult result = runProgram(
        "qorvkqarfgen", folder.path(),
        {"instrume=ZRP", "emapfile=map.fits", "qefile=NONE", "contamifile=NONE", "rmffile=file.rmf",
         "onaxisffile=area.fits", "onaxiscfile=area.fits", "outfile=out.arf", "regionfile=NONE",
         "vmqevtfile=photons.fits", "minphoton=1"});
    ASSERT_EQ(result.status, 0) << result.err;

    const std::vector<double> expected = readColumn(folder / "area.fits", "EFFAREA1", "EFFAREA");
    const std::vector<double> areas = readColumn(folder / "out.arf", "SPECRESP", "SPECRESP");
    ASSERT_EQ(expected.size(), 3);
    for (int energy = 0; energy < 3; ++energy)
        EXPECT_NEAR(areas.at(energy) / expected[energy], 1, 1e-6) << energy;
}
