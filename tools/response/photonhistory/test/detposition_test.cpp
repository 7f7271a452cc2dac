/*
 * Checks the order of the steps from millimetres at the focal plane to detector pixels: flip,
 * turn, divide by the pixel size, add the axis.
 */
#include "detposition.h"

#include <gmock/gmock.h>

TEST(DetTransform, TurnsAndFlipsTheFocalPlane) {
    const struct {
        double xflip, yflip, rotation, x, y;
    } cases[] = {{1, 1, 0, 12, 21},
                 {-1, 1, 0, 8, 21},
                 {1, -1, 0, 12, 19},
                 {1, 1, 90, 8, 21},
                 {-1, 1, 90, 8, 19}};
    for (const auto& [xflip, yflip, rotation, x, y] : cases) {
        // A pixel is 0.5 mm wide and 1 mm high. The photon is 1 mm from the axis on both axes.
        const photonhistory::DetTransform toDet({.optaxisx = 10,
                                                 .optaxisy = 20,
                                                 .detxscl = 0.5,
                                                 .detyscl = 1,
                                                 .optxflip = xflip,
                                                 .optyflip = yflip,
                                                 .rotation = rotation});
        // In the last case the flip takes (1, 1) to (-1, 1) and the turn takes that to (-1, -1),
        // which is 2 pixels left and 1 down: (8, 19). Turning first would give (12, 21).
        const photonhistory::DetPosition place = toDet(1, 1);
        EXPECT_NEAR(place.x, x, 1e-12) << xflip << yflip << rotation;
        EXPECT_NEAR(place.y, y, 1e-12) << xflip << yflip << rotation;
    }
}
