#include "detsky.h"

#include <cmath>

#include "arithmetic/angles.h"
#include "pointing.h"
#include "projection.h"

namespace {

void findDetToFoc(XFORM2D* xform, const DETINFOC& foc) {
    const double angle = angles::radians(foc.rotation);
    XFORM2D next;
    setXform2dToTranslation(xform, -(foc.det_center + foc.x_offset),
                            -(foc.det_center + foc.y_offset));
    setXform2dToScaling(&next, foc.scale, foc.scale, 0, 0);
    combineXform2ds(xform, xform, &next);
    setXform2dToRotation(&next, std::sin(angle), std::cos(angle), 0, 0);
    combineXform2ds(xform, xform, &next);
    setXform2dToTranslation(&next, foc.foc_center, foc.foc_center);
    combineXform2ds(xform, xform, &next);
}

}  // namespace

void findDetToSky(DETTOSKY* steps, const DETINFOC* foc, const SKYVIEW* sky) {
    findDetToFoc(&steps->det_to_foc, *foc);
    if (!sky) return;
    const ALIGN align{{{0, 0, 0, 1}}, {{0, 0, 0, 1}}, sky->roll_sign, 0};
    convertRADecRollToQuat(&align, &steps->nominal, sky->ra_nom, sky->dec_nom, 0);
    convertRADecRollToQuat(&align, &steps->exposure, sky->ra, sky->dec, sky->roll);
    getQuatOfChange(&steps->change, &steps->nominal, &steps->exposure);
    convertQuatToXform2d(&steps->foc_to_sky, &steps->change, foc->foc_center, foc->foc_center,
                         sky->sky_center, sky->sky_center, sky->pixels_per_radian);
    combineXform2ds(&steps->det_to_sky, &steps->det_to_foc, &steps->foc_to_sky);
}
