/*
 * Loads two small map files into the same map, one after the other, and checks the lookups against
 * the second. A table without rows must then be refused with a message that names the file.
 */
#include "pixelmap.h"

#include <gmock/gmock.h>

#include "testing/fitstable.h"
#include "testing/scratchfolder.h"

TEST(PixelMap, HoldsWhatTheFileSays) {
    const ScratchFolder folder;
    const auto table = [] {
        return FitsTable("PIXMAP", {{"PIXEL", "1I"},
                                    {"XMSIDE", "1I"},
                                    {"XMPIXEL", "1I"},
                                    {"SPCQUAD", "1I"},
                                    {"SPCPIXEL", "1I"}});
    };
    // Pixel 30 is only in this file, so it shows whether the second load empties the map: its
    // values must be 0 afterwards.
    writeFits(folder / "old.fits", {table().row({30, 1, 1, 1, 1})});
    // The rows are out of pixel order and pixel 7 comes twice; its later row, 11 to 14, must win.
    writeFits(folder / "map.fits",
              {table().row({7, 1, 2, 3, 4}).row({2, 5, 6, 7, 8}).row({7, 11, 12, 13, 14})});
    qmvpixelmap::DataType map;
    qmvpixelmap::load(folder / "old.fits", map);
    qmvpixelmap::load(folder / "map.fits", map);
    // The values are doubles because the lookups return doubles, though the maps hold integers.
    const struct {
        int pixel;
        double xmside, xmpixel, spcquad, spcpixel;
    } pixels[] = {{2, 5, 6, 7, 8}, {7, 11, 12, 13, 14}, {30, 0, 0, 0, 0}};
    for (const auto& [pixel, xmside, xmpixel, spcquad, spcpixel] : pixels) {
        EXPECT_EQ(qmvpixelmap::getXMSIDE(map, pixel), xmside) << pixel;
        EXPECT_EQ(qmvpixelmap::getXMPIXEL(map, pixel), xmpixel) << pixel;
        EXPECT_EQ(qmvpixelmap::getSPCQUAD(map, pixel), spcquad) << pixel;
        EXPECT_EQ(qmvpixelmap::getSPCPIXEL(map, pixel), spcpixel) << pixel;
    }

    // The columns are there but no row is, which load must tell from a usable table.
    writeFits(folder / "empty.fits", {table()});
    EXPECT_THAT([&] { qmvpixelmap::load(folder / "empty.fits", map); },
                testing::ThrowsMessage<std::runtime_error>(
                    testing::HasSubstr("empty.fits[PIXMAP], has no data")));
}
