/// Where photons land on the detector. DET pixel n reaches from n - 0.5 to n + 0.5.
#pragma once

#include <optional>
#include <vector>

#include "photonhistory/detposition.h"

namespace qorvkqarfgen {

/// The edges of a detector's columns or rows; the upper ones leave out the gap to the next pixel.
struct PixelEdges {
    std::vector<double> lower, upper;
};
/// The edges of count pixels whose reference pixel has the given value; gap in pixels.
PixelEdges pixelEdges(long count, double referencePixel, double value, double step, double gap);

struct Pixel {
    std::size_t x, y;  ///< from 0
};

class PixelGrid {
public:
    PixelGrid() = default;
    /// The calorimeter's pixels have gaps between them, and photons may land on any of their edges.
    PixelGrid(PixelEdges x, PixelEdges y, bool hasGaps);
    std::size_t columns() const { return x_.lower.size(); }
    std::size_t rows() const { return y_.lower.size(); }
    /// Nothing for a place beside the pixels.
    std::optional<Pixel> at(const photonhistory::DetPosition& place) const;

private:
    PixelEdges x_, y_;
    bool hasGaps_ = false;
};

}  // namespace qorvkqarfgen
