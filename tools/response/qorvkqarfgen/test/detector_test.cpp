/*
 * Checks which pixel a place belongs to, on a grid without gaps and on one with gaps of 0.2. Both
 * must agree except at 2.4, which lies on a pixel of the first and in a gap of the second.
 */
#include "detector.h"

#include <gmock/gmock.h>

using namespace qorvkqarfgen;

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
    // Pixels count from 0: the last one, (3, 2), gives 3 + 20 = 23.
    const auto number = [](const std::optional<Pixel>& pixel) {
        return pixel ? static_cast<int>(pixel->x + 10 * pixel->y) : -1;
    };
    for (const auto& [place, x, y, cameraPixel, calorimeterPixel] : cases) {
        EXPECT_EQ(number(camera.at({x, y})), cameraPixel) << place;
        EXPECT_EQ(number(calorimeter.at({x, y})), calorimeterPixel) << place;
    }
    // With gaps, a pixel's upper edge still belongs to it, whereas 4.5 on the grid without gaps
    // belongs to none.
    const double outerEdge = pixelEdges(4, 1, 1, 1, 0.2).upper[3];
    EXPECT_EQ(number(calorimeter.at({outerEdge, 1})), 3);
}
