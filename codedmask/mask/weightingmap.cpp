/*
 * Projects the mask's cells from a source onto the detector plane and adds a weight for each coded
 * detector to the caller's map. maskwtimg takes one WeightingMap through its steps: project sums
 * the mask's layers block by block, normalise scales the map and writes totals into the
 * corrections, and rebalance, if asked for, brings the sum to 0. project draws into a FineBlock or
 * a FastBlock, which offer the same clear, draw, isCoded and value. The flags in isCoded_ link the
 * steps: project sets them, normalise clears those of disabled detectors, and rebalance goes by
 * what is left.
 */
#include <algorithm>

#include "blocks.h"
#include "projection.h"
#include "zwio.h"

using namespace quastor;

namespace {

/// Samples of a block, and which of them lie behind the mask.
class FineBlock {
public:
    // The size of isTouched_ comes from samples_, so samples_ has to stay declared before it.
    FineBlock(const detplane_geometry& detplane, const maskwt_corrections& corrections)
        : samples_(detplane, corrections.subpixel),
          isTouched_(samples_.samples().size()),
          keepsPartlyCoded_(corrections.open_fraction) {}

    void clear() {
        samples_.clear();
        std::ranges::fill(isTouched_, 0);
    }
    void draw(const Rectangle& cell, float weight, const Block& block) {
        const Grid grid = samples_.grid(block);
        add(cell, weight, grid);
        // Both ends of a stretch belong to it, hence the + 1: columns 3 to 5 set three flags. With
        // a count of 0 or less, fill_n sets none.
        const Stretch columns = grid.columnsOf(cell), rows = grid.rowsOf(cell);
        for (long row = rows.first; row <= rows.last; ++row)
            std::fill_n(isTouched_.begin() + row * grid.columns + columns.first,
                        columns.last - columns.first + 1, 1);
    }
    /// Where open and closed cells cancel, a detector is coded all the same.
    bool isCoded(int column, int row) const {
        int touched = 0;
        const char* samples = &isTouched_[samples_.first(column, row)];
        // Each turn counts one row of the detector's samples; the stride leads to the same column
        // in the next row.
        for (int i = 0; i < samples_.y().inDetector; ++i, samples += samples_.stride())
            touched += std::count(samples, samples + samples_.x().inDetector, 1);
        // With 4 by 4 samples in a detector, one touched sample is enough under open_fraction,
        // otherwise all 16 are needed. It makes no difference which layer touched them, as the
        // flags stay set from layer to layer.
        return keepsPartlyCoded_ ? touched > 0
                                 : touched == samples_.x().inDetector * samples_.y().inDetector;
    }
    double value(int column, int row) const { return samples_.mean(column, row).value; }

private:
    SampleGrid samples_;
    std::vector<char> isTouched_;
    bool keepsPartlyCoded_;
};

/// One sample a detector.
class FastBlock {
public:
    // size_ is the detector's size as a share of the pitch: 0.4 on a pitch of 0.5 gives 0.8.
    explicit FastBlock(const detplane_geometry& detplane)
        : pitch_{detplane.pitch_x, detplane.pitch_y},
          size_{detplane.size_x / detplane.pitch_x, detplane.size_y / detplane.pitch_y},
          weights_(blockColumns * blockRows),
          covered_(weights_.size()) {}

    void clear() {
        std::ranges::fill(weights_, 0);
        std::ranges::fill(covered_, 0);
    }
    void draw(const Rectangle& cell, float weight, const Block& block) {
        addToDetectors(cell, weight, gridOf(weights_, block), size_);
        // Drawn with weight 1, cells can't cancel here as they can in weights_, so a sum above 0
        // means that some cell reached the detector.
        addToDetectors(cell, 1, gridOf(covered_, block), size_);
    }
    // Partial cover is enough here, whatever open_fraction says.
    bool isCoded(int column, int row) const { return covered_[row * blockColumns + column] > 0; }
    double value(int column, int row) const { return weights_[row * blockColumns + column]; }

private:
    // The grid points into the vector's own memory, so the vectors must keep their size while one
    // is in use.
    Grid gridOf(std::vector<float>& cells, const Block& block) const {
        return {cells.data(),
                blockColumns,
                blockRows,
                {pitch_[0], pitch_[1]},
                {block.origin[0], block.origin[1]}};
    }
    double pitch_[2], size_[2];
    std::vector<float> weights_, covered_;
};

// Holds pointers and references to the caller's data, which must outlive it. The steps depend on
// each other and run in the order project, normalise, rebalance.
class WeightingMap {
public:
    WeightingMap(const double src[3], const mask_geometry& mask, const detplane_geometry& detplane,
                 maskwt_corrections& corrections, double* map, int stride)
        : src_(src),
          mask_(mask),
          detplane_(detplane),
          corrections_(corrections),
          map_(map),
          stride_(stride),
          height_(detplane.top_z + detplane.offset_z),
          isCoded_(detectorplane::columns * detectorplane::rows) {}

