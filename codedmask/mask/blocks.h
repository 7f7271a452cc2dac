/// The blocks of detectors by which weighting maps are made, and the samples of one.
#pragma once

#include <algorithm>
#include <new>
#include <vector>

#include "detectorplane/detectorplane.h"
#include "gridfill.h"
#include "quastor.h"

namespace quastor {

inline constexpr int blocks = 16, blockColumns = 36, blockRows = 88;

struct Block {
    Block(const detplane_geometry& detplane, int number)
        : firstColumn(blockColumns * static_cast<int>(blockox[number])),
          firstRow(blockRows * static_cast<int>(blockoy[number])),
          origin{detplane.origin_x + firstColumn * detplane.pitch_x,
                 detplane.origin_y + firstRow * detplane.pitch_y},
          window{origin[0] - 2 * detplane.pitch_x,
                 origin[0] + (blockColumns + 2) * detplane.pitch_x,
                 origin[1] - 2 * detplane.pitch_y, origin[1] + (blockRows + 2) * detplane.pitch_y} {
    }

    int firstColumn, firstRow;  ///< in the map
    double origin[2];
    Rectangle window;  ///< that mask cells are looked for in
};

/// Calls action(column, row) for each detector of a block, counted in the block.
template <typename Action>
void forEachDetector(Action action) {
    for (int row = 0; row < blockRows; ++row)
        for (int column = 0; column < blockColumns; ++column)
            if (!detectorplane::isGap(column, row)) action(column, row);
}

/// How many samples a pixel and the detector in it have along an axis. They divide the pixel
/// evenly.
struct SamplesPerPixel {
    SamplesPerPixel(double pitch, double size, double subpixel) {
        const double wanted = std::max(std::rint(pitch / subpixel), 1.0);
        if (!(subpixel > 0 && wanted < 1e4)) throw std::bad_alloc();
        inPixel = static_cast<int>(wanted);
        step = pitch / inPixel;
        inDetector = static_cast<int>(std::clamp(std::rint(size / step), 1.0, wanted));
    }
    int inPixel, inDetector;
    double step;
};

/// A block's samples in single precision.
class SampleGrid {
public:
    SampleGrid(const detplane_geometry& detplane, double subpixel)
        : x_(detplane.pitch_x, detplane.size_x, subpixel),
          y_(detplane.pitch_y, detplane.size_y, subpixel),
          samples_(static_cast<std::size_t>(x_.inPixel) * y_.inPixel * blockColumns * blockRows) {}

    void clear() { std::ranges::fill(samples_, 0); }
    Grid grid(const Block& block) {
        return {samples_.data(),
                blockColumns * x_.inPixel,
                blockRows * y_.inPixel,
                {x_.step, y_.step},
                {block.origin[0], block.origin[1]}};
    }
    SampleMean mean(int column, int row) const {
        return {&samples_[first(column, row)], stride(), x_.inDetector, y_.inDetector};
    }
    std::size_t first(int column, int row) const {
        return static_cast<std::size_t>(row) * y_.inPixel * stride() + column * x_.inPixel;
    }
    int stride() const { return blockColumns * x_.inPixel; }
    const SamplesPerPixel& x() const { return x_; }
    const SamplesPerPixel& y() const { return y_; }
    std::vector<float>& samples() { return samples_; }

private:
    SamplesPerPixel x_, y_;
    std::vector<float> samples_;
};

}  // namespace quastor
