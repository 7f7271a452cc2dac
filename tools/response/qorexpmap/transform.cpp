/*
 * Builds the two-dimensional transform from detector pixels to those of the focal plane or the
 * sky, out of keyword values and the pointing of the exposure. The system found from the parameter
 * decides how far the chain goes, and the steps are logged on the way.
 */
#include "transform.h"

#include "libqorlog_1.0/report.h"
#include "qorgen.h"
#include "regridding/regridding.h"

using qorlog::fail;
using qorlog::logError;
using regridding::logTransform;

namespace qorexpmap {

StopSystem findStopSystem(const std::string& stopsys) {
    const std::string name = qorgen::strtoupper(stopsys);
    if (name == "DET") return StopSystem::det;
    if (name == "FOC") return StopSystem::foc;
    if (name == "SKY") return StopSystem::sky;
    // The message below does not repeat the rejected value, so it is logged first.
    logError() << "stopsys=" << stopsys << std::endl;
    fail("stopsys must be FOC or SKY; exiting");
}

XFORM2D computeXform2dDetToFocOrSky(StopSystem system, const KeywordValues& values,
                                    const Pointing& exposure) {
    const DETINFOC detector{values.m_det_center,    values.m_foc_xoff, values.m_foc_yoff,
                            values.m_det_foc_ratio, values.m_foc_rotd, values.m_foc_center};
    // Rolls count as position angles do.
    const SKYVIEW sky{-1,           values.m_ra_nom, values.m_dec_nom,    exposure.ra,
                      exposure.dec, exposure.roll,   values.m_sky_center, values.m_pix_per_radian};
    // Serves the log alone; the result comes from findDetToSky.
    const XFORM2D toOrigin = plane::translation(-(detector.det_center + detector.x_offset),
                                                -(detector.det_center + detector.y_offset));
    logTransform("Xform2d to move FOC center in DET to origin:", toOrigin);
    const bool toSky = system == StopSystem::sky;
    DETTOSKY steps;
    // The view of the sky is passed only if SKY is wanted; otherwise det_to_sky is not read
    // afterwards.
    findDetToSky(&steps, &detector, toSky ? &sky : nullptr);
    logTransform("Xform2d for DET to FOC:", steps.det_to_foc);
    if (!toSky) return steps.det_to_foc;
    regridding::logWayToSky(sky, steps);
    logTransform("Final Xform2d:", steps.det_to_sky);
    return steps.det_to_sky;
}

}  // namespace qorexpmap
