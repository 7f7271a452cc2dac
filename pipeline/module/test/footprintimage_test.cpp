/*
 * Checks two steps of drawing the detector's footprint on the sky: filling a convex polygon into
 * an image, and turning the corners of the field by the roll angle. The polygon cases all go
 * through painted(), which draws into a fresh image and lists the pixels that are no longer 0. The
 * corners are computed twice from one telescope definition, at roll 0 and roll 90, and compared
 * with each other.
 */
#include <gmock/gmock.h>

#include <memory>

#include "mission/test/teldeffile.h"
#include "testing/scratchfolder.h"
#include "zandrok.h"

namespace {

using Pixels = std::vector<std::pair<int, int>>;  ///< column and row

/// The pixels that a polygon covers in an image of 5 by 5.
Pixels painted(std::vector<double> x, std::vector<double> y) {
    const std::unique_ptr<FootprintImage, decltype(&releaseImage)> image(allocateImage(5, 5),
                                                                         releaseImage);
    blankImage(image.get(), 0);
    // The outline is closed by repeating its first corner, but the count passed on leaves the
    // repeat out: a square gives arrays of five and a count of 4.
    x.push_back(x[0]);
    y.push_back(y[0]);
    incrementConvexPolygonInImage(image.get(), x.data(), y.data(), static_cast<int>(x.size()) - 1,
                                  1);
    Pixels found;
    for (int row = 0; row < image->height; ++row)
        for (int column = 0; column < image->width; ++column)
            if (image->rows[row][column] != 0) found.push_back({column, row});
    return found;
}

}  // namespace

// Pixel centres lie at whole numbers. Where an edge runs through centres only some of them count:
// the square from 1 to 3 keeps column 3 but not column 1, and row 2 alone. Polygons partly or
// wholly outside the image, without area or with NaN corners must neither fail nor paint anything
// beyond the image.
TEST(FootprintImage, HoldsWhatLiesInsideAPolygon) {
    const struct {
        const char* polygon;
        std::vector<double> x, y;
        Pixels pixels;
    } cases[] = {
        {"square between centres",
         {1.5, 3.5, 3.5, 1.5},
         {1.5, 1.5, 3.5, 3.5},
         {{2, 2}, {3, 2}, {2, 3}, {3, 3}}},
        {"square through centres", {1, 3, 3, 1}, {1, 1, 3, 3}, {{2, 2}, {3, 2}}},
        {"diamond",
         {2, 4, 2, 0},
         {0, 2, 4, 2},
         {{2, 1}, {3, 1}, {0, 2}, {1, 2}, {2, 2}, {3, 2}, {2, 3}, {3, 3}}},
        {"across the corner", {-9, 0.5, 0.5, -9}, {3.5, 3.5, 99, 99}, {{0, 4}}},
        {"outside", {7, 9, 9, 7}, {1, 1, 3, 3}, {}},
        {"flat", {0, 4, 4, 0}, {2, 2, 2, 2}, {}},
        {"unknown place", {NAN, NAN, NAN, NAN}, {1, 1, 3, 3}, {}},
        {"beyond all numbers",
         {-1e300, 1e300, 1e300, -1e300},
         {1.5, 1.5, 2.5, 2.5},
         {{0, 2}, {1, 2}, {2, 2}, {3, 2}, {4, 2}}},
    };
    for (const auto& [polygon, x, y, pixels] : cases) EXPECT_EQ(painted(x, y), pixels) << polygon;
}

TEST(Footprint, TurnsWithTheRollAngle) {
    const ScratchFolder folder;
    teldef_coord_record* const teldef =
        norv_coord_init("", "", writeCalorimeter(folder / "teldef.fits").c_str());
    ASSERT_NE(teldef, nullptr);
    double x[5], y[5], turnedX[5], turnedY[5];
    zhv_skycornercoord(teldef, 9, x, y, 20, 40, 0);
    zhv_skycornercoord(teldef, 9, turnedX, turnedY, 20, 40, 90);
    norv_coord_free(teldef);
    for (int corner = 0; corner < 5; ++corner) {
        // A quarter turn about the pointing at (20, 40) takes an offset (dx, dy) to (-dy, dx), so
        // a corner at (21, 42) would move to (18, 41).
        EXPECT_NEAR(turnedX[corner], 20 - (y[corner] - 40), 1e-9) << corner;
        EXPECT_NEAR(turnedY[corner], 40 + (x[corner] - 20), 1e-9) << corner;
    }
}
