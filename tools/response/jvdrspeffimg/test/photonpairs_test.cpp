/*
 * Sends hand-placed photons through PhotonPairs and checks pixel hits, telescope sums and block
 * counts, then checks where momentsOf puts the axis and the baffle. The imager keeps the default
 * transforms, so a photon's mm are simply added to the axis of a moment. The expected sums follow
 * from one weight: the exposure divided by the photons traced for that off-axis bin.
 */
#include "photonpairs.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>

using photonhistory::ArrivedPhoton;
using namespace jvdrspeffimg;
using testing::ElementsAre;

namespace {

/// Four pixels of 0.5 mm, from 0.25 to 1.25 mm, and openings of 1 mm around the middle.
Imager smallImager() {
    const RawAxis axis{.size = 2, .scale = 0.5};
    return {.raw = {axis, axis},
            .toRegion = photonhistory::DetTransform(),
            .toDetector = photonhistory::DetTransform(),
            .apertures = {{{1, 0}, {1, 100}}}};
}
constexpr Moment middle{0.75, 0.75, 0.75, 0.75, 1};

ArrivedPhoton photonAt(double x, double y, double slope = 0) {
    // Makes the direction a unit vector pointing down, since xdir² + zdir² = zdir² (1 + slope²) =
    // 1.
    const double zdir = -1 / std::sqrt(1 + slope * slope);
    return {.number = 1, .path = "20622072", .x = x, .y = y, .xdir = slope * zdir, .zdir = zdir};
}

}  // namespace

TEST(PhotonPairs, ArriveInTheirPixels) {
    // Hits run along x first. A photon at -0.1 lands at 0.75 - 0.1 = 0.65 mm, in the first pixel;
    // the outer edges at 0.25 and 1.25 mm still belong to the detector. With a slope of 0.01 it
    // was 1 mm further right at the upper opening, 100 mm up: -0.1 becomes 0.9 and passes, 0.1
    // becomes 1.1 and is stopped.
    const struct {
        const char* place;
        ArrivedPhoton photon;
        std::vector<double> hits;
    } cases[] = {
        {"lower left", photonAt(-0.1, -0.1), {1, 0, 0, 0}},
        {"lower right", photonAt(0.1, -0.1), {0, 1, 0, 0}},
        {"the lower edges", photonAt(-0.5, -0.5), {1, 0, 0, 0}},
        {"the upper edges", photonAt(0.5, 0.5), {0, 0, 0, 1}},
        {"beside the detector", photonAt(0.51, 0), {0, 0, 0, 0}},
        {"through the upper opening", photonAt(-0.1, -0.1, 0.01), {1, 0, 0, 0}},
        {"beside the upper opening", photonAt(0.1, -0.1, 0.01), {0, 0, 0, 0}},
    };
    for (const auto& [place, photon, hits] : cases) {
        PhotonPairs pairs(smallImager(), {{middle}}, {{.photons = {1}}}, 1);
        EXPECT_TRUE(pairs.add(photon, {0, 0, 0})) << place;
        EXPECT_EQ(pairs.sums()[0].hits, hits) << place;
        // A photon that hits no pixel still counts as coming from the telescope.
        EXPECT_EQ(pairs.sums()[0].fromTelescope, 1) << place;
        EXPECT_EQ(pairs.blocks()[0], std::ranges::count(hits, 1)) << place;
    }
}

TEST(PhotonPairs, ShareTheExposureOfTheirOffAxisBin) {
    const Moment away{5, 0.75, 5, 0.75, 20}, half{1, 0.75, 1, 0.75, 4};
    PhotonPairs pairs(smallImager(), {{middle, away, half}, {away}},
                      {{.photons = {8, 2}}, {.photons = {5, 8}}}, 4);
    // Takes the first off-axis bin and its second photon count, so 25 s over 2 photons give 12.5.
    // The middle moment adds 1 / 2 to the third pixel, half adds 4 / 2 to the fourth, and away
    // lands beside the detector.
    pairs.add(photonAt(-0.1, 0), {0, 1, 1});
    // Weighs 20 / 5 = 4 and misses.
    pairs.add(photonAt(-0.1, 0), {1, 0, 2});
    EXPECT_THAT(pairs.sums()[1].hits, ElementsAre(0, 0, 0.5, 2));
    EXPECT_EQ(pairs.sums()[1].hitCount, 2);
    EXPECT_EQ(pairs.sums()[1].fromTelescope, 12.5);
    EXPECT_THAT(pairs.sums()[0].hits, ElementsAre(0, 0, 0, 0));
    EXPECT_EQ(pairs.sums()[0].fromTelescope, 4);
    // One photon raises its block by 1, though it hit at two moments.
    EXPECT_THAT(pairs.blocks(), ElementsAre(0, 1, 0, 0));
}

TEST(Moments, TurnTheBaffleAboutTheMiddleAndShiftIt) {
    const RawAxis axis{.size = 2, .scale = 0.5};
    const TimeBin bin{.axisx = 1,
                      .axisy = 2,
                      .deltarawx = 4,
                      .deltarawy = 2,
                      .sinangle = 1,
                      .cosangle = 0,
                      .exposure = 3};
    // From half a mm right of the middle to half a mm above it, and on by 2 and 1 mm.
    const auto moments =
        momentsOf({{}, {bin}}, {axis, axis}, {.xcen = 2.5, .ycen = 1.5, .apertures = {}});
    EXPECT_TRUE(moments.at(0).empty());
    const auto& [axisx, axisy, bafflex, baffley, exposure] = moments.at(1).at(0);
    // The turn comes before the shift; the other way round, the baffle would be at -0.25 and 2.25
    // + 1 = 3.25.
    EXPECT_THAT((std::array{axisx, axisy, bafflex, baffley, exposure}),
                ElementsAre(0.5, 1, 2.75, 2.25, 3));
}

TEST(PhotonPairs, LeaveOutOtherPaths) {
    PhotonPairs pairs(smallImager(), {{middle}}, {{.photons = {1}}}, 1);
    ArrivedPhoton photon = photonAt(0, 0);
    photon.path = "2062";
    // Unlike a photon that misses, one of another path is refused and leaves the sums alone.
    EXPECT_FALSE(pairs.add(photon, {0, 0, 0}));
    EXPECT_EQ(pairs.sums()[0].fromTelescope, 0);
    EXPECT_EQ(pairs.blocks()[0], 0);
}
