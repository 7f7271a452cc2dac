/// The search for pixels with more events than chance gives them.
#pragma once

#include <vector>

namespace flenzor {

/// The pixel (x, y), from 0 on, is element x * ny + y.
struct ChipImage {
    int nx, ny;
    std::vector<int> counts;    ///< the search sets those of flickering pixels to 0
    std::vector<char> flagged;  ///< whether a pixel flickers

    std::size_t index(int x, int y) const { return static_cast<std::size_t>(x) * ny + y; }
};

/// The part of a chip that has events; both ends belong to it.
struct Box {
    int xlo, xhi, ylo, yhi;
    long long pixelCount() const { return (xhi - xlo + 1LL) * (yhi - ylo + 1LL); }
};

struct SearchSettings {
    double prob1, prob2;  ///< least chances of normal counts; a step with one above 1 is left out
    int cellsize, impfac, bthresh;
    bool iterate, flagedge;
};

struct ChipResult {
    long long pixels = 0, counts = 0, detected = 0;
};

/// The chance of more than count events where mean ones are expected.
double chanceOfMore(int count, double mean);

/// The box starts its upper ends at 1, so that events at (0, 0) alone make one of four pixels.
Box findOccupiedBox(const ChipImage& image);

/// Takes pixels with more counts than the threshold for flickering.
ChipResult cutBrightPixels(ChipImage& image, int threshold);

/// Compares each pixel with the whole chip, then with its neighbours.
ChipResult clean_chip(ChipImage& image, const Box& box, const SearchSettings& settings);

}  // namespace flenzor
