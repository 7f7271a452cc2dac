/*
 * Checks PhotonSelection on a detector of twelve pixels: how much an accepted photon adds to each
 * sum, which counter a lost one raises, and which region it is held against. Photons are given in
 * mm from the optical axis, which lies between the second and third columns in the middle row. So
 * x = 0.5, y = 0 is the centre of the pixel with the indices (2, 1).
 */
#include "photonselection.h"

#include <gmock/gmock.h>

#include "testing/scratchfolder.h"

using photonhistory::ArrivedPhoton;
using namespace qorvkqarfgen;
using testing::ElementsAre;

namespace {

/// 4 x 3 pixels of 1 mm around the optical axis; those of the first column have no efficiency.
Detector smallDetector() {
    // Indexed as [x][y], so each inner list is a column: the second column is group 0, and the
    // third and fourth are group 1.
    const merzoq::Image<int> groups{{-1, -1, -1}, {0, 0, 0}, {1, 1, 1}, {1, 1, 1}};
    // Puts the axis at (2.5, 2) in pixels that count from 1: a photon at (-0.5, -1) arrives at (2,
    // 1).
    return {.toDet = photonhistory::DetTransform({.optaxisx = 2.5, .optaxisy = 2}),
            .grid = PixelGrid(pixelEdges(4, 1, 1, 1, 0), pixelEdges(3, 1, 1, 1, 0), false),
            .efficiencies = {.qe = {.count = 2, .group = groups},
                             .contamination = {.count = 2, .group = groups},
                             .filterheight = 10,
                             .filterradius = 2},
            .pixelWeights = merzoq::Image<double>(4, {1, 1, 0.5})};
}

const merzoq::Image<double>& fullExposure(std::size_t) {
    // Static, because PhotonSelection keeps a pointer to the image after the call.
    static const merzoq::Image<double> full(4, {1, 1, 1});
    return full;
}

ArrivedPhoton photonAt(double x, double y) {
    // The path is one that counts as a double reflection, and the photon comes straight down, so
    // it passes the filter's plane where it arrives.
    return {.path = "206220721011", .x = x, .y = y, .zdir = -1};
}

}  // namespace

TEST(PhotonSelection, WeighsEachPhotonByItsPixel) {
    const Detector detector = smallDetector();
    const std::vector<merzoq::Region> none;
    std::vector<std::size_t> bins;
    merzoq::Image<double> exposure;
    PhotonSelection selection(detector, none,
                              [&](std::size_t bin) -> const merzoq::Image<double>& {
                                  bins.push_back(bin);
                                  // Overwrites the image that was handed out before. That is
                                  // allowed because the selection asks again when the bin changes
                                  // and has no more use for the old one.
                                  exposure.assign(4, {bin == 0 ? 1.0 : 0.25, 1, 1});
                                  return exposure;
                              },
                              {.energies = 2, .directions = 2, .blocks = 4});
    // These two come from the first energy and bin. The second lands in the last row, where half
    // of the pixel is free, so together they weigh 1 + 0.5 = 1.5.
    selection.add(photonAt(0.5, 0), {0, 0, 0});
    selection.add(photonAt(0.5, 1), {0, 0, 0});
    selection.add(photonAt(-0.5, -1), {0, 1, 1});
    // Twice the same photon in the second bin, where its row is exposed for a quarter of the time:
    // 2 * 0.25 = 0.5.
    selection.add(photonAt(0.5, -1), {1, 1, 3});
    selection.add(photonAt(0.5, -1), {1, 1, 3});

    const PhotonSums& sums = selection.sums();
    EXPECT_THAT(sums.weights, ElementsAre(ElementsAre(1.5, 0), ElementsAre(1, 0.5)));
    // The groups count photons and not weights: the one at x = -0.5 is on group 0 and the other
    // four are on group 1.
    EXPECT_THAT(sums.qeGroups, ElementsAre(1, 4));
    EXPECT_THAT(sums.contaminationGroups, ElementsAre(1, 4));
    EXPECT_THAT(sums.blocks, ElementsAre(2, 1, 0, 2));
    // Five photons, but one request for each bin.
    EXPECT_THAT(bins, ElementsAre(0, 1));
}

