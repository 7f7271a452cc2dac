/*
 * Checks the helpers of the quick-look display, which take every argument by pointer in the manner
 * of Fortran: detector to sky and back, the range of the sky shown, the attitude in a history
 * card, smoothing, filling of footprints and the ranking of counts. The tests share only the
 * attitude and the focal length below.
 */
#include <gmock/gmock.h>

#include <numeric>

#include "zandrok.h"

using testing::ElementsAre;

namespace {

const double euler[] = {50, 60, 75};
const double focalLength = 4500;

}  // namespace

TEST(QuickLookSky, ComesBackFromTheDetector) {
    const double x = 3, y = -2;
    double ra = 0, dec = 0, backX = 0, backY = 0;
    detxy2radec_(&x, &y, euler, &focalLength, &ra, &dec);
    radec2detxy_(&ra, &dec, euler, &focalLength, &backX, &backY);
    EXPECT_NEAR(backX, x, 1e-9);
    EXPECT_NEAR(backY, y, 1e-9);

    const double behindRa = 230, behindDec = -30;  // opposite the pointing
    // The second Euler angle of 60 puts the pointing at declination 30, so (230, -30) lies exactly
    // behind. Such a place has no image on the detector, and backX keeps the 3 of the call before.
    radec2detxy_(&behindRa, &behindDec, euler, &focalLength, &backX, &backY);
    EXPECT_NEAR(backX, x, 1e-9);
}

TEST(QuickLookSky, KnowsItsRange) {
    const struct {
        const char* where;
        double euler[3];
        double ramin, ramax, decmax;
    } cases[] = {{"around the 0 of right ascension", {0, 90, 90}, -1, 1, 1},
                 {"around the pole", {0, 0, 0}, 0, 360, 90}};
    const float low = -78.5466F, high = 78.5466F;  // a degree
    for (const auto& [where, angles, ramin, ramax, decmax] : cases) {
        double ra[9], dec[9], range[4];
        // An Euler angle of 90 points at the equator, where the range runs through 0 as -1 to 1
        // instead of 0 to 360. With the pole in view every right ascension occurs.
        get_ra_dec_border_(angles, &focalLength, ra, dec, &low, &high, &low, &high);
        getminmaxradec_(ra, dec, &range[0], &range[1], &range[2], &range[3]);
        EXPECT_NEAR(range[0], ramin, 1e-3) << where;
        EXPECT_NEAR(range[1], ramax, 1e-3) << where;
        EXPECT_NEAR(range[3], decmax, 1e-3) << where;
    }
}

TEST(QuickLookHistory, TellsTheAttitude) {
    double angles[] = {1, 2, 3};
    const std::string card = "HISTORY    (mean)=(50.25, 60.5, -75)", other = "HISTORY mean=(1, 2)";
    // A card without the exact "(mean)=" leaves the angles alone. The length goes last, since the
    // text needs no terminator.
    geteuler_(other.data(), angles, static_cast<int>(other.size()));
    EXPECT_THAT(angles, ElementsAre(1, 2, 3));
    geteuler_(card.data(), angles, static_cast<int>(card.size()));
    EXPECT_THAT(angles, ElementsAre(50.25, 60.5, -75));
}

TEST(QuickLookImage, IsSmoothedWithinItsBorder) {
    // Only the first 4 by 4 cells count.
    std::vector<float> image(64, 0);
    image[8 * 1 + 1] = 9;
    image[8 * 3 + 3] = 5;
    image[8 * 5 + 1] = 100;
    const int side = 8, binning = 2, width = 3;
    float low = 0, high = 0;
    // A side of 8 binned by 2 leaves 4 by 4 cells. Cell (1,1) becomes 9 / 9 = 1 and cell (2,2)
    // becomes (9 + 5) / 9, which shows that sums use the unsmoothed values. Cell (3,3) lies on the
    // border and keeps its 5; that counts for high, while empty border cells don't pull low down
    // to 0.
    smooth_(image.data(), &side, &binning, &width, &low, &high);
    EXPECT_EQ(image[8 * 1 + 1], 1);
    EXPECT_FLOAT_EQ(image[8 * 2 + 2], 14 / 9.0F);
    EXPECT_EQ(image[8 * 3 + 3], 5);
    EXPECT_EQ(low, 1);
    EXPECT_EQ(high, 5);
}

TEST(QuickLookImage, TakesClockwiseFootprints) {
    std::vector<float> image(1536 * 1536, 0);
    const int binning = 1;
    float low = 999, high = -999;
    const float left[] = {-2, -2, 2.5F, 2.5F}, up[] = {1, 2, 2, 1};
    const float right[] = {2.5F, 2.5F, -2, -2};
    // The same rectangle, first with its corners running counterclockwise, leaves the image and
    // its limits untouched.
    fillzhvimage_(&binning, image.data(), right, up, &low, &high);
    EXPECT_EQ(high, -999);
    fillzhvimage_(&binning, image.data(), left, up, &low, &high);
    EXPECT_FLOAT_EQ(std::accumulate(image.begin(), image.end(), 0.0F), 4 / 752.988F);
    EXPECT_FLOAT_EQ(high, 1 / 752.988F);
}

TEST(QuickLookColours, FollowTheCounts) {
    float values[30] = {5, 7, 5};
    int rank[30], order[30];
    sort_pixel_(values, rank, order);
    // Cells are ordered from the highest value down, and among equals the later one comes first: 7
    // at place 1, then the fives at 2 and 0, then the zeros from 29. The rank is the inverse, the
    // position of each cell in that order.
    EXPECT_THAT(std::vector(order, order + 4), ElementsAre(1, 2, 0, 29));
    EXPECT_THAT(std::vector(rank, rank + 3), ElementsAre(2, 0, 1));
}
