/*
 * Converts between pixels and polar coordinates about the optical axis, with the scale taken from
 * the focal length, and supplies the transformation to millimetres.
 */
#include "telescope.h"

#include <cmath>
#include <memory>

#include "arithmetic/angles.h"
#include "libqorlog_1.0/report.h"

using coordchain::Position;
using qorlog::fail;

namespace plinvar {
namespace {

double pixelsPerRadian(const TELDEF2& teldef) {
    if (teldef.sky_coordsys < 1)
        fail("No SKY coordinate system defined, so focal length unavailable");
    // With 5600 mm and pixels of 0.05 mm this is 112000, or 32.58 pixels for an arcminute.
    return teldef.steps.back().skyatt.focal_length / teldef.telescope.scale;
}

}  // namespace

Position polarToPixel(const TELDEF2& teldef, const Position& polar) {
    const TRTELESCOPE& telescope = teldef.telescope;
    const double angle = angles::radians(telescope.rotation + polar.y);
    const double distance = pixelsPerRadian(teldef) * polar.x * angles::radiansPerArcmin;
    // One flipped axis alone reverses the sense in which angles count; two cancel out.
    const double handedness = telescope.x_flip * telescope.y_flip;
    return {telescope.x_axis - distance * std::cos(angle),
            telescope.y_axis - distance * std::sin(angle) * handedness};
}

Position pixelToPolar(const TELDEF2& teldef, const Position& pixel) {
    const TRTELESCOPE& telescope = teldef.telescope;
    const double dx = telescope.x_axis - pixel.x;
    const double dy = (telescope.y_axis - pixel.y) * telescope.x_flip * telescope.y_flip;
    const double offAxis = std::hypot(dx, dy) / pixelsPerRadian(teldef);
    // Put as a negation so that NaN gives null too.
    if (!(offAxis <= angles::pi / 2)) return {};
    // Straight along dx with a rotation of 30 this is -30, which becomes 330.
    const double azimuth = angles::degrees(std::atan2(dy, dx)) - telescope.rotation;
    return {offAxis / angles::radiansPerArcmin, angles::wrapped(azimuth, 360)};
}

XFORM2D pixelToMillimetres(const TELDEF2& teldef) {
    // The caller gets a copy, and the allocated transformation is released on return.
    const std::unique_ptr<XFORM2D, decltype(&destroyXform2d)> xform(
        getXform2dFromTrTelescopeParameters(&teldef.systems[teldef.telescope.optcoord_sysnum],
                                            &teldef.telescope),
        &destroyXform2d);
    return *xform;
}

}  // namespace plinvar
