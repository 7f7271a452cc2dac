/*
 * Builds the transform that takes ACT pixels to the system in which the program is to stop.
 * findStopSystem turns the parameter into a StopSystem, and computeXform2dActToDetFocOrSky chains
 * the steps up to there, starting with the one from ACT to DET that they share. The steps are
 * logged as they are found.
 */
#include "coordinates.h"

#include <algorithm>
#include <cmath>

#include "arithmetic/angles.h"
#include "libqorlog_1.0/report.h"
#include "qorgen.h"
#include "regridding/regridding.h"

using qorlog::fail;
using qorlog::logError;
using regridding::logTransform;

namespace jvdrspeffimg {
namespace {

XFORM2D actToDet(const CRKeywords& keys) {
    // Moves the middle of ACT to the origin, flips there, and moves on to the middle of DET. With
    // 60 pixels on both and a flip of -1, pixel 1 goes to -29.5, 29.5 and then 60. DET is square,
    // so detxsiz serves both axes.
    return plane::translation(-centreOf(keys.actxsiz), -centreOf(keys.actysiz))
        .then(plane::scaling(keys.detxflip, keys.detyflip))
        .then(plane::translation(centreOf(keys.detxsiz), centreOf(keys.detxsiz)));
}

}  // namespace

// The angle that 1 mm spans at the focal length: 3.44 arcmin for 1000 mm.
double CRKeywords::arcminpermm() const { return 60 * angles::degrees(std::atan(1 / focallen)); }

StopSystem findStopSystem(const std::string& stopsys) {
    const std::string name = qorgen::strtoupper(stopsys);
    // In the order of StopSystem, because the index found is cast to it: FOC at 2 becomes foc.
    const char* const names[] = {"ACT", "DET", "FOC", "SKY"};
    const auto found = std::ranges::find(names, name);
    if (found == std::end(names)) {
        logError() << "STOPSYS=" << stopsys << std::endl;
        fail("Invalid value for STOPSYS; exiting");
    }
    return static_cast<StopSystem>(found - names);
}

XFORM2D computeXform2dActToDetFocOrSky(StopSystem system, const CRKeywords& keys,
                                       const exposuremap::Pointing& pointing) {
    const XFORM2D toDet = actToDet(keys);
    logTransform("Xform2d for ACT to DET:", toDet);
    if (system == StopSystem::det) return toDet;
    const double focCentre = centreOf(keys.focxsiz);
    const DETINFOC detector{centreOf(keys.detxsiz), keys.focxoff, keys.focyoff,
                            keys.dettofocscale(),   keys.focrotd, focCentre};
    // Rolls count as position angles do.
    const SKYVIEW sky{-1,           keys.ranom,    keys.decnom, pointing.ra,
                      pointing.dec, pointing.roll, focCentre,   keys.focallenpix()};
    const bool toSky = system == StopSystem::sky;
    DETTOSKY steps;
    // The null tells that no sky is wanted; det_to_sky is then left unused below.
    findDetToSky(&steps, &detector, toSky ? &sky : nullptr);
    logTransform("Xform2d for DET to FOC:", steps.det_to_foc);
    if (!toSky) return toDet.then(steps.det_to_foc);
    regridding::logWayToSky(sky, steps);
    const XFORM2D result = toDet.then(steps.det_to_sky);
    logTransform("Final Xform2d:", result);
    return result;
}

}  // namespace jvdrspeffimg
