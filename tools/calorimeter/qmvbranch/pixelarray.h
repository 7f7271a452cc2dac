#pragma once

#include <array>
#include <string>

#include "qorqmv.h"

namespace branchlib {

/// Sees only the calibration source, never the sky.
constexpr int calibrationPixel = 12;

using PixelValues = std::array<double, qorqmv::pixelCount>;
using PixelNumbers = std::array<int, qorqmv::pixelCount>;

/// A pixel's neighbours in the chain in which its quadrant is read out: the one before it, the one
/// after it, and the negative numbers of those two places before and after.
using Neighbours = std::array<int, 4>;
constexpr int noNeighbour = 99;

/// What is known of each pixel.
struct PixelArray {
    PixelNumbers mask;    ///< 1 for pixels that count in the sums, else 0
    PixelValues pixFrac;  ///< share of the source's counts
    PixelValues cumFrac;  ///< sum of the shares up to and with this pixel
    std::array<Neighbours, qorqmv::pixelCount> proxMat;
    PixelNumbers quadrant;
};

/// The mask that a text file describes: a line for each pixel with its number and 1 to leave it out
/// or 0. What comes before pixel 0 is a heading.
PixelNumbers readMask(const std::string& file);
/// The shares from a text file of the same form, scaled to a sum of 1.
PixelValues readFractions(const std::string& file);
PixelValues evenFractions();

/// Takes quadrants and neighbours from the pixel map file.
void mkproxmat(const std::string& file, PixelArray& pixels);

}  // namespace branchlib
