/*
 * Converts between pixels and sky coordinates by CFITSIO's projection routines, with a null
 * position for whatever has no counterpart, and derives such an image from a definition and a
 * pointing.
 */
#include "skyimage.h"

#include "fitscalls/fitscalls.h"

using coordchain::Position;

namespace plinvar {
namespace {

char projection[] = "-TAN";

/// The result of one of CFITSIO's conversions.
template <typename Conversion>
Position convert(Conversion conversion, const SkyImage& image, const Position& from) {
    Position to;
    int status = 0;
    const fitscalls::Quiet quiet;
    // Right ascension runs against x, hence the negative step.
    conversion(from.x, from.y, image.ra, image.dec, image.xCenter, image.yCenter, -image.pixelSize,
               image.pixelSize, image.rotation, projection, &to.x, &to.y, &status);
    return status == 0 ? to : Position{};
}

}  // namespace

Position SkyImage::toRaDec(const Position& pixel) const {
    return pixel.isNull() ? Position{} : convert(fits_pix_to_world, *this, pixel);
}

Position SkyImage::toPixel(const Position& raDec) const {
    return raDec.isNull() ? Position{} : convert(fits_world_to_pix, *this, raDec);
}

SkyImage makeSkyImage(const TELDEF2& teldef, double ra, double dec, double roll) {
    // The last system and the last step must be those of SKY, so the definition needs both.
    const COORDDEF& sky = teldef.systems.back();
    const ALIGN& align = teldef.steps.back().skyatt.align;
    return {ra,           dec,         sky.x_center,
            sky.y_center, sky.x_scale, align.roll_sign * (roll + align.roll_offset)};
}

}  // namespace plinvar
