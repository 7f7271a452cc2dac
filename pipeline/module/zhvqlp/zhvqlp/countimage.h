#pragma once

#include <vector>

#include "pixelcorners.h"

namespace quicklook {

struct CountRange {
    float low = 1e10F, high = -1e10F;
    bool isEmpty() const { return low > high; }
    void include(float value) {
        if (value < low) low = value;
        if (value > high) high = value;
    }
};

/// Counts in square cells; cells and their centres count from 1.
class CountImage {
public:
    explicit CountImage(int side) : CountImage(nullptr, side, side) {
        own_.assign(static_cast<std::size_t>(side) * side, 0);
        cells_ = own_.data();
    }
    /// Works on somebody's cells: the first side columns and rows of an array with rows of a
    /// length.
    CountImage(float* cells, int side, int rowLength)
        : cells_(cells), side_(side), rowLength_(rowLength) {}

    CountImage(const CountImage&) = delete;
    CountImage& operator=(const CountImage&) = delete;

    int side() const { return side_; }
    const float* data() const { return cells_; }
    bool holds(int x, int y) const { return x >= 1 && x <= side_ && y >= 1 && y <= side_; }
    float& at(int x, int y) {
        return cells_[static_cast<std::ptrdiff_t>(y - 1) * rowLength_ + x - 1];
    }
    float at(int x, int y) const { return const_cast<CountImage*>(this)->at(x, y); }

    /// The cells from first to last, in both directions: for the plot package, which draws images
    /// from their first cell on, and copies them to the stack.
    std::vector<float> part(int first, int last) const;

    /// Each cell becomes the mean of a square of so many cells around it, but for those at the
    /// border. Returns the range of what is above 0.
    CountRange smooth(int width);

    /// Spreads an event over the cells that its pixel covers, with 1 / area for each, and includes
    /// their counts in the range. Corners run clockwise.
    void addFootprint(const Corners& corners, float area, CountRange& range);

private:
    std::vector<float> own_;
    float* cells_;
    int side_, rowLength_;
};

/// Cells that a pixel covers where one is so many sky pixels wide.
inline float footprintArea(int binning) {
    constexpr float skyPixels = 752.988F;
    return skyPixels / static_cast<float>(binning) / static_cast<float>(binning);
}

}  // namespace quicklook
