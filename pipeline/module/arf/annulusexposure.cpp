/*
 * Sums the part of a point source's image that falls into a ring on the detector, and maps it
 * pixel by pixel. Each detector pixel in the ring takes the value of the PSF pixel at its own
 * place relative to the target, scaled by the ratio of the pixel areas.
 */
#include <cmath>

#include "norvcoord.h"
#include "psf.h"

namespace {

constexpr double mapScale = 1e6;

/// The image's pixel for a distance from its middle, counted from 0; a row or column beyond it may
/// come out as any number outside.
double pixelAt(double distance, double pixelSize, int size) {
    // For size 5 and distance 0 this is trunc(3 + 0.5) - 1 = 2, the middle of 0 to 4. Truncation
    // goes towards 0, but sums between -1 and 1 all give -1, which is still outside.
    return std::trunc(distance / pixelSize + (size + 1) / 2.0 + 0.5) - 1;
}

}  // namespace

arf::Exposure arf::exposeAnnulus(const Psf& psf, const teldef_coord_record* teldef,
                                 const Place& target, const Annulus& region) {
    const teldef_coord_system& det = teldef->mission->det;
    Place pixel, middle;
    norv_det_mm2ch(teldef, target.x, target.y, &pixel.x, &pixel.y);
    norv_det2vmq(teldef, pixel.x, pixel.y, &middle.x, &middle.y);
    // A detector pixel twice as wide and high as a PSF pixel gets 4 times its value.
    const double ratio = std::abs(det.xscl * det.yscl) / (psf.pixelSize * psf.pixelSize);

    Exposure exposure;
    exposure.map.reserve(std::size_t(det.xsiz) * det.ysiz);
    for (int y = det.ypix1; y < det.ypix1 + det.ysiz; ++y)
        for (int x = det.xpix1; x < det.xpix1 + det.xsiz; ++x) {
            Place place, seen;
            norv_det_ch2mm(teldef, x, y, &place.x, &place.y);
            const double radius = std::hypot(place.x - region.centre.x, place.y - region.centre.y);
            if (radius < region.inner || radius > region.outer) {
                // -1 marks pixels outside the ring; 0 is left for those inside it that the PSF
                // does not reach.
                exposure.map.push_back(-1);
                continue;
            }
            norv_det2vmq(teldef, x, y, &seen.x, &seen.y);
            const double column = pixelAt(seen.x - middle.x, psf.pixelSize, psf.nx);
            const double row = pixelAt(seen.y - middle.y, psf.pixelSize, psf.ny);
            // Checked as double, because converting a far-off value to int would be undefined.
            const bool isInside = column >= 0 && column < psf.nx && row >= 0 && row < psf.ny;
            const double share =
                isInside ? psf.at(static_cast<int>(column), static_cast<int>(row)) * ratio : 0;
            exposure.share += share;
            exposure.map.push_back(static_cast<float>(share * mapScale));
        }
    return exposure;
}
