#include "detector.h"

#include <gmock/gmock.h>

using namespace qorvkqarfgen;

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
        const DetTransform toDet({.optaxisx = 10,
                                  .optaxisy = 20,
                                  .detxscl = 0.5,
                                  .detyscl = 1,
                                  .optxflip = xflip,
                                  .optyflip = yflip,
                                  .rotation = rotation});
        const DetPosition place = toDet(1, 1);
        EXPECT_NEAR(place.x, x, 1e-12) << xflip << yflip << rotation;
        EXPECT_NEAR(place.y, y, 1e-12) << xflip << yflip << rotation;
    }
}

TEST(PixelGrid, GivesThePixelOfAPlace) {
    const auto grid = [](double gap) {
        return PixelGrid(pixelEdges(4, 1, 1, 1, gap), pixelEdges(3, 1, 1, 1, gap), gap > 0);
    };
    const PixelGrid camera = grid(0), calorimeter = grid(0.2);
    const struct {
        const char* place;
        double x, y;
        int cameraPixel, calorimeterPixel;  ///< x + 10 y, or -1
    } cases[] = {{"the first pixel", 1, 1, 0, 0},
                 {"the last pixel", 4, 3, 23, 23},
                 {"the lower edges", 0.5, 0.5, 0, 0},
                 {"a gap", 2.4, 1, 1, -1},
                 {"before the first column", 0.49, 1, -1, -1},
                 {"behind the last row", 1, 3.51, -1, -1},
                 {"the last edge", 4.5, 1, -1, -1},
                 {"not a place", NAN, 1, -1, -1}};
    const auto number = [](const std::optional<Pixel>& pixel) {
        return pixel ? static_cast<int>(pixel->x + 10 * pixel->y) : -1;
    };
    for (const auto& [place, x, y, cameraPixel, calorimeterPixel] : cases) {
        EXPECT_EQ(number(camera.at({x, y})), cameraPixel) << place;
        EXPECT_EQ(number(calorimeter.at({x, y})), calorimeterPixel) << place;
    }
    const double outerEdge = pixelEdges(4, 1, 1, 1, 0.2).upper[3];
    EXPECT_EQ(number(calorimeter.at({outerEdge, 1})), 3);
}
