#include "fitscheck.h"

#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

using mirrortools::getEnergyUnit;
using testing::HasSubstr;
using testing::ThrowsMessage;

TEST(FITSCheck, NamesToolActionAndFile) {
    mirrortools::checkForFITSError(0, "opening", "x.fits");
    mirrortools::nameInFITSErrors("raytrace");
    EXPECT_THAT([] { mirrortools::checkForFITSError(104, "opening", "x.fits"); },
                ThrowsMessage<std::runtime_error>("mirrortools::checkForFITSError() -> raytrace "
                                                  "error: FITSIO error while opening file x.fits"));
}

TEST(EnergyUnit, IsReadWithoutRegardToCaseAndBlanks) {
    const ScratchFolder folder;
    const std::string path = folder / "grid.fits";
    writeFits(
        path,
        {FitsTable("GRID",
                   {{"A", "1D", " KEV "}, {"B", "1D", "ev"}, {"C", "1D", "MeV"}, {"D", "1D"}})});
    fitsfile* file = nullptr;
    int status = 0;
    fits_open_table(&file, path.c_str(), READONLY, &status);
    ASSERT_EQ(status, 0);
    EXPECT_EQ(getEnergyUnit(file, path, 1), mirrortools::KEV);
    EXPECT_EQ(getEnergyUnit(file, path, 2), mirrortools::EV);
    EXPECT_THAT([&] { getEnergyUnit(file, path, 3); },
                ThrowsMessage<std::runtime_error>(
                    HasSubstr("Energy column must have TUNIT of eV or keV, in file " + path)));
    EXPECT_THAT([&] { getEnergyUnit(file, path, 4); },
                ThrowsMessage<std::runtime_error>(HasSubstr("checking units of energy in")));
    fits_close_file(file, &status);
}
