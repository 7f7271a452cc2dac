/// How much of a point source's light falls on the part of a detector that is used.
#pragma once

#include <array>
#include <cstddef>
#include <vector>

#include "norvteldef.h"

namespace arf {

/// An image of the mirror's point-spread function, the source in its middle. Pixels hold their
/// share of the light.
struct Psf {
    int nx = 0, ny = 0;
    double pixelSize = 0;  ///< mm
    std::vector<float> pixels;

    float at(int column, int row) const { return pixels[std::size_t(row) * nx + column]; }
};

/// On the detector, in mm.
struct Place {
    double x = 0, y = 0;
};

struct Annulus {
    Place centre;
    double inner = 0, outer = 0;  ///< mm
};

struct Exposure {
    double share = 0;
    /// For each DET pixel, in millionths; -1 where nothing counts.
    std::vector<float> map;
};

/// On a CCD, with the image in the mirror's frame.
Exposure exposeAnnulus(const Psf& psf, const teldef_coord_record* teldef, const Place& target,
                       const Annulus& region);

/// For each pixel of the calorimeter whether it is used.
using PixelFlags = std::array<unsigned char, 32>;

/// On the calorimeter, with the image in DET's frame.
Exposure exposePixels(const Psf& psf, const teldef_coord_record* teldef, const Place& target,
                      const PixelFlags& selected);

}  // namespace arf
