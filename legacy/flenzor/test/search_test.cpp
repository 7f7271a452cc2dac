/*
 * Checks the parts of the search on small square images and lists of times, without files. The
 * clean_chip tests start from bothOff and turn on the step they need, so that their numbers come
 * from it alone. clean_chip empties the pixels it flags, so a test has to build a new image before
 * it searches again.
 */
#include "search.h"

#include <gmock/gmock.h>

#include "interval.h"

using namespace flenzor;
using testing::DoubleNear;
using testing::ElementsAre;

namespace {

struct Bright {
    int x, y, counts;
};

ChipImage makeImage(int size, int background, const std::vector<Bright>& pixels) {
    ChipImage image{size, size, std::vector<int>(size * size, background),
                    std::vector<char>(size * size)};
    for (const Bright& pixel : pixels) image.counts[image.index(pixel.x, pixel.y)] = pixel.counts;
    return image;
}

std::vector<std::pair<int, int>> flaggedPixels(const ChipImage& image) {
    std::vector<std::pair<int, int>> pixels;
    for (int x = 0; x < image.nx; ++x)
        for (int y = 0; y < image.ny; ++y)
            if (image.flagged[image.index(x, y)]) pixels.emplace_back(x, y);
    return pixels;
}

// clean_chip runs a step only for a chance of up to 1, so a larger number leaves it out.
constexpr double off = 10;
const SearchSettings bothOff{off, off, 5, 1, 3, false, false};

// From scipy.special.gammainc(1 + count, mean).
TEST(ChanceOfMore, KeepsSmallChancesAndLargeMeans) {
    const struct {
        int count;
        double mean, chance;
    } cases[] = {{9, 0.5, 1.7096700293489e-10}, {1, 1, 0.264241117657115},
                 {0, 5, 0.993262053000915},     {600, 500, 6.42860111822e-06},
                 {500, 500, 0.488108878301},    {3, 0, 0}};
    // The tolerance is relative, so that a chance near 1e-10 is held as strictly as one near 1,
    // and a mean of 0 must give exactly 0. Only the case of 0 and 5 takes the continued fraction,
    // as its mean isn't below 1 + 0 + 1.
    for (const auto& [count, mean, chance] : cases)
        EXPECT_NEAR(chanceOfMore(count, mean), chance, 1e-5 * chance) << count << " for " << mean;
}

TEST(CleanChip, FindsPixelsAboveTheWholeChip) {
    ChipImage image = makeImage(10, 1, {{4, 6, 30}});
    SearchSettings settings = bothOff;
    settings.prob1 = 1e-6;
    // 99 pixels of 1 and one of 30 make 129 counts, a mean of 129 / 99 = 1.3.
    const ChipResult result = clean_chip(image, findOccupiedBox(image), settings);
    EXPECT_THAT(flaggedPixels(image), ElementsAre(std::pair(4, 6)));
    EXPECT_EQ(result.pixels, 1);
    EXPECT_EQ(result.counts, 129);
    EXPECT_EQ(result.detected, 30);

    // Here more than 3 counts have a chance of about 0.02, far above 1e-6.
    image = makeImage(10, 1, {{4, 6, 3}});
    EXPECT_EQ(clean_chip(image, findOccupiedBox(image), settings).pixels, 0);
}

/// A very bright neighbour hides a pixel until it is flagged itself.
TEST(CleanChip, FindsHiddenPixelsWhenItIterates) {
    SearchSettings settings = bothOff;
    settings.prob2 = 1e-6;
    for (const bool iterate : {false, true}) {
        settings.iterate = iterate;
        ChipImage image = makeImage(12, 1, {{5, 5, 1000}, {5, 6, 30}});
        const ChipResult result = clean_chip(image, findOccupiedBox(image), settings);
        // In the first pass the neighbours of the pixel with 30 have a mean of (1000 + 23) / 24 =
        // 42.6. Once the bright one is flagged, it no longer counts, and the mean is 23 / 23 = 1.
        EXPECT_EQ(result.pixels, iterate ? 2 : 1);
        EXPECT_EQ(result.detected, iterate ? 1030 : 1000);
    }
}

TEST(CleanChip, WantsTheLeastCountsAmongEmptyPixels) {
    SearchSettings settings = bothOff;
    settings.prob2 = 1e-6;
    // Among empty neighbours the mean is 0 and any count is unlikely, so bthresh alone decides: 3
    // is enough, 2 isn't. The single events at the corners stretch the box over the whole image.
    ChipImage image = makeImage(30, 0, {{0, 0, 1}, {9, 9, 2}, {20, 20, 3}, {29, 29, 1}});
    clean_chip(image, findOccupiedBox(image), settings);
    EXPECT_THAT(flaggedPixels(image), ElementsAre(std::pair(20, 20)));

    settings.bthresh = 100;  // only counts where the neighbours have nothing at all
    // One event beside (9, 9) gives it a mean of 1 / 24, so the chance decides; (20, 20) has empty
    // neighbours and would need 100.
    image = makeImage(30, 0, {{0, 0, 1}, {9, 9, 5}, {9, 10, 1}, {20, 20, 5}, {29, 29, 1}});
    clean_chip(image, findOccupiedBox(image), settings);
    EXPECT_THAT(flaggedPixels(image), ElementsAre(std::pair(9, 9)));
}

TEST(CleanChip, FlagsOnlyTheEdgeWhenNothingElseIsOn) {
    SearchSettings settings = bothOff;
    ChipImage image = makeImage(5, 1, {{2, 2, 900}});
    EXPECT_EQ(clean_chip(image, findOccupiedBox(image), settings).pixels, 0);
    settings.flagedge = true;
    const ChipResult result = clean_chip(image, findOccupiedBox(image), settings);
    // Half of cellsize 5 is 2, so of 5 by 5 pixels only the middle one isn't at the edge.
    EXPECT_EQ(result.pixels, 24);
    EXPECT_EQ(result.detected, 24);
}

TEST(OccupiedBox, StartsItsUpperEndsAtOne) {
    EXPECT_EQ(findOccupiedBox(makeImage(9, 0, {{0, 0, 5}})).pixelCount(), 4);
    EXPECT_EQ(findOccupiedBox(makeImage(9, 0, {{5, 7, 5}})).pixelCount(), 1);
}

/// Channels are powers of two, so that their sum tells which events lie outside.
TEST(FlickerInterval, FindsWhereEventsCrowd) {
    const struct {
        const char* when;
        std::vector<double> times;
        double start, stop;
        int outsideCount;
    } cases[] = {
        {"at first", {1, 2, 3, 4, 5, 300, 600, 900}, 0, 5, 3},
        {"at last", {100, 400, 700, 996, 997, 998, 999}, 996, 1000, 3},
        {"between", {100, 400, 401, 402, 403, 404, 700, 999}, 400, 404, 3},
        {"never", {100, 200, 301, 400, 502, 600}, 0, 1000, 0},
        {"too few", {1, 2}, 0, 1000, 0},
    };
    // A crowd at either end of the times takes in the edge of the range, 0 or 1000. Without a
    // crowd the whole range comes back, with nothing outside.
    for (const auto& [when, times, start, stop, outsideCount] : cases) {
        const FlickerInterval found = find_flicker_interval(times, 0, 1000, 3);
        EXPECT_EQ(found.start, start) << when;
        EXPECT_EQ(found.stop, stop) << when;
        EXPECT_EQ(found.outsideCount, outsideCount) << when;
    }
}

}  // namespace
