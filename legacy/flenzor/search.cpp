#include "search.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <optional>
#include <ranges>
#include <unordered_map>

#include "arithmetic/incompletegamma.h"
#include "qorlog.h"

namespace flenzor {
namespace {

void flag(ChipImage& image, std::size_t pixel, ChipResult& result) {
    ++result.pixels;
    result.detected += image.counts[pixel];
    image.counts[pixel] = 0;
    image.flagged[pixel] = true;
}

void flagAbove(ChipImage& image, int threshold, ChipResult& result) {
    for (std::size_t pixel = 0; pixel < image.counts.size(); ++pixel)
        if (image.counts[pixel] > threshold) flag(image, pixel, result);
}

long long totalCounts(const ChipImage& image) {
    return std::accumulate(image.counts.begin(), image.counts.end(), 0LL);
}

/// The highest count in the image that isn't too unlikely; 0 without one.
int highestLikely(const ChipImage& image, double mean, double leastChance) {
    const auto counts = std::views::iota(1, *std::ranges::max_element(image.counts) + 1);
    const auto firstUnlikely = std::ranges::partition_point(
        counts, [&](int count) { return chanceOfMore(count, mean) >= leastChance; });
    return static_cast<int>(firstUnlikely - counts.begin());
}

/// All pixels share one expected count, so that a threshold stands for the chance.
void compareWithChip(ChipImage& image, double mean, double leastChance, ChipResult& result) {
    flagAbove(image, highestLikely(image, mean, leastChance), result);
}

/// The mean of the pixels around one that aren't flagged. Where the window reaches beyond the box,
/// the pixel at the edge counts again. Nothing when all others are flagged.
std::optional<double> neighbourMean(const ChipImage& image, const Box& box, int half, int x,
                                    int y) {
    long long counts = 0, pixels = 0;
    for (int i = x - half; i <= x + half; ++i) {
        const std::size_t column = image.index(std::clamp(i, box.xlo, box.xhi), 0);
        for (int j = y - half; j <= y + half; ++j) {
            const std::size_t pixel = column + std::clamp(j, box.ylo, box.yhi);
            counts += image.counts[pixel];  // 0 for a flagged one
            pixels += !image.flagged[pixel];
        }
    }
    if (pixels < 2) return {};
    return static_cast<double>(counts - image.counts[image.index(x, y)]) /
           static_cast<double>(pixels - 1);
}

/// Chances rise with the mean, so that most of a chip's pixels are judged by what is known of
/// others with their count: computing a chance takes longer than all else.
class NeighbourTest {
public:
    explicit NeighbourTest(const SearchSettings& settings) : settings_(settings) {}

    bool standsOut(int count, std::optional<double> mean) {
        return mean && count > *mean && (*mean != 0 || count >= settings_.bthresh) &&
               isUnlikely(count, *mean);
    }

private:
    struct Means {
        double unlikelyTo = -1, likelyFrom = std::numeric_limits<double>::infinity();
    };

    bool isUnlikely(int count, double mean) {
        Means& known = known_[count];
        if (mean <= known.unlikelyTo) return true;
        if (mean >= known.likelyFrom) return false;
        const bool isUnlikely = chanceOfMore(count, mean) < settings_.prob2;
        (isUnlikely ? known.unlikelyTo : known.likelyFrom) = mean;
        return isUnlikely;
    }

    const SearchSettings& settings_;
    std::unordered_map<int, Means> known_;
};

/// One pass, which judges all pixels by their neighbours as they were before it.
ChipResult compareWithNeighbours(ChipImage& image, const Box& box, const SearchSettings& settings) {
    // A count that is likely beside a single event needs no look at the neighbours. On a faint chip
    // this spares nearly all of them.
    const double leastMean = 1 / (std::pow(settings.cellsize, 2) - 1);
    const int firstSuspect = std::max(
        1, std::min(settings.bthresh, highestLikely(image, leastMean, settings.prob2) + 1));
    NeighbourTest test(settings);
    std::vector<std::size_t> flickering;
    for (int x = box.xlo; x <= box.xhi; ++x)
        for (int y = box.ylo; y <= box.yhi; ++y) {
            const std::size_t pixel = image.index(x, y);
            const int count = image.counts[pixel];
            if (count >= firstSuspect &&
                test.standsOut(count, neighbourMean(image, box, settings.cellsize / 2, x, y)))
                flickering.push_back(pixel);
        }
    ChipResult found;
    for (const std::size_t pixel : flickering) flag(image, pixel, found);
    return found;
}

void flagEdges(ChipImage& image, const Box& box, int half, ChipResult& result) {
    for (int x = box.xlo; x <= box.xhi; ++x)
        for (int y = box.ylo; y <= box.yhi; ++y)
            if (x < box.xlo + half || x > box.xhi - half || y < box.ylo + half ||
                y > box.yhi - half)
                flag(image, image.index(x, y), result);
}

}  // namespace

double chanceOfMore(int count, double mean) {
    if (mean <= 0) return 0;
    const double a = 1. + count;
    // The complement loses small chances, so it only serves for those that are large.
    if (mean < a + 1) return incompletegamma::lowerBySeries(a, mean, incompletegamma::full).value;
    return 1 - incompletegamma::upperByFraction(a, mean, incompletegamma::full).value;
}

Box findOccupiedBox(const ChipImage& image) {
    Box box{image.nx, 1, image.ny, 1};
    for (int x = 0; x < image.nx; ++x)
        for (int y = 0; y < image.ny; ++y)
            if (image.counts[image.index(x, y)] > 0)
                box = {std::min(box.xlo, x), std::max(box.xhi, x), std::min(box.ylo, y),
                       std::max(box.yhi, y)};
    return box;
}

ChipResult cutBrightPixels(ChipImage& image, int threshold) {
    ChipResult result{.counts = totalCounts(image)};
    flagAbove(image, threshold, result);
    return result;
}

ChipResult clean_chip(ChipImage& image, const Box& box, const SearchSettings& settings) {
    ChipResult result{.counts = totalCounts(image)};
    if (result.counts == 0) return result;
    if (settings.prob1 <= 1) {
        qorlog_info(3, "clean_chip",
                    "  First step: Counts in each pixel are compared to the mean counts in the "
                    "entire chip\n");
        const double mean = static_cast<double>(result.counts) * settings.impfac /
                            static_cast<double>(box.pixelCount() - 1);
        compareWithChip(image, mean, settings.prob1, result);
    }
    if (settings.prob2 <= 1) {
        qorlog_info(3, "clean_chip",
                    "  Second step: Counts in each pixel are compared to the counts in "
                    "surrounding pixels\n");
        ChipResult found;
        do {
            found = compareWithNeighbours(image, box, settings);
            result.pixels += found.pixels;
            result.detected += found.detected;
        } while (settings.iterate && found.pixels > 0);
    }
    if (settings.flagedge) {
        qorlog_info(3, "clean_chip", "  Third step: Detecting edge pixels\n");
        flagEdges(image, box, settings.cellsize / 2, result);
    }
    return result;
}

}  // namespace flenzor
