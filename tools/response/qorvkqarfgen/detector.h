/// Where photons land on the detector. DET pixel n reaches from n - 0.5 to n + 0.5.
#pragma once

#include <optional>
#include <vector>

namespace qorvkqarfgen {

/// How the telescope's focal plane lies on the detector.
struct FocalPlane {
    double optaxisx = 0, optaxisy = 0;  ///< DET pixel of the optical axis
    double detxscl = 1, detyscl = 1;    ///< mm per pixel
    double optxflip = 1, optyflip = 1;  ///< 1 or -1
    double rotation = 0;                ///< degrees
};

struct DetPosition {
    double x = 0, y = 0;
};
class DetTransform {
public:
    explicit DetTransform(const FocalPlane& plane = {});
    /// x and y are mm from the optical axis.
    DetPosition operator()(double x, double y) const;

private:
    FocalPlane plane_;
    double sine_, cosine_;
};

/// The edges of a detector's columns or rows; the upper ones leave out the gap to the next pixel.
struct PixelEdges {
    std::vector<double> lower, upper;
};
/// Of count pixels whose reference pixel has the given value; gap in pixels.
PixelEdges pixelEdges(long count, double referencePixel, double value, double step, double gap);

struct Pixel {
    std::size_t x, y;  ///< from 0
};

class PixelGrid {
public:
    PixelGrid() = default;
    /// Those of the calorimeter have gaps between them, and photons may land on any of their edges.
    PixelGrid(PixelEdges x, PixelEdges y, bool hasGaps);
    std::size_t columns() const { return x_.lower.size(); }
    std::size_t rows() const { return y_.lower.size(); }
    /// Nothing for a place beside the pixels.
    std::optional<Pixel> at(const DetPosition& place) const;

private:
    PixelEdges x_, y_;
    bool hasGaps_ = false;
};

}  // namespace qorvkqarfgen
