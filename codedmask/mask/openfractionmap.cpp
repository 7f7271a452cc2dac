// The weighting map by the part of each detector that a thick mask leaves open.
#include <algorithm>

#include "blocks.h"
#include "projection.h"

using namespace quastor;

namespace {

/// What reaches one block through both faces of the mask.
class OpenBlock {
public:
    // The source, the geometry and the corrections are kept by pointer or reference, so they must
    // outlive this object. top_ starts as a copy of samples_, which gives both faces the same
    // layout; for that, samples_ must be declared first.
    OpenBlock(const double src[3], const mask_geometry& mask, const detplane_geometry& detplane,
              const maskwt_corrections& corrections)
        : src_(src),
          mask_(mask),
          detplane_(detplane),
          corrections_(corrections),
          samples_(detplane, corrections.subpixel),
          top_(samples_) {}

    /// False when the mask doesn't lie between the source and the block.
    bool project(const Block& block, double height) {
        // The bottom face goes to samples_, the top face to top_, and the lesser value of each
        // pair stays in samples_. A sample thus counts as open only where both faces are: 1 and
        // 0.0001 give 0.0001. Where either face leaves a sample uncovered, the result is 0. After
        // false, samples_ may hold the bottom face alone and mustn't be read.
        if (!drawFace(samples_, block, -mask_.cell_z, height)) return false;
        if (!drawFace(top_, block, 0, height)) return false;
        std::ranges::transform(samples_.samples(), top_.samples(), samples_.samples().begin(),
                               [](float bottom, float top) { return std::min(bottom, top); });
        return true;
    }

    /// Takes away what the detectors' top faces keep from a lower plane.
    void shadow(const Block& block, double height) {
        const shadow_record record{detplane_.center_x, detplane_.center_y, detplane_.top_z,
                                   detplane_.offset_x, detplane_.offset_y, detplane_.offset_z,
                                   detplane_.pitch_x,  detplane_.pitch_y,  detplane_.pitch_z,
                                   block.origin[0],    block.origin[1],    detplane_.reserved,
                                   blockColumns,       blockRows};
        // This scales what project() left in samples_, so it must follow project() for the same
        // block and height. A sample of which a face covers three quarters keeps a quarter of its
        // value.
        const Grid grid = samples_.grid(block);
        forEachFace(src_, record, block.window, height, [&](const Rectangle& face) {
            forEachCovered(face, grid, [](float& sample, double covered) {
                sample *= static_cast<float>(1 - covered);
            });
        });
    }

    SampleMean mean(int column, int row) const { return samples_.mean(column, row); }

private:
    bool drawFace(SampleGrid& samples, const Block& block, double depth, double height) {
        samples.clear();
        const Grid grid = samples.grid(block);
        bool isEmpty = true;
        forEachMaskCell(src_, mask_, &corrections_, block.window, depth, height,
                        [&](const Rectangle& cell, int, double weight) {
                            // Not 0, which would mean a place that the mask doesn't cover.
                            add(cell, weight < 0 ? 0.0001 : weight, grid);
                            isEmpty = false;
                        });
        return !isEmpty;
    }

    const double* src_;
    const mask_geometry& mask_;
    const detplane_geometry& detplane_;
    const maskwt_corrections& corrections_;
    SampleGrid samples_, top_;
};

/// Doubles the positive weights and takes their mean from them.
void rebalance(double* map, int stride) {
    // Taking away the mean makes the positive weights sum to 0, while other entries stay as they
    // are. For example, 0.2 and 0.6 are doubled to 0.4 and 1.2, whose mean 0.8 leaves -0.4 and
    // 0.4. The sum must be complete before a weight changes. Without positive weights the last
    // loop doesn't run, so nothing is divided by 0.
    std::vector<double*> positive;
    double sum = 0;
    for (long y = 0; y < detectorplane::rows; ++y)
        for (int x = 0; x < detectorplane::columns; ++x)
            if (map[y * stride + x] > 0) {
                positive.push_back(&map[y * stride + x]);
                sum += 2 * map[y * stride + x];
            }
    for (double* weight : positive) *weight = 2 * *weight - sum / positive.size();
}

}  // namespace

int maskwtimg_op(const double src[3], const mask_geometry* mask, const detplane_geometry* detplane,
                 maskwt_corrections* corrections, double* map, int stride, int) try {
    OpenBlock open(src, *mask, *detplane, *corrections);
    const double height = detplane->top_z + detplane->offset_z;
    for (int number = 0; number < blocks; ++number) {
        const Block block(*detplane, number);
        const auto pixel = [&](int column, int row) -> double& {
            return map[static_cast<long>(block.firstRow + row) * stride + block.firstColumn +
                       column];
        };
        if (!open.project(block, height)) continue;
        forEachDetector([&](int column, int row) {
            const SampleMean mean = open.mean(column, row);
            double& weight = pixel(column, row);
            // A zero sample means that the mask covers the detector only in part. Such a detector
            // gains its mean only if it has a weight already or open_fraction is set: samples 0
            // and 1 leave a weight of 0 alone, but make it 0.5 with open_fraction.
            if (weight != 0 || !mean.haveZero || corrections->open_fraction) weight += mean.value;
        });
        if (!corrections->top_shadow) continue;
        const double lower = height - corrections->shadow_depth;
        // This overwrites the samples of the first plane, whose means are in the map by now.
        if (!open.project(block, lower)) continue;
        open.shadow(block, lower);
        forEachDetector([&](int column, int row) {
            double& weight = pixel(column, row);
            if (weight != 0) weight += open.mean(column, row).value;
        });
    }
    // The mean is taken over the whole map, so this has to wait for the last block.
    if (corrections->rebalance) rebalance(map, stride);
    return 0;
} catch (const std::bad_alloc&) {
    return MEMORY_ALLOCATION;
}
