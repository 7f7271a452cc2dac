/// Images of a detector on their way to the focal plane and the sky.
#pragma once

#include <memory>
#include <source_location>

#include "korbimo.h"
#include "trasv.h"

namespace regridding {

struct ReleaseImage {
    void operator()(PixelImage* image) const { destroyImage(image); }
};
using ImagePointer = std::unique_ptr<PixelImage, ReleaseImage>;

/// An image of zeros.
ImagePointer newImage(long width, long height);

/// Adds the input's pixels to those of the output that they overlap; their sum is kept. The
/// transform is one between pixel coordinates, which count from 1 as those of DET, FOC and SKY do.
void regridByArea(const PixelImage& input, PixelImage& output, const XFORM2D& transform);

// Messages of level 3 in the name of the calling function.

/// A transform's elements, one a line, behind the title.
void logTransform(const char* title, const XFORM2D& transform,
                  std::source_location where = std::source_location::current());
/// The two pointings and the way from the focal plane to the sky between them.
void logWayToSky(const SKYVIEW& sky, const DETTOSKY& steps,
                 std::source_location where = std::source_location::current());

}  // namespace regridding
