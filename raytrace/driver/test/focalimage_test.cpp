/*
 * Puts single photons at chosen places and checks which square pixel, or which circle around the
 * centre, each one counts in.
 */
#include "focalimage.h"

#include <gmock/gmock.h>

using testing::DoubleEq;
using testing::ElementsAre;

TEST(FocalImage, PixelsLieAroundTheCentre) {
    FocalImage image(1, 2);
    image.add(0, 0, 1);
    image.add(1.5, 0, 1);
    image.add(-2.9, -2.9, 1);
    image.add(0.9, 2.9, 1);
    for (const double outside : {-3.1, 3.1}) {
        image.add(outside, 0, 1);
        image.add(0, outside, 1);
    }
    // Pixels are 2 wide and reach from -3 to 3; x runs fastest, so (1.5, 0) is in column 2 of row
    // 1, at index 5.
    EXPECT_THAT(image.pixels(), ElementsAre(1, 0, 0, 0, 1, 1, 0, 1, 0));
    EXPECT_EQ(image.photonsInImage(), 4);
    image.reset();
    EXPECT_THAT(image.pixels(), testing::Each(0));
}

TEST(FocalImage, EncirclesTheEnergyWithinEachRadius) {
    FocalImage image(4, 0.5, false);
    EXPECT_THAT(image.encircledEnergy(), testing::Each(0));
    image.add(0, 0, 1);
    image.add(0.3, 0.4, 2);  // on a radius
    image.add(0, -1.2, 1);
    image.add(5, 0, 4);
    // The radii are 0, 0.5, 1 and 1.5. The total of 8 includes the weight 4 outside them, hence
    // 1/8, 3/8, 3/8 and 4/8.
    EXPECT_THAT(image.encircledEnergy(),
                ElementsAre(DoubleEq(0.125), DoubleEq(0.375), DoubleEq(0.375), DoubleEq(0.5)));
    EXPECT_EQ(image.photonsWithinRadii(), 3);
}