TEST(PhotonSelection, LeavesOutWhatTheDetectorDoesNotSee) {
    // Not const, as each case sets hasFilter. The selection sees the change through its reference.
    Detector detector = smallDetector();
    const std::vector<merzoq::Region> none;
    ArrivedPhoton singleReflection = photonAt(0.5, 0), slanting = photonAt(0.5, 0);
    singleReflection.path = "20621011";
    // It came through the filter's plane 2.1 mm from the axis, and would be 1.1 mm from it behind
    // the detector.
    slanting.xdir = -0.16 * 0.98;
    // The slope is 0.16, so over the height of 10 the photon moves 1.6: from 0.5 back to 2.1,
    // outside the radius of 2, or the wrong way to -1.1, inside it.
    slanting.zdir = -0.98;
    using Counts = PhotonSums::Counts;
    // The last two cases share a photon, so the filter alone makes the difference. The one at x =
    // 3 arrives at 5.5, beyond the last edge at 4.5, and the one at x = -1.5 in the first column,
    // which has no efficiency.
    const struct {
        const char* photon;
        ArrivedPhoton values;
        bool hasFilter;
        long long Counts::* count;
    } cases[] = {{"regular", photonAt(0.5, 0), true, &Counts::accepted},
                 {"reflected once", singleReflection, true, &Counts::otherPath},
                 {"beside the pixels", photonAt(3, 0), true, &Counts::besidePixels},
                 {"on a dead pixel", photonAt(-1.5, 0), true, &Counts::withoutQe},
                 {"beside the filter", slanting, true, &Counts::besideFilter},
                 {"without a filter", slanting, false, &Counts::accepted}};
    for (const auto& [photon, values, hasFilter, count] : cases) {
        detector.hasFilter = hasFilter;
        PhotonSelection selection(detector, none, fullExposure, {1, 1, 1});
        selection.add(values, {0, 0, 0});
        EXPECT_EQ(selection.sums().counts.*count, 1) << photon;
        // The block must count a photon if it was accepted, and not if it was lost.
        EXPECT_EQ(selection.sums().counts.accepted, selection.sums().blocks[0]) << photon;
    }
}

TEST(PhotonSelection, TakesPixelsWhoseCentresLieInTheRegionOfTheirBin) {
    const ScratchFolder folder;
    // Reaches from 1.5 to 2.5 in x and from 1.75 to 2.25 in y, around the centre (2, 2).
    writeText(folder / "left.reg", "image;box(2,2,1,0.5,0)\n");
    // Reaches from 2.05 to 3.95 in x, so it covers part of the left pixel but not its centre.
    writeText(folder / "right.reg", "image;box(3,2,1.9,0.5,0)\n");  // also on the left pixel
    const auto regions = merzoq::setupregionstruct({folder / "left.reg", folder / "right.reg"});
    const Detector detector = smallDetector();
    // edgeOfLeft arrives at (2.4, 2.4), outside both boxes, yet counts for the left one because
    // its pixel's centre is inside. edgeOfRight arrives at (2.6, 2).
    const ArrivedPhoton left = photonAt(-0.5, 0), edgeOfLeft = photonAt(-0.1, 0.4),
                        right = photonAt(0.5, 0), edgeOfRight = photonAt(0.1, 0);
    const struct {
        const char* photons;
        std::vector<ArrivedPhoton> values;
        std::vector<long long> inBins;
    } cases[] = {{"on the left pixel", {left, edgeOfLeft, left, edgeOfLeft}, {4, 0}},
                 {"on the right pixel", {edgeOfRight, right, edgeOfRight}, {0, 3}},
                 {"on both", {edgeOfRight, edgeOfLeft, right}, {1, 2}}};
    for (const auto& [photons, values, inBins] : cases) {
        PhotonSelection selection(detector, regions, fullExposure, {1, 2, 2});
        // Sends the same photons through both bins, with the bin as the block too, so that blocks
        // shows how many each region took.
        for (const std::size_t bin : {0, 1})
            for (const ArrivedPhoton& photon : values) selection.add(photon, {bin, 0, bin});
        EXPECT_EQ(selection.sums().blocks, inBins) << photons;
    }
}
