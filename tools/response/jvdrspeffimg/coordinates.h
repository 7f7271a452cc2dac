/// The pixel grids between the detector and the sky. Pixels count from 1.
#pragma once

#include <string>

#include "exposuremap/exposuremap.h"
#include "trasv.h"

namespace jvdrspeffimg {

enum class StopSystem { act, det, foc, sky };
/// The parameter stopsys, in any case.
StopSystem findStopSystem(const std::string& stopsys);

/// How the grids lie to each other, as an exposure map's keywords tell it. ACT, DET and FOC are
/// square, and angles are in degrees.
struct CRKeywords {
    double rapnt = 0, decpnt = 0;             ///< mean of the optical axis
    double ranom = 0, decnom = 0, panom = 0;  ///< of the pointing
    double rawxscl = 1, rawyscl = 1;          ///< mm in a pixel
    double optaxisx = 0, optaxisy = 0;        ///< DET pixel
    double optxflip = 1, optyflip = 1, optrotd = 0;
    long actxsiz = 0, actysiz = 0, detxsiz = 0, detysiz = 0, focxsiz = 0, focysiz = 0;
    double detxscl = 1, focxscl = 1;  ///< mm in a pixel
    double detxflip = 1, detyflip = 1;
    double focxoff = 0, focyoff = 0;  ///< DET pixels
    double focrotd = 0;
    double focallen = 1;  ///< mm

    double dettofocscale() const { return detxscl / focxscl; }
    double focallenpix() const { return focallen / focxscl; }
    double arcminpermm() const;
};

/// The middle of an axis.
constexpr double centreOf(long size) { return (static_cast<double>(size) + 1) / 2; }

/// From ACT pixels to those of another system; on the sky, while the satellite pointed there.
XFORM2D computeXform2dActToDetFocOrSky(StopSystem system, const CRKeywords& keys,
                                       const exposuremap::Pointing& pointing);

}  // namespace jvdrspeffimg
