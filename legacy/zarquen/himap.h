/// A map of the sky in galactic coordinates.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "libzwutils_2.7/inputfile.h"
#include "position.h"

namespace zarquen {

struct Pixel {
    double x, y;
};

/// Pixels, from 1 on; both ends belong to it.
struct PixelBox {
    long x1, y1, x2, y2;

    long width() const { return x2 - x1 + 1; }
    long height() const { return y2 - y1 + 1; }
    bool isEmpty() const { return width() < 1 || height() < 1; }
};

/// What fails throws a Failure.
class HiMap {
public:
    explicit HiMap(const std::string& name);

    /// A map of the whole sky has every position, wherever its reference pixel is.
    Pixel toPixel(const Galactic& position) const;
    /// Nothing for a pixel that isn't on the sky.
    std::optional<Galactic> toSky(const Pixel& pixel) const;
    double pixelWidth() const;  ///< degrees
    double pixelHeight() const;
    /// The part of a box that is in the map.
    PixelBox clipped(const PixelBox& box) const;
    /// Row after row; undefined pixels are 0.
    std::vector<float> read(const PixelBox& box);

private:
    void readAxes();
    void requireGalactic();

    zwutils::InputFile file_;
    int axisCount_ = 0;  ///< those behind the second stay at their first pixel
    long axes_[2] = {};
    struct Coordinates {
        double xReference, yReference, xPixel, yPixel, xStep, yStep, rotation;
        char projection[5];
    } wcs_{};
};

}  // namespace zarquen
