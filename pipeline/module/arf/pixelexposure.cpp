/*
 * Sums the light of a point-spread image that falls on selected calorimeter pixels and maps where
 * it lands. exposePixels places each image pixel around the target in mm and passes it to
 * PixelExposure::add, which converts its corners to DET and drops it if none lies on a selected
 * pixel. Otherwise deposit splits it into small parts and adds them to the map. Share and map grow
 * together in the public member exposure, which is moved out at the end.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "norvcoord.h"
#include "norvsensors.h"
#include "psf.h"

using namespace arf;

namespace {

constexpr double mapScale = 1e6;

class PixelExposure {
public:
    // A pixel of 0.024 mm gives 24 parts a side, thus 576 in all. The upper limit is applied
    // before the cast, so that a huge size still fits an int, and there is at least one part. The
    // record and the selection are kept by reference or pointer and must outlive this object.
    PixelExposure(double pixelSize, const teldef_coord_record* teldef, const PixelFlags& selected)
        : pixelSize_(pixelSize),
          // A part is about a micrometre wide.
          parts_(std::max(static_cast<int>(std::min(1000 * pixelSize + 0.5, 1e4)), 1)),
          teldef_(teldef),
          det_(teldef->mission->det),
          selected_(selected) {
        exposure.map.assign(std::size_t(det_.xsiz) * det_.ysiz, -1);
    }

    /// Adds one pixel of the image.
    void add(const Place& centre, double value) {
        const double half = pixelSize_ / 2;
        const Place low = toDet({centre.x - half, centre.y - half});
        const Place high = toDet({centre.x + half, centre.y + half});
        if (!touches(low.x, high.x, det_.xpix1, det_.xsiz) ||
            !touches(low.y, high.y, det_.ypix1, det_.ysiz))
            return;
        const std::array corners{selectedPixel(low), selectedPixel({high.x, low.y}),
                                 selectedPixel(high), selectedPixel({low.x, high.y})};
        if (std::ranges::all_of(corners, [](int pixel) { return pixel == none; })) return;
        // Four corners on the same selected pixel mean that the image pixel lies wholly on it, so
        // deposit needn't test each part.
        const bool isWithinOne =
            std::ranges::all_of(corners, [&](int pixel) { return pixel == corners[0]; });
        exposure.share += deposit(centre, value, isWithinOne);
    }

    Exposure exposure;

private:
    static constexpr int none = -1;

    /// Whether a stretch reaches the frame, whose pixels have their numbers in their middles.
    static bool touches(double low, double high, int first, int size) {
        // With first 1 and size 8, the frame reaches from 0.5 to 8.5.
        return high >= first - 0.5 && low <= first + size - 0.5;
    }

    Place toDet(const Place& place) const {
        Place pixel;
        norv_det_mm2ch(teldef_, place.x, place.y, &pixel.x, &pixel.y);
        return pixel;
    }

    int selectedPixel(const Place& detPixel) const {
        int pixel = none;
        zhv_det2pixel(teldef_, detPixel.x, detPixel.y, &pixel);
        // The sign is tested first, because a negative number must not be used as an index.
        return pixel >= 0 && selected_[pixel] != 0 ? pixel : none;
    }

    void addToMap(const Place& detPixel, double value) {
        // Rounds to the nearest pixel middle and counts from 0: with xpix1 = 1, 2.4 becomes index
        // 1. The result stays a double until the range is checked, so that a far-off place is
        // never cast to an index.
        const double x = std::floor(detPixel.x + 0.5) - det_.xpix1;
        const double y = std::floor(detPixel.y + 0.5) - det_.ypix1;
        if (x < 0 || x >= det_.xsiz || y < 0 || y >= det_.ysiz) return;
        float& cell =
            exposure.map[static_cast<std::size_t>(y) * det_.xsiz + static_cast<std::size_t>(x)];
        // Lifts the -1 of an untouched cell to 0 before the first addition; otherwise the mark
        // would be part of the sum.
        cell = static_cast<float>(std::max(cell, 0.0F) + value);
    }

    /// Spreads the image's pixel over the map, by parts. Returns what falls on selected pixels.
    double deposit(const Place& centre, double value, bool isWithinOne) {
        const double partValue = value / (double(parts_) * parts_);
        int count = 0;
        for (int row = 0; row < parts_; ++row)
            for (int column = 0; column < parts_; ++column) {
                const Place pixel = toDet({centre.x + offset(column), centre.y + offset(row)});
                if (!isWithinOne && selectedPixel(pixel) == none) continue;
                ++count;
                addToMap(pixel, mapScale * partValue);
            }
        // Returning the value itself spares a pixel that lies within one the rounding of count
        // times partValue.
        return isWithinOne ? value : count * partValue;
    }

    // The middle of a part, relative to the image pixel's middle. With 24 parts of 0.024 mm, the
    // first is at -0.0115 and the last at 0.0115.
    double offset(int part) const { return ((part + 0.5) / parts_ - 0.5) * pixelSize_; }

    double pixelSize_;
    int parts_;  ///< of a pixel's side
    const teldef_coord_record* teldef_;
    const teldef_coord_system& det_;
    const PixelFlags& selected_;
};

}  // namespace

Exposure arf::exposePixels(const Psf& psf, const teldef_coord_record* teldef, const Place& target,
                           const PixelFlags& selected) {
    PixelExposure sum(psf.pixelSize, teldef, selected);
    for (int row = 0; row < psf.ny; ++row)
        for (int column = 0; column < psf.nx; ++column) {
            const float value = psf.at(column, row);
            // Only negative pixels are left out. A pixel of 0 goes on, since it changes the map's
            // cells from -1 to 0 where it reaches selected pixels.
            if (value < 0) continue;
            // Halving nx - 1 puts the image's middle on the target for odd and even sizes: 3
            // columns lie at -1, 0 and 1 pixels, 2 columns at -0.5 and 0.5.
            sum.add({(column - (psf.nx - 1) / 2.0) * psf.pixelSize + target.x,
                     (row - (psf.ny - 1) / 2.0) * psf.pixelSize + target.y},
                    value);
        }
    return std::move(sum.exposure);
}