    template <typename Samples>
    void project(Samples samples) {
        zovtaq_chat(5, "  (Z position of detector plane = %f)\n", height_);
        const double cell[] = {mask_.cell_x, mask_.cell_y, mask_.cell_z};
        const int layers = est_masklayers(src_, cell, &corrections_);
        for (int number = 0; number < blocks; ++number) {
            const Block block(detplane_, number);
            // Clearing happens once a block and not once a layer, because the layers add up in the
            // samples and their sum is divided by the number of layers below.
            samples.clear();
            // With 4 layers and a cell_z of 1, the depths are 0, -0.25, -0.5 and -0.75.
            for (int layer = 0; layer < layers; ++layer)
                drawLayer(samples, block, -layer * mask_.cell_z / layers);
            forEachDetector([&](int column, int row) {
                if (!samples.isCoded(column, row)) return;
                const int x = block.firstColumn + column, y = block.firstRow + row;
                isCoded_[y * detectorplane::columns + x] = true;
                // This adds to what the map already holds, and normalise later scales the old
                // content along with the new.
                pixel(x, y) += samples.value(column, row) / layers;
            });
        }
    }

    // Splits the corrections in two: factor goes into the map, while rest gathers what the map
    // leaves out and reaches the caller in wtcorr_total.
    void normalise() {
        const int coded = countDetectors();
        // countDetectors has just set ndetson, so this must be read after that call.
        const int enabled = corrections_.ndetson;
        const float codedFraction = enabled ? static_cast<float>(coded) / enabled : 0;
        corrections_.pcodefr = codedFraction;
        // If 50 of 100 enabled detectors are coded, the fraction is 0.5. With pcode_norm, factor
        // becomes 2 and rest 1; without it they are 1 and 0.5. Then per_detector lowers a factor
        // of 2 to 0.02, or its absence raises a rest of 1 to 100.
        double factor = 1, rest = codedFraction;
        if (corrections_.pcode_norm && codedFraction > 0) {
            factor = 1 / codedFraction;
            rest = 1;
        }
        if (!corrections_.per_detector)
            rest *= enabled;
        else if (enabled)
            factor /= enabled;
        // The mask's norm goes to one side only: with mwf_norm the map is divided by it, otherwise
        // rest is multiplied by it.
        const double maskNorm = maskwtnorm(src_, &mask_, &detplane_) * (corrections_.mwf_add + 1);
        (corrections_.mwf_norm ? factor : rest) *= corrections_.mwf_norm ? 1 / maskNorm : maskNorm;
        const double centre[] = {0, 0, height_};
        const double centralCorrection = maskwtcorrs(centre, src_, &corrections_);
        corrections_.wtcorr_total = rest * centralCorrection;
        zovtaq_chat(5, " (ndetson=%d ncoded=%d pcodefr=%f mwfcorr=%f Kcorr=%f wtcorr=%f)\n",
                    enabled, coded, corrections_.pcodefr, maskNorm, centralCorrection, factor);
        forEachPixel([&](int x, int y) { pixel(x, y) *= factor; });
    }

