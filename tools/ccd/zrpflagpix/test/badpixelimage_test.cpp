/*
 * Tests the drawing of CCD pixels into an image of 1810 by 1810 cells, the counts kept along the
 * way, and the plain image of one CCD. Cells that nothing was drawn into are null.
 */
#include "badpixelimage.h"

#include <gmock/gmock.h>

using namespace zrpflagpixlib;
using namespace ccdstatus;

// Outside hides bad, and bad hides the calibration source, but only the value is decided that way:
// a bad pixel beyond the window adds to both counts.
TEST(BadPixelImage, ShowsTheWorstOfAPixelAndCountsAll) {
    const struct {
        const char* name;
        StatusWord flags;
        int value, good, source, bad, outside;
    } cases[] = {
        {"good", bitOf(nearBadPixel), 0, 1, 0, 0, 0},
        {"source", bitOf(calibrationSource), 1, 0, 1, 0, 0},
        {"bad", bitOf(badPixel), 2, 0, 0, 1, 0},
        {"bad in the source", bitsOf(badPixel, calibrationSource), 2, 0, 1, 1, 0},
        {"bad beyond the window", bitsOf(badPixel, outOfWindow), -1, 0, 0, 1, 1},
        {"beyond the area", bitOf(outOfArea), -1, 0, 0, 0, 1},
    };
    for (const auto& test : cases) {
        PixelStatusMap map;
        map.at(3, 10, 20) = test.flags;
        BadPixelImage image;
        // CCD 3, the place 1810, 7 in the image, then ACTX 10 and ACTY 20. Places count from 1,
        // hence row 6 and column 1809 below.
        image.draw({3, 1810, 7, 10, 20}, map, bitOf(badPixel));
        EXPECT_EQ(image.rows()[6][1809], test.value) << test.name;
        const auto& counts = image.counts();
        EXPECT_EQ(counts.good, test.good) << test.name;
        EXPECT_EQ(counts.calibrationSource, test.source) << test.name;
        EXPECT_EQ(counts.bad, test.bad) << test.name;
        EXPECT_EQ(counts.outOfArea, test.outside) << test.name;
        // A pixel outside has the value -1 and leaves its cell null, so the number falls by one
        // only for values from 0 up.
        EXPECT_EQ(image.nullCells(), 1810 * 1810 - (test.value >= 0)) << test.name;
    }
}

// Each pixel breaks one limit. The map is empty, so one that got through would count as good.
TEST(BadPixelImage, IgnoresPixelsWithoutAPlace) {
    const PixelStatusMap map;
    BadPixelImage image;
    const MaskPixel pixels[] = {{0, 0, 5, 1, 1},    {0, 5, 0, 1, 1}, {0, 1811, 5, 1, 1},
                                {0, 5, 1811, 1, 1}, {4, 5, 5, 1, 1}, {0, 5, 5, -1, 1},
                                {0, 5, 5, 1, 641}};
    for (const MaskPixel& pixel : pixels) image.draw(pixel, map, 0);
    EXPECT_EQ(image.counts().good, 0);
    EXPECT_EQ(image.nullCells(), 1810 * 1810);
}

TEST(CcdImage, RunsAlongActxFirst) {
    PixelStatusMap map;
    // Flag 36 is bit 35, which would be lost if the image held only 32 bits.
    map.at(1, 10, 20) = bitOf(thirdPrecedingRow);
    EXPECT_EQ(ccdImage(map, 1)[19][9], 0x800000000);
    EXPECT_EQ(ccdImage(map, 0)[19][9], 0);
}
