/*
 * Chains the step from DET to the focal plane with the step from there to the sky, keeping each
 * intermediate result.
 */
#include "detsky.h"

#include "pointing.h"
#include "projection.h"

namespace {

XFORM2D findDetToFoc(const DETINFOC& foc) {
    // The offsets are in DET pixels, so they come off before scaling, and the turn needs the
    // centre at the origin.
    return plane::translation(-(foc.det_center + foc.x_offset), -(foc.det_center + foc.y_offset))
        .then(plane::scaling(foc.scale, foc.scale))
        .then(plane::rotation(plane::turnByDegrees(foc.rotation)))
        .then(plane::translation(foc.foc_center, foc.foc_center));
}

}  // namespace

void findDetToSky(DETTOSKY* steps, const DETINFOC* foc, const SKYVIEW* sky) {
    steps->det_to_foc = findDetToFoc(*foc);
    if (!sky) return;
    const ALIGN align{rotation::identity, rotation::identity, sky->roll_sign, 0};
    // Roll 0 puts north up in the sky grid.
    steps->nominal = trasv::toQuaternion({sky->ra_nom, sky->dec_nom, 0}, align);
    steps->exposure = trasv::toQuaternion({sky->ra, sky->dec, sky->roll}, align);
    steps->change = steps->nominal.inverse().then(steps->exposure);
    convertQuatToXform2d(&steps->foc_to_sky, &steps->change, foc->foc_center, foc->foc_center,
                         sky->sky_center, sky->sky_center, sky->pixels_per_radian);
    steps->det_to_sky = steps->det_to_foc.then(steps->foc_to_sky);
}