    /// Takes a part of each correction away, so that the map's sum becomes 0.
    void rebalance() {
        double sum = 0, correctionSum = 0;
        int count = 0;
        forEachCoded([&](int x, int y) {
            sum += pixel(x, y);
            correctionSum += correctionAt(x, y);
            ++count;
        });
        zovtaq_chat(5, " (rebalance sum=%f Ksum=%f count=%d)\n", sum, correctionSum, count);
        // Both cases would leave nothing to divide by or to correct, so the map stays as it is.
        if (count == 0 || correctionSum == 0) return;
        // Pixels 3, 1 and 2 with corrections 1, 1 and 2 have the sums 6 and 4. They lose 1.5, 1.5
        // and 3, which leaves 1.5, -0.5 and -1, together 0.
        forEachCoded(
            [&](int x, int y) { pixel(x, y) -= sum / correctionSum * correctionAt(x, y); });
    }

private:
    template <typename Samples>
    void drawLayer(Samples& samples, const Block& block, double depth) {
        forEachMaskCell(src_, mask_, &corrections_, block.window, depth, height_,
                        [&](const Rectangle& cell, int, double weight) {
                            // Under open_fraction a closed cell adds nothing, but it is still
                            // drawn so that the detectors behind it count as coded.
                            const bool isClosed = corrections_.open_fraction && weight < 0;
                            samples.draw(cell, isClosed ? 0 : weight, block);
                        });
    }

    /// Counts the enabled detectors and returns how many of them are coded. The others become 0.
    int countDetectors() {
        const maskwt_corrections& c = corrections_;
        int enabled = 0;
        if (c.detmask && c.detmask_stride > 0 && c.detmask_rows > 0)
            forEachPixel([&](int x, int y) {
                // A pixel beyond the columns or rows of detmask counts as disabled; the bounds
                // have to be tested before the lookup.
                if (x < c.detmask_stride && y < c.detmask_rows &&
                    c.detmask[static_cast<long>(y) * c.detmask_stride + x]) {
                    ++enabled;
                } else {
                    // Without this the detector would still enter the coded count below and take
                    // part in rebalance.
                    isCoded_[y * detectorplane::columns + x] = false;
                    pixel(x, y) = 0;
                }
            });
        else
            enabled = detectorplane::detectors;
        corrections_.ndetson = enabled;
        return std::ranges::count(isCoded_, 1);
    }

    template <typename Action>
    void forEachPixel(Action action) {
        for (int y = 0; y < detectorplane::rows; ++y)
            for (int x = 0; x < detectorplane::columns; ++x) action(x, y);
    }
    template <typename Action>
    void forEachCoded(Action action) {
        forEachPixel([&](int x, int y) {
            if (isCoded_[y * detectorplane::columns + x]) action(x, y);
        });
    }
    // The caller's rows are stride_ apart, while those of isCoded_ are packed, so an index for the
    // one doesn't fit the other.
    double& pixel(int x, int y) { return map_[static_cast<long>(y) * stride_ + x]; }
    double correctionAt(int x, int y) const {
        // The half leads from a detector's edge to its centre: with an origin of -10 and a pitch
        // of 0.5, x = 3 gives -8.25.
        const double centre[] = {detplane_.origin_x + (x + 0.5) * detplane_.pitch_x,
                                 detplane_.origin_y + (y + 0.5) * detplane_.pitch_y, height_};
        return maskwtcorrs(centre, src_, &corrections_);
    }

    const double* src_;
    const mask_geometry& mask_;
    const detplane_geometry& detplane_;
    maskwt_corrections& corrections_;
    double* map_;
    int stride_;
    double height_;
    std::vector<char> isCoded_;  ///< for each pixel of the map
};

}  // namespace

// The try block spans the whole function, so a bad_alloc from any step becomes MEMORY_ALLOCATION,
// while other exceptions pass on to the caller.
int maskwtimg(const double src[3], const mask_geometry* mask, const detplane_geometry* detplane,
              maskwt_corrections* corrections, double* map, int stride, int reserved) try {
    // That function does the whole job for this method; none of the steps below run, and only it
    // gets the reserved argument.
    if (corrections->use_open_fraction_method)
        return maskwtimg_op(src, mask, detplane, corrections, map, stride, reserved);
    WeightingMap weighting(src, *mask, *detplane, *corrections, map, stride);
    if (corrections->fast)
        weighting.project(FastBlock(*detplane));
    else
        weighting.project(FineBlock(*detplane, *corrections));
    weighting.normalise();
    if (corrections->rebalance) weighting.rebalance();
    return 0;
} catch (const std::bad_alloc&) {
    return MEMORY_ALLOCATION;
}
