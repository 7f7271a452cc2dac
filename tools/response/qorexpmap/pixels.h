/// Which pixels of the detector were exposed, and for how long.
#pragma once

#include <vector>

#include "arithmetic/intervals.h"

namespace qorexpmap {

using intervals::Interval;

/// Rows of pixels.
template <typename T>
using PixelRows = std::vector<std::vector<T>>;

enum PixelFlag : short { inactive, good, bad, partial };
using FlagImage = PixelRows<short>;

/// From an image with 0 for good pixels, 1 for those of the calibration source, 2 for bad and -1
/// for inactive ones. Pixels without a value are inactive too.
FlagImage flagsOfBadPixels(const PixelRows<double>& image, bool maskcalsrc);
/// From an image with 1 for every pixel in use and 0 for the others.
FlagImage flagsOfInstrumentMap(const PixelRows<double>& image);

/// A time when a pixel was off.
struct PixelTime {
    long long detx = 0, dety = 0;  ///< from 1
    Interval off;
};

/// Says which of the good pixels were off at times. Forgets the times of pixels outside the image.
void flagPartialPixels(FlagImage& flags, std::vector<PixelTime>& pixelTimes);

/// The share of the time that each pixel was exposed. The intervals are in order and don't overlap;
/// nor may those of one pixel.
PixelRows<double> exposedShares(const FlagImage& flags, const std::vector<PixelTime>& pixelTimes,
                                const std::vector<Interval>& exposure);

}  // namespace qorexpmap
