#pragma once

#include <iosfwd>
#include <string>

#include "arithmetic/plane.h"
#include "libqormission/metrologyteldef.h"
#include "libtrasvfits/teldef.h"

namespace vonk2det {

using plane::Turn;
using plane::Vector;

/// Where the cameras are against the detector of an imager unit while the bench is at rest; mm in
/// the satellite's frame unless a member says otherwise.
struct VONKJVDGeometry {
    /// startsys, RAW or FOC, is the coordinate system that tells the detector's centre.
    /// teldefName stands for the imager's definition in messages.
    VONKJVDGeometry(const qormission::teldef::VONKTelDef& vonk1,
                    const qormission::teldef::VONKTelDef& vonk2,
                    const qormission::teldef::JVDTelDef& jvd, const TELDEF2& teldef,
                    const std::string& startsys, const std::string& teldefName);

    Turn rot_vonk1, rot_vonk2;  ///< from the cameras' axes
    Turn rot_jvd;               ///< the imager unit's angle
    Turn rot_foc;               ///< from DET to FOC
    Vector raw_cen;             ///< centre of the RAW pixels; pixels
    Vector raw_jvd;             ///< centre of the detector's extent; pixels
    Vector r12;                 ///< from VONK1 to VONK2
    Vector offset_px;           ///< from raw_jvd to raw_cen; pixels
    Vector offset_mm_raw;       ///< the same in mm along the RAW axes
    Vector offset_mm;           ///< from the unit's reference position to the detector's centre
    Vector cam_jvd;             ///< from the detector's centre to the middle between the cameras
};

/// For diagnostics; this serves the log's streams too.
std::ostream& operator<<(std::ostream& stream, const VONKJVDGeometry& geometry);

}  // namespace vonk2det
